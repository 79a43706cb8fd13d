/** What the window asks about bank accounts and deposits. */
import type { Feature } from "../../app/requests";
import { provideDailyServices } from "../../notices/daily-updates";
import { recordRequests } from "../record-service";
import { depositAccounts } from "./deposit-accounts";
import { fixedDeposits, recurringDeposits, savingsAccounts } from "./deposit-kinds";
import { depositsNotice } from "./deposit-notice";

export const deposits: Feature = {
  requests: {
    deposits: {
      savings: recordRequests(savingsAccounts),
      fixedDeposits: recordRequests(fixedDeposits),
      recurringDeposits: recordRequests(recurringDeposits),
      summary: { getAccountsSummary: depositAccounts },
    },
  },
  start: () => provideDailyServices({ depositsNotice }),
};
