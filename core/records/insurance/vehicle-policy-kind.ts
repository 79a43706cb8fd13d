/** How the insurance policies of vehicles are written down. */
import type { VehicleLink } from "../../../common/records/household";
import type { VehiclePolicy } from "../../../common/records/insurance";
import type { RecordKind } from "../record-kind";
import { RecordStore } from "../record-store";

export const vehiclePolicies: RecordKind<"policy", VehiclePolicy, { vehicleLinks: VehicleLink[] }> =
  {
    table: "vehicle_insurance_policies",
    key: "policy",
    called: { one: "vehicle insurance policy", all: "vehicle insurance policies" },
    columns: {
      insurer: "text",
      policy_number: "text",
      sum_assured: "number",
      premium_amount: "number",
      premium_frequency: "text",
      policy_start_date: "text",
      policy_end_date: "text",
      premium_due_date: "text",
      policy_type: "text",
    },
    links: {
      vehicleLinks: {
        table: "vehicle_insurance_policy_vehicles",
        record: "policy_id",
        to: "vehicle_id",
      },
    },
  };

export const vehiclePolicyStore = new RecordStore(vehiclePolicies);
