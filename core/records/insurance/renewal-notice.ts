/** Which premiums have to be paid in the coming weeks. */
import {
  INSURANCE_PREMIUM_DUE_SOON_DAYS,
  isPremiumDueWithinDays,
} from "../../../common/dues/policies";
import { counted } from "../../../common/text";
import type { AttentionNotice } from "../../notices/daily-updates";
import { now } from "../../platform/now";
import { healthPolicyStore, lifePolicyStore, vehiclePolicyStore } from "./policy-kinds";

export function insuranceNotice(): AttentionNotice | null {
  const moment = now();
  const policies = [lifePolicyStore, healthPolicyStore, vehiclePolicyStore].flatMap((store) =>
    store.list().map(({ policy }) => policy),
  );
  const count = policies.filter((policy) =>
    isPremiumDueWithinDays(policy, INSURANCE_PREMIUM_DUE_SOON_DAYS, moment),
  ).length;
  if (count === 0) return null;
  const due = `with premium due within ${INSURANCE_PREMIUM_DUE_SOON_DAYS} days`;
  return { title: "Insurance renewals", message: `${counted(count, "policy", "policies")} ${due}` };
}
