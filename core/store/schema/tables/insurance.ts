/** Life, health and vehicle insurance policies. */
import {
  belongsTo,
  DISPLAY_ORDER,
  LINK_ID,
  memberLinks,
  needs,
  RECORD_ID,
  type Table,
  TIMES,
} from "../table";

export const insurance: Table[] = [
  policies("life_insurance_policies"),
  memberLinks("life_insurance_policy_profiles", "policy_id", "life_insurance_policies"),
  policies("health_insurance_policies"),
  memberLinks("health_insurance_policy_profiles", "policy_id", "health_insurance_policies"),
  policies("vehicle_insurance_policies", "policy_type TEXT,"),
  {
    name: "vehicle_insurance_policy_vehicles",
    columns: `
      ${LINK_ID},
      policy_id INTEGER NOT NULL ${belongsTo("vehicle_insurance_policies")},
      vehicle_id INTEGER NOT NULL ${needs("vehicles")},
      ${DISPLAY_ORDER}`,
    indexes: ["policy_id", "vehicle_id"],
  },
];

function policies(name: string, ownColumn = ""): Table {
  return {
    name,
    columns: `
      ${RECORD_ID},
      display_name TEXT NOT NULL UNIQUE,
      insurer TEXT,
      policy_number TEXT,
      sum_assured REAL,
      premium_amount REAL,
      premium_frequency TEXT,
      policy_start_date TEXT,
      policy_end_date TEXT,
      premium_due_date TEXT,
      ${ownColumn}
      notes TEXT,
      ${TIMES}`,
  };
}
