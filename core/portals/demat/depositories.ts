/** The two depositories, and where they differ. Everything else is done once for both. */
import { isIsoDate } from "../../../common/dates";
import { toIsoDateOrNull, toTextOrNull } from "../../notices/captured-values";

export interface Depository {
  id: "cdsl" | "nsdl";
  name: "CDSL" | "NSDL";
  /** Who speaks in the log. */
  saveService: string;
  subscriber: string;
  /** One login may reach several accounts; else it is always one. */
  hasSeveralAccounts: boolean;
  /** Some people sign in there with their PAN, which is written in capitals. */
  takesPan: boolean;
  /** Tells a phone number, and how many units are free or pledged. */
  tellsMore: boolean;
  /** When no name of the participant is told, the stored one may still be right. */
  keepsDpName: boolean;
  readCloseDate(value: unknown): string | null;
}

export const CDSL: Depository = {
  id: "cdsl",
  name: "CDSL",
  saveService: "CdslSaveService",
  subscriber: "registerCdslSaveSubscriber",
  hasSeveralAccounts: true,
  takesPan: true,
  tellsMore: true,
  keepsDpName: false,
  readCloseDate: toIsoDateOrNull,
};

export const NSDL: Depository = {
  id: "nsdl",
  name: "NSDL",
  saveService: "NsdlSaveService",
  subscriber: "registerNsdlSaveSubscriber",
  hasSeveralAccounts: false,
  takesPan: false,
  tellsMore: false,
  keepsDpName: true,
  readCloseDate(value) {
    const text = toTextOrNull(value);
    return text && isIsoDate(text) ? text : null;
  },
};
