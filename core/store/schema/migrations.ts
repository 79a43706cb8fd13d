/**
 * Brings an older vault up to date, all steps or none. Each step is one small file with one job; once
 * released it is never edited. The newest step's number is the program's schema version.
 */
import { AnalyticsService } from "../../app/analytics";
import { logger } from "../../app/log";
import { platform } from "../../platform/platform";
import type { Connection } from "../connection";
import { addEpfNotesAndIndexes } from "./migrations/1-epf-notes-and-indexes";
import { addSyncFileIds } from "./migrations/2-sync-file-ids";
import { addFixedDepositTerms } from "./migrations/3-fixed-deposit-terms";
import { addPreviousNav } from "./migrations/4-previous-nav";
import { quietenRefreshes } from "./migrations/5-quiet-refreshes";

/** A function, or plain SQL. */
export type SchemaMigration = ((db: Connection) => void) | string;

/** By the schema version that each step leads to; nothing leads to 0. */
export const schemaMigrations: SchemaMigration[] = [
  "",
  addEpfNotesAndIndexes,
  addSyncFileIds,
  addFixedDepositTerms,
  addPreviousNav,
  quietenRefreshes,
];

export const SCHEMA_MIGRATION_FAILED_MESSAGE =
  "Database update failed. Please try again, or contact support if this continues.";

export class SchemaMigrationError extends Error {
  override readonly name = "SchemaMigrationError";

  constructor(
    readonly fromVersion: number,
    readonly targetVersion: number,
    cause: unknown,
  ) {
    const kept = cause instanceof Error && cause.stack ? { cause } : undefined;
    super(SCHEMA_MIGRATION_FAILED_MESSAGE, kept);
  }
}

export function isSchemaMigrationError(error: unknown): error is SchemaMigrationError {
  return error instanceof SchemaMigrationError;
}

export function programSchemaVersion(): number {
  return schemaMigrations.length - 1;
}

export function readSchemaVersion(db: Connection): number {
  return db.pragma("user_version", { simple: true }) as number;
}

export function runSchemaMigrations(db: Connection): void {
  const found = readSchemaVersion(db);
  const target = programSchemaVersion();
  if (found >= target) {
    logger.debug(`Database schema up to date (user_version = ${found})`);
    return;
  }
  logger.debug(`Running migrations from version ${found} to ${target}...`);
  try {
    runSteps(db, target);
  } catch (error) {
    logger.error("Schema migration failed. Changes rolled back.", error);
    reportFailure(found, target);
    throw new SchemaMigrationError(found, target, error);
  }
  logger.info("Schema migrations completed successfully.");
}

/**
 * A step that rebuilds a table drops the old one. Were references enforced meanwhile, all rows that
 * belong to its records would go with it; so they are checked at the end, before anything is kept.
 */
function runSteps(db: Connection, target: number): void {
  db.pragma("foreign_keys = OFF");
  try {
    db.transaction(() => {
      const brokenBefore = countBrokenReferences(db);
      // Read again: another program may have run some steps while this one waited for its turn.
      for (let next = readSchemaVersion(db) + 1; next <= target; next++) runStep(db, next);
      if (countBrokenReferences(db) > brokenBefore) {
        throw new Error("Rows would be left that name records which are gone");
      }
    }).immediate();
  } finally {
    db.pragma("foreign_keys = ON");
  }
}

function countBrokenReferences(db: Connection): number {
  return (db.pragma("foreign_key_check") as unknown[]).length;
}

function runStep(db: Connection, version: number): void {
  const step = schemaMigrations[version]!;
  if (typeof step === "string") db.exec(step);
  else step(db);
  logger.info(`Applied migration ${version}`);
  db.pragma(`user_version = ${version}`);
}

function reportFailure(from: number, target: number): void {
  const { version, osName } = platform().application;
  AnalyticsService.getInstance().track("schema_migration_failed", {
    from_version: from,
    target_version: target,
    app_version: version,
    platform: osName,
  });
}
