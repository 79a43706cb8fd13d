/** Saving a statement of 10,000 transactions, against inserting the same rows with one bare statement. */
import { type SchemesFound, saveStatement } from "../../core/funds/import/statement-save";
import type { Connection } from "../../core/store/connection";
import { openTestVault } from "../../core/store/test-vault";
import { readingOf } from "../../standins/statements/reading-of";
import { longStatement } from "../../standins/statements/small-statement";
import { type Measurement, median } from "../measurement";

const TRANSACTIONS = 10_000;
const ROUNDS = 9;
/**
 * An empty map, so the statement is saved with no scheme found beforehand.
 */
const UNKNOWN: SchemesFound = new Map();

/**
 * Saves the statement, then inserts the rows that came of it once more with a bare statement. The
 * reading is made beforehand and isn't timed.
 */
export async function measure(): Promise<Measurement[]> {
  const statement = readingOf(longStatement(TRANSACTIONS));
  const ours: number[] = [];
  const floor: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // A new vault for each round, so that saving never meets the rows of an earlier one.
    const { database } = await openTestVault();
    const db = database.getDatabase();
    ours.push(time(() => saveStatement(statement, UNKNOWN)));
    // Read back with all columns, ids included, so the bare side writes just what was saved.
    const rows = db.prepare("SELECT * FROM mutual_fund_transactions ORDER BY id").all();
    // Frees the ids, which the same rows are about to take again.
    db.exec("DELETE FROM mutual_fund_transactions");
    // Brings the log's content into the database file and empties the log, so the bare side
    // doesn't begin with what saving and deleting left there.
    db.pragma("wal_checkpoint(TRUNCATE)");
    floor.push(time(() => insertAll(db, rows)));
    database.deleteDatabase();
  }
  const name = "a statement of 10,000 transactions saved, against one bare statement for its rows";
  return [{ name, ratio: median(ours) / median(floor), aim: 4 }];
}

function insertAll(db: Connection, rows: unknown[]): void {
  const columns = Object.keys(rows[0] as object);
  const insert = db.prepare(
    `INSERT INTO mutual_fund_transactions (${columns.join(", ")})
     VALUES (${columns.map((column) => `@${column}`).join(", ")})`,
  );
  db.transaction(() => {
    for (const row of rows) insert.run(row);
  })();
}

/**
 * For synchronous work only: of a promise it would time no more than the start.
 */
function time(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}
