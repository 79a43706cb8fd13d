/** What the window asks about insurance policies. */
import type { Feature } from "../../app/requests";
import { provideDailyServices } from "../../notices/daily-updates";
import { recordRequests } from "../record-service";
import { insuranceAccounts } from "./policy-accounts";
import { healthPolicies, lifePolicies, vehiclePolicies } from "./policy-kinds";
import { insuranceNotice } from "./renewal-notice";

export const insurance: Feature = {
  requests: {
    insurance: {
      life: recordRequests(lifePolicies),
      health: recordRequests(healthPolicies),
      vehicle: recordRequests(vehiclePolicies),
      summary: { getAccountsSummary: insuranceAccounts },
    },
  },
  start: () => provideDailyServices({ insuranceNotice }),
};
