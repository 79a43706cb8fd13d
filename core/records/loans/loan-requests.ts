/** What the window asks about loans. */
import type { Feature } from "../../app/requests";
import { provideDailyServices } from "../../notices/daily-updates";
import { accountsOf } from "../holdings";
import { recordRequests } from "../record-service";
import { loanKind } from "./loan-kind";
import { liabilitiesNotice } from "./loan-notice";

/**
 * The summary of accounts sits beside the five requests that every kind of record gets.
 */
export const loans: Feature = {
  requests: {
    liabilities: {
      loans: { ...recordRequests(loanKind), getAccountsSummary: () => accountsOf(loanKind) },
    },
  },
  // The function is handed over, not its result: nothing about loans is read here.
  start: () => provideDailyServices({ liabilitiesNotice }),
};
