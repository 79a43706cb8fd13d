/**
 * A read of a table or column that the vault doesn't have answers nothing, and its page shows the rest.
 * The log tells, for a figure that was left out looks like any other.
 */
import { logger } from "../app/log";
import type { Connection } from "./connection";

export const READ_NOTHING = "A read names what the vault doesn't have, and answers nothing:";

/** Some are repeated every second, and would push all else out of the log. */
const logged = new WeakMap<Connection, Set<string>>();

export function isMissingTableError(error: unknown): boolean {
  return error instanceof Error && /no such (table|column)/i.test(error.message);
}

/** Once for each statement while the vault is open. */
export function logMissingTable(db: Connection, sql: string, error: unknown): void {
  const known = logged.get(db) ?? new Set();
  logged.set(db, known);
  if (!known.has(sql)) logger.error(READ_NOTHING, error);
  known.add(sql);
}
