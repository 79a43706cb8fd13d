/** EPF, PPF and NPS accounts, each with at most one member behind it. */
import { belongsTo, needs, RECORD_ID, type Table, TIMES, UPDATED_AT } from "../table";

export const retirement: Table[] = [
  {
    // A partial save inserts only the columns it was given, so nothing but the UAN is required.
    name: "epf_accounts",
    columns: `
      ${RECORD_ID},
      uan TEXT NOT NULL UNIQUE,
      credential_id INTEGER ${needs("credentials")},
      member_name TEXT,
      total_epf_balance REAL,
      epf_employee_share REAL,
      epf_employer_share REAL,
      total_eps_balance REAL,
      current_establishment_name TEXT,
      current_establishment_id TEXT,
      date_of_joining TEXT,
      notes TEXT,
      last_synced_at TEXT,
      last_sync_type TEXT,
      ${TIMES}`,
  },
  accountMember("epf_account_profiles", "epf_account_id", "epf_accounts"),
  {
    name: "ppf_accounts",
    columns: `
      ${RECORD_ID},
      account_number TEXT NOT NULL UNIQUE,
      member_name TEXT NOT NULL,
      institution_name TEXT,
      opening_date TEXT,
      maturity_date TEXT,
      total_contribution REAL,
      current_value REAL NOT NULL,
      notes TEXT,
      credential_id INTEGER ${needs("credentials")},
      last_synced_at TEXT,
      last_sync_type TEXT,
      ${TIMES}`,
  },
  accountMember("ppf_account_profiles", "ppf_account_id", "ppf_accounts"),
  {
    name: "nps_accounts",
    columns: `
      ${RECORD_ID},
      pran TEXT NOT NULL UNIQUE,
      member_name TEXT NOT NULL,
      pension_fund_manager TEXT,
      opening_date TEXT,
      maturity_date TEXT,
      tier1_current_value REAL NOT NULL,
      tier1_total_contribution REAL,
      tier2_current_value REAL,
      tier2_total_contribution REAL,
      notes TEXT,
      credential_id INTEGER ${needs("credentials")},
      last_synced_at TEXT,
      last_sync_type TEXT,
      ${TIMES}`,
  },
  accountMember("nps_account_profiles", "nps_account_id", "nps_accounts"),
];

function accountMember(name: string, accountColumn: string, accountTable: string): Table {
  return {
    name,
    columns: `
      ${accountColumn} INTEGER PRIMARY KEY NOT NULL ${belongsTo(accountTable)},
      profile_id INTEGER NOT NULL ${needs("profiles")},
      source TEXT NOT NULL DEFAULT 'manual' CHECK (source IN ('manual', 'portal')),
      ${UPDATED_AT}`,
    indexes: ["profile_id"],
  };
}
