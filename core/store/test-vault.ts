/** A fresh, open vault with a data folder of its own, for tests and measurements of the core. */
import { randomBytes } from "node:crypto";
import { PathManager } from "../app/paths";
import {
  type TestPlatform,
  type TestPlatformOptions,
  useTestPlatform,
} from "../platform/test-platform";
import type { Connection } from "./connection";
import { DatabaseService } from "./database";

export interface TestVault {
  platform: TestPlatform;
  /** The key of the open database. */
  key: Buffer;
  database: DatabaseService;
}

export async function openTestVault(options: TestPlatformOptions = {}): Promise<TestVault> {
  const database = DatabaseService.getInstance();
  database.close();
  const platform = useTestPlatform(options);
  PathManager.getInstance().ensureDirectories();
  const key = randomBytes(32);
  await database.createDatabase(key, PathManager.getInstance().getDatabasePath());
  return { platform, key, database };
}

/** Everything in the vault, table by table. */
export function contentOf(db: Connection): Record<string, unknown[]> {
  const tables = db.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all();
  const rowsOf = (name: string) => db.prepare(`SELECT * FROM ${name}`).raw().all();
  return Object.fromEntries((tables as string[]).map((name) => [name, rowsOf(name)]));
}

/** What each schema version brought, newest first. */
const BROUGHT: [version: number, table: string, columns: string[]][] = [
  [4, "mutual_fund_schemes", ["prev_nav", "prev_nav_date"]],
  [
    3,
    "fixed_deposits",
    [
      "interest_rate",
      "tenure_years",
      "tenure_months",
      "tenure_days",
      "interest_payout",
      "maturity_amount_source",
    ],
  ],
  [2, "backup_status", ["sync_state_cloud_file_id", "sync_lock_cloud_file_id"]],
  [1, "epf_accounts", ["notes"]],
];

/** Takes an up-to-date vault back to what an older program left, its triggers included. */
export function makeOlder(db: Connection, version: number): void {
  db.transaction(() => {
    const triggers = db.prepare("SELECT name FROM sqlite_master WHERE type = 'trigger'").pluck();
    for (const trigger of triggers.all()) db.exec(`DROP TRIGGER ${trigger}`);
    for (const [broughtBy, table, columns] of BROUGHT) {
      if (broughtBy <= version) continue;
      for (const column of columns) db.exec(`ALTER TABLE ${table} DROP COLUMN ${column}`);
    }
    for (const table of ["equity_prices", "mutual_fund_schemes"]) {
      db.exec(
        `CREATE TRIGGER increment_version_${table}_update AFTER UPDATE ON ${table}
         BEGIN UPDATE db_version SET current_version = current_version + 1; END`,
      );
    }
    db.pragma(`user_version = ${version}`);
  })();
}
