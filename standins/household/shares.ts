/**
 * Shares at both depositories: Asha's in two accounts, Vikram's and Savitri's in one each, one that
 * nobody in the family is linked to yet, and an empty one.
 */
import { CDSL_INVESTORS, NSDL_INVESTORS } from "../portals/people";
import type { HouseholdPart } from "./fill";

export const part: HouseholdPart = {
  needs: ["members"],
  async add(_api, _pick, capture) {
    for (const investor of CDSL_INVESTORS) await capture("cdsl-payload-ready", investor);
    for (const investor of NSDL_INVESTORS) await capture("nsdl-payload-ready", investor);
  },
};
