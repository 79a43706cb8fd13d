/** Demat accounts, who holds them, and the securities in them. */
import {
  belongsTo,
  DISPLAY_ORDER,
  needs,
  RECORD_ID,
  type Table,
  TIMES,
  UPDATED_AT,
} from "../table";

export const demat: Table[] = [
  {
    name: "demat_account_holders",
    columns: `
      ${RECORD_ID},
      email_id INTEGER NOT NULL ${needs("emails")},
      credential_id INTEGER NOT NULL ${needs("credentials")},
      phone_id INTEGER REFERENCES phones (id) ON DELETE SET NULL,
      user_display_name TEXT,
      last_synced_at TEXT,
      last_sync_type TEXT,
      ${TIMES},
      UNIQUE (email_id, credential_id)`,
  },
  {
    name: "demat_dp_details",
    columns: `
      ${RECORD_ID},
      demat_account_holder_id INTEGER ${needs("demat_account_holders")},
      boid TEXT NOT NULL UNIQUE,
      dp_name TEXT,
      registered_for TEXT,
      category TEXT,
      last_synced_at TEXT,
      last_sync_type TEXT,
      ${TIMES}`,
  },
  {
    name: "demat_stock_holdings",
    columns: `
      ${RECORD_ID},
      demat_dp_detail_id INTEGER NOT NULL ${belongsTo("demat_dp_details")},
      isin TEXT NOT NULL,
      ticker_symbol TEXT,
      isin_description TEXT,
      ticker_description TEXT,
      current_balance REAL,
      pledged REAL,
      free REAL,
      security_classification TEXT,
      asset_class TEXT,
      isin_close_price REAL,
      isin_close_date TEXT,
      last_synced_at TEXT,
      last_sync_type TEXT,
      ${TIMES},
      UNIQUE (demat_dp_detail_id, isin)`,
  },
  {
    name: "demat_dp_profiles",
    columns: `
      demat_dp_detail_id INTEGER PRIMARY KEY NOT NULL ${belongsTo("demat_dp_details")},
      profile_id INTEGER NOT NULL ${needs("profiles")},
      role TEXT NOT NULL DEFAULT 'holder',
      ${DISPLAY_ORDER},
      source TEXT NOT NULL CHECK (source IN ('manual', 'portal')),
      ${UPDATED_AT}`,
  },
];
