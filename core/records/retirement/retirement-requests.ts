/** What the window asks about provident fund and pension accounts. */
import type { Feature } from "../../app/requests";
import { EpfAccountService } from "./epf-accounts";
import { registerEpfPortalSubscriber } from "./epf-captures";
import { NpsAccountService, PpfAccountService } from "./hand-kept-accounts";

export const retirement: Feature = {
  requests: { epf: EpfAccountService, ppf: PpfAccountService, nps: NpsAccountService },
  start: registerEpfPortalSubscriber,
};
