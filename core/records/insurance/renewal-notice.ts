/** Which premiums have to be paid in the coming weeks. */
import {
  countUpcomingRenewals,
  INSURANCE_PREMIUM_DUE_SOON_DAYS,
} from "../../../common/dues/policies";
import { counted } from "../../../common/text";
import type { AttentionNotice } from "../../notices/daily-updates";
import { now } from "../../platform/now";
import { healthPolicyStore, lifePolicyStore, vehiclePolicyStore } from "./policy-kinds";

export function insuranceNotice(): AttentionNotice | null {
  const policies = {
    life: lifePolicyStore.list().map(({ policy }) => policy),
    health: healthPolicyStore.list().map(({ policy }) => policy),
    vehicle: vehiclePolicyStore.list().map(({ policy }) => policy),
  };
  const count = countUpcomingRenewals(policies, now());
  if (count === 0) return null;
  const due = `with premium due within ${INSURANCE_PREMIUM_DUE_SOON_DAYS} days`;
  return { title: "Insurance renewals", message: `${counted(count, "policy", "policies")} ${due}` };
}
