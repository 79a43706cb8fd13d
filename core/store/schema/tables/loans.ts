/** Loans, and what they finance. */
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

export const loans: Table[] = [
  {
    name: "loans",
    columns: `
      ${RECORD_ID},
      display_name TEXT NOT NULL UNIQUE,
      lender_name TEXT,
      loan_type TEXT,
      current_outstanding REAL,
      monthly_emi REAL,
      emi_due_date TEXT,
      loan_end_date TEXT,
      notes TEXT,
      ${TIMES}`,
  },
  memberLinks("loan_profiles", "loan_id", "loans"),
  financed("loan_vehicles", "vehicle_id", "vehicles"),
  financed("loan_properties", "property_id", "real_estate_properties"),
];

function financed(name: string, assetColumn: string, assetTable: string): Table {
  return {
    name,
    columns: `
      ${LINK_ID},
      loan_id INTEGER NOT NULL ${belongsTo("loans")},
      ${assetColumn} INTEGER NOT NULL ${needs(assetTable)},
      ${DISPLAY_ORDER}`,
    indexes: ["loan_id", assetColumn],
  };
}
