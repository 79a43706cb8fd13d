/** What the program can fetch or find out again: stock prices, and how far each backup drive is. */
import { belongsTo, CLOCK_TIMES, LINK_ID, type Table, TIMES, UPDATED_AT } from "../table";

export const bookkeeping: Table[] = [
  {
    name: "equity_prices",
    columns: `
      ${LINK_ID},
      isin TEXT NOT NULL UNIQUE,
      ticker_symbol TEXT,
      instrument_name TEXT,
      series TEXT,
      segment TEXT,
      close_price REAL NOT NULL,
      prev_close_price REAL,
      price_date TEXT,
      source TEXT,
      ${CLOCK_TIMES}`,
  },
  {
    name: "backup_status",
    columns: `
      email_id INTEGER PRIMARY KEY NOT NULL ${belongsTo("emails")},
      latest_backup_db_version INTEGER,
      latest_backup_db_path TEXT,
      metadata_path TEXT,
      latest_backup_db_at TEXT,
      db_cloud_file_id TEXT,
      metadata_cloud_file_id TEXT,
      sync_state_cloud_file_id TEXT,
      sync_lock_cloud_file_id TEXT,
      db_sync_status TEXT,
      metadata_sync_status TEXT,
      document_sync_status TEXT,
      last_sync_status TEXT,
      db_sync_error TEXT,
      metadata_sync_error TEXT,
      document_sync_error TEXT,
      last_sync_error TEXT,
      db_last_synced_at TEXT,
      metadata_last_synced_at TEXT,
      document_last_synced_at TEXT,
      last_sync_at TEXT,
      ${UPDATED_AT}`,
  },
  {
    name: "document_sync",
    columns: `
      ${LINK_ID},
      doc_id INTEGER NOT NULL ${belongsTo("documents")},
      email_id INTEGER NOT NULL ${belongsTo("emails")},
      sync_status TEXT NOT NULL DEFAULT 'pending' CHECK (sync_status IN ('pending', 'success', 'failure')),
      cloud_file_id TEXT,
      sync_error TEXT,
      last_synced_at TEXT,
      ${TIMES},
      UNIQUE (doc_id, email_id)`,
  },
];
