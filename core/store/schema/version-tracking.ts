/**
 * The data version: a counter that rises with every changed row of the household's data, by triggers.
 * Backups and other computers compare it to see whose copy is newer.
 */
import { logger } from "../../app/log";
import type { Connection } from "../connection";
import { versionedTables } from "./tables";

/** Written on every refresh; only a new value in one of these columns counts as a change. */
const SCHEMES = "mutual_fund_schemes";
const WATCHED_SCHEME_COLUMNS = [
  "name",
  "scheme_code",
  "scheme_category",
  "scheme_type",
  "plan_type",
  "plan_option",
  "plan_sub_option",
  "asset_class",
  "fund_category",
  "nav",
  "nav_date",
  "prev_nav",
  "prev_nav_date",
];

/** Other computers need the cloud file ids, so these count although their tables don't. */
const BACKUP_FILE_IDS = [
  "db_cloud_file_id",
  "metadata_cloud_file_id",
  "sync_state_cloud_file_id",
  "sync_lock_cloud_file_id",
];

export const RAISE_VERSION =
  "UPDATE db_version SET current_version = current_version + 1, last_updated = CURRENT_TIMESTAMP";

export function createVersionTrackingTable(db: Connection): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS db_version (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      current_version INTEGER NOT NULL DEFAULT 0,
      last_backup_version INTEGER NOT NULL DEFAULT 0,
      last_backup_at TEXT,
      last_updated TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP
    );
    INSERT OR IGNORE INTO db_version (id) VALUES (1);`);
  logger.debug("✓ Created dual version tracking table (current_version, last_backup_version)");
}

/** An existing trigger stays as it is; a changed one needs a migration that drops the old one. */
export function createVersionTriggers(db: Connection): void {
  logger.debug("Creating version triggers for user tables...");
  refuseMissingTables(db);
  for (const text of versionTriggers())
    db.exec(text.replace("CREATE TRIGGER", "CREATE TRIGGER IF NOT EXISTS"));
  for (const table of versionedTables) logger.debug(`Version triggers in place for ${table}`);
  logger.debug(`Version triggers in place for ${versionedTables.length} tables`);
}

/** All triggers that a vault has, as the database keeps their texts. */
export function versionTriggers(): string[] {
  const anyFileId = BACKUP_FILE_IDS.map((column) => `NEW.${column} IS NOT NULL`).join(" OR ");
  return [
    ...versionedTables.flatMap((table) => [
      trigger(`${table}_insert`, `INSERT ON ${table}`),
      ...(table === SCHEMES ? [] : [trigger(`${table}_update`, `UPDATE ON ${table}`)]),
      trigger(`${table}_delete`, `DELETE ON ${table}`),
    ]),
    trigger(`${SCHEMES}_update`, whenChanged(SCHEMES, WATCHED_SCHEME_COLUMNS)),
    trigger("document_sync_file_id_update", whenChanged("document_sync", ["cloud_file_id"])),
    trigger("backup_status_file_id_update", whenChanged("backup_status", BACKUP_FILE_IDS)),
    trigger("backup_status_file_id_insert", `INSERT ON backup_status WHEN ${anyFileId}`),
  ];
}

/** A vault that lost a table must say so: an empty one made anew would hide the loss. */
function refuseMissingTables(db: Connection): void {
  const present = new Set(
    db
      .prepare(
        "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'",
      )
      .pluck()
      .all(),
  );
  const missing = versionedTables.filter((table) => !present.has(table));
  if (missing.length === 0) return;
  const message = `Schema validation failed: Missing tables: ${missing.join(", ")}`;
  logger.error(message);
  throw new Error(message);
}

function trigger(name: string, event: string): string {
  return `CREATE TRIGGER increment_version_${name} AFTER ${event} BEGIN ${RAISE_VERSION}; END`;
}

function whenChanged(table: string, columns: string[]): string {
  const changed = columns.map((column) => `NEW.${column} IS NOT OLD.${column}`).join(" OR ");
  return `UPDATE OF ${columns.join(", ")} ON ${table} WHEN ${changed}`;
}
