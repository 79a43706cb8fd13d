/** Life, health and vehicle insurance policies. */
import type {
  AccountSummaryBucket,
  EntityLink,
  HouseholdRecord,
  RecordFields,
  Summary,
  VehicleLink,
} from "./household";
import type { CommandResult, RecordResult } from "./results";

export interface InsurancePolicy extends HouseholdRecord {
  insurer: string | null;
  policy_number: string | null;
  /** For a vehicle, its insured declared value. */
  sum_assured: number | null;
  premium_amount: number | null;
  /** "monthly", "quarterly", "half_yearly", "annually" or "single_premium"; older records may differ. */
  premium_frequency: string | null;
  policy_start_date: string | null;
  policy_end_date: string | null;
  /** Any one of the due dates; the next one follows from it. */
  premium_due_date: string | null;
}

export interface VehiclePolicy extends InsurancePolicy {
  /** "comprehensive" or "third_party" */
  policy_type: string | null;
}

export interface PolicyEntry {
  policy: InsurancePolicy;
  links: EntityLink[];
}

export interface VehiclePolicyEntry {
  policy: VehiclePolicy;
  vehicleLinks: VehicleLink[];
}

export type InsuranceBucket = AccountSummaryBucket<{
  lifePolicyIds: number[];
  lifeCount: number;
  healthPolicyIds: number[];
  healthCount: number;
  vehiclePolicyIds: number[];
  vehicleCount: number;
}>;

/** The five operations that every kind of policy has. */
interface Policies<Policy extends InsurancePolicy, Entry extends object, Link> {
  listPolicies(): RecordResult<{ policies: Entry[] }>;
  getPolicy(id: number): RecordResult<Entry>;
  createPolicy(policy: RecordFields<Policy>, links: Link[]): RecordResult<Entry>;
  updatePolicy(id: number, policy: RecordFields<Policy>, links: Link[]): RecordResult<Entry>;
  deletePolicy(id: number): CommandResult;
}

export interface InsuranceRequests {
  life: Policies<InsurancePolicy, PolicyEntry, EntityLink>;
  health: Policies<InsurancePolicy, PolicyEntry, EntityLink>;
  vehicle: Policies<VehiclePolicy, VehiclePolicyEntry, VehicleLink>;
  summary: Summary<InsuranceBucket>;
}
