/** How life, health and vehicle insurance policies are written down. */
import type { EntityLink, VehicleLink } from "../../../common/records/household";
import type { InsurancePolicy, VehiclePolicy } from "../../../common/records/insurance";
import type { RecordKind } from "../record-kind";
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

const called = (all: string) => ({
  one: "policy",
  all,
  undeleted: "Unable to delete policy. Please try again.",
});

export const lifePolicies: RecordKind<"policy", InsurancePolicy, Members> = {
  table: "life_insurance_policies",
  key: "policy",
  called: called("life insurance policies"),
  columns: COLUMNS,
  links: {
    links: { table: "life_insurance_policy_profiles", record: "policy_id", to: "profile_id" },
  },
  check: (_, { links }) => nobodyInsured(links, "Add at least one insured person."),
};

export const healthPolicies: RecordKind<"policy", InsurancePolicy, Members> = {
  table: "health_insurance_policies",
  key: "policy",
  called: called("health insurance policies"),
  columns: COLUMNS,
  links: {
    links: { table: "health_insurance_policy_profiles", record: "policy_id", to: "profile_id" },
  },
  check: (_, { links }) => nobodyInsured(links, "Add at least one covered person."),
};

/** Whose policy it is follows from its first vehicle; it may cover none. */
export const vehiclePolicies: RecordKind<"policy", VehiclePolicy, { vehicleLinks: VehicleLink[] }> =
  {
    table: "vehicle_insurance_policies",
    key: "policy",
    called: called("vehicle insurance policies"),
    columns: { ...COLUMNS, policy_type: "text" },
    links: {
      vehicleLinks: {
        table: "vehicle_insurance_policy_vehicles",
        record: "policy_id",
        to: "vehicle_id",
      },
    },
  };

export const lifePolicyStore = new RecordStore(lifePolicies);
export const healthPolicyStore = new RecordStore(healthPolicies);
export const vehiclePolicyStore = new RecordStore(vehiclePolicies);

/** Nominees insure nobody. */
function nobodyInsured(links: readonly EntityLink[], sentence: string): string | undefined {
  return links.some(({ role }) => role === "insured") ? undefined : sentence;
}
