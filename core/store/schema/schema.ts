/**
 * Makes sure that an open vault has every table, column, index and trigger of this program. It runs
 * at every full open; on an up-to-date vault it changes nothing.
 */
import type { Connection } from "../connection";
import { programSchemaVersion, readSchemaVersion, runSchemaMigrations } from "./migrations";
import { createIndexes, createTable } from "./table";
import { householdTables } from "./tables";
import { bookkeeping } from "./tables/bookkeeping";
import { createVersionTrackingTable, createVersionTriggers } from "./version-tracking";

export function applyDatabaseSchema(db: Connection): void {
  db.pragma("foreign_keys = ON");
  createVersionTrackingTable(db);
  createBaseSchema(db);
  runSchemaMigrations(db);
  db.transaction(createVersionTriggers)(db);
  applyFinalSchemaBlock(db);
}

/**
 * Household tables are created only on the way to a newer schema: one that is missing from an
 * up-to-date vault was lost, and the trigger step reports it.
 */
export function createBaseSchema(db: Connection): void {
  const isOlder = readSchemaVersion(db) < programSchemaVersion();
  const tables = isOlder ? [...householdTables, ...bookkeeping] : bookkeeping;
  db.transaction(() => db.exec(tables.map(createTable).join("\n")))();
}

export function applyFinalSchemaBlock(db: Connection): void {
  db.transaction(() => db.exec(householdTables.map(createIndexes).join("\n")))();
}
