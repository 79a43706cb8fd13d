/** Mutual funds: imported statements, fund houses, schemes, folios and their transactions. */
import { belongsTo, CLOCK_TIMES, flag, needs, RECORD_ID, type Table, UPDATED_AT } from "../table";

export const funds: Table[] = [
  {
    name: "mutual_fund_statements",
    columns: `
      ${RECORD_ID},
      statement_type TEXT NOT NULL,
      statement_category TEXT NOT NULL,
      period_from TEXT NOT NULL,
      period_to TEXT NOT NULL,
      contact_email TEXT,
      contact_mobile TEXT,
      file_name TEXT NOT NULL DEFAULT '',
      source TEXT NOT NULL DEFAULT 'UPLOAD',
      status TEXT NOT NULL DEFAULT 'INITIATED' CHECK (status IN ('INITIATED', 'SUCCESS', 'FAILED')),
      processing_version TEXT NOT NULL DEFAULT '1.0.0',
      processing_result TEXT,
      error_message TEXT,
      ${CLOCK_TIMES}`,
  },
  {
    name: "mutual_fund_amcs",
    columns: `
      ${RECORD_ID},
      name TEXT NOT NULL UNIQUE,
      statement_id INTEGER`,
  },
  {
    name: "mutual_fund_schemes",
    columns: `
      ${RECORD_ID},
      amc_id INTEGER NOT NULL ${needs("mutual_fund_amcs")},
      name TEXT NOT NULL,
      isin TEXT NOT NULL UNIQUE,
      scheme_code TEXT,
      scheme_category TEXT,
      scheme_type TEXT,
      plan_type TEXT,
      plan_option TEXT,
      plan_sub_option TEXT,
      asset_class TEXT,
      fund_category TEXT,
      nav REAL,
      nav_date TEXT,
      prev_nav REAL,
      prev_nav_date TEXT,
      statement_id INTEGER,
      ${CLOCK_TIMES}`,
  },
  {
    name: "mutual_fund_folios",
    columns: `
      ${RECORD_ID},
      folio_number TEXT NOT NULL,
      isin TEXT NOT NULL,
      investor_name TEXT,
      pan TEXT,
      pan_status TEXT,
      kyc_status TEXT,
      nominees TEXT,
      registrar TEXT,
      advisor TEXT,
      opening_units REAL,
      closing_units REAL,
      opening_units_date TEXT,
      closing_units_date TEXT,
      total_cost_value REAL,
      total_cost_value_date TEXT,
      status TEXT NOT NULL DEFAULT 'ACTIVE',
      ${CLOCK_TIMES},
      UNIQUE (isin, folio_number)`,
  },
  {
    name: "mutual_fund_transactions",
    columns: `
      ${RECORD_ID},
      folio_id INTEGER NOT NULL ${belongsTo("mutual_fund_folios")},
      isin TEXT NOT NULL,
      date TEXT NOT NULL,
      type TEXT NOT NULL,
      amount REAL,
      units REAL,
      nav REAL,
      description TEXT,
      balance REAL,
      statement_id INTEGER,
      ${CLOCK_TIMES}`,
  },
  folioContact("mutual_fund_folio_emails", "email_id", "emails"),
  folioContact("mutual_fund_folio_phones", "phone_id", "phones"),
  folioContact("mutual_fund_folio_pans", "pan_id", "pans"),
  {
    name: "mutual_fund_folio_statements",
    columns: `
      folio_id INTEGER NOT NULL ${belongsTo("mutual_fund_folios")},
      statement_id INTEGER NOT NULL ${needs("mutual_fund_statements")},
      PRIMARY KEY (folio_id, statement_id)`,
  },
  {
    name: "mutual_fund_folio_profiles",
    columns: `
      folio_id INTEGER PRIMARY KEY NOT NULL ${belongsTo("mutual_fund_folios")},
      profile_id INTEGER NOT NULL ${needs("profiles")},
      source TEXT NOT NULL CHECK (source IN ('import', 'manual')),
      ${UPDATED_AT}`,
  },
];

function folioContact(name: string, contactColumn: string, contactTable: string): Table {
  return {
    name,
    columns: `
      folio_id INTEGER NOT NULL ${belongsTo("mutual_fund_folios")},
      ${contactColumn} INTEGER NOT NULL ${needs(contactTable)},
      ${flag("is_primary")},
      PRIMARY KEY (folio_id, ${contactColumn})`,
    unique: {
      [`one_primary_of_${name}`]: "(folio_id) WHERE is_primary = 1",
    },
  };
}
