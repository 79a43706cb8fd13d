/** How life, health and vehicle insurance policies are written down. */
import { isPolicyExpired } from "../../../common/dues/policies";
import { positiveAmount } from "../../../common/money";
import type { EntityLink, VehicleLink } from "../../../common/records/household";
import type { InsurancePolicy, VehiclePolicy } from "../../../common/records/insurance";
import type { RecordKind, Worth } from "../record-kind";
import { RecordStore } from "../record-store";

type Members = { links: EntityLink[] };

const COLUMNS = {
  insurer: "text",
  policy_number: "text",
  sum_assured: "number",
  premium_amount: "number",
  premium_frequency: "text",
  policy_start_date: "text",
  policy_end_date: "text",
  premium_due_date: "text",
} as const;

const called = (kind: "life" | "health" | "vehicle") => ({
  one: "policy",
  all: `${kind} insurance policies`,
  undeleted: "Unable to delete policy. Please try again.",
});

/** Nothing once it has expired. */
const coverOf =
  (kind: "life" | "health" | "vehicle") =>
  (policy: InsurancePolicy, moment: Date): Worth => ({
    name: `insurance.${kind}`,
    value: isPolicyExpired(policy, moment) ? 0 : (positiveAmount(policy.sum_assured) ?? 0),
  });

export const lifePolicies = policiesFor("life", "Add at least one insured person.");
export const healthPolicies = policiesFor("health", "Add at least one covered person.");

/** Nominees insure nobody. */
function policiesFor(
  kind: "life" | "health",
  nobodyInsured: string,
): RecordKind<"policy", InsurancePolicy, Members> {
  return {
    table: `${kind}_insurance_policies`,
    key: "policy",
    called: called(kind),
    columns: COLUMNS,
    links: {
      links: {
        table: `${kind}_insurance_policy_profiles`,
        record: "policy_id",
        to: "profile_id",
      },
    },
    worth: coverOf(kind),
    check: (_, { links }) =>
      links.some(({ role }) => role === "insured") ? undefined : nobodyInsured,
  };
}

/** Whose policy it is follows from its first vehicle; it may cover none. */
export const vehiclePolicies: RecordKind<"policy", VehiclePolicy, { vehicleLinks: VehicleLink[] }> =
  {
    table: "vehicle_insurance_policies",
    key: "policy",
    called: called("vehicle"),
    columns: { ...COLUMNS, policy_type: "text" },
    links: {
      vehicleLinks: {
        table: "vehicle_insurance_policy_vehicles",
        record: "policy_id",
        to: "vehicle_id",
      },
    },
    worth: coverOf("vehicle"),
  };

export const lifePolicyStore = new RecordStore(lifePolicies);
export const healthPolicyStore = new RecordStore(healthPolicies);
export const vehiclePolicyStore = new RecordStore(vehiclePolicies);
