/** What the window asks about loans. */
import type { Feature } from "../../app/requests";
import { provideDailyServices } from "../../notices/daily-updates";
import { recordRequests } from "../record-service";
import { loanAccounts } from "./loan-accounts";
import { loanKind } from "./loan-kind";
import { liabilitiesNotice } from "./loan-notice";

export const loans: Feature = {
  requests: {
    liabilities: { loans: { ...recordRequests(loanKind), getAccountsSummary: loanAccounts } },
  },
  start: () => provideDailyServices({ liabilitiesNotice }),
};
