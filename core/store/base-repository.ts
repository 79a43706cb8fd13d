/** What every repository starts from: the open database, and reads that bear with an older schema. */
import type Database from "better-sqlite3-multiple-ciphers";
import type { Connection } from "./connection";
import { DatabaseService } from "./database";

/** A list for "?", or a record for "@name". Only texts, numbers, bytes and null: flags are 0 or 1. */
export type SqlParameters = readonly unknown[] | Record<string, unknown>;

export abstract class BaseRepository {
  protected getDatabase(): Connection {
    return DatabaseService.getInstance().getDatabase();
  }

  protected prepare(sql: string): Database.Statement {
    return this.getDatabase().prepare(sql);
  }

  protected run(sql: string, parameters: SqlParameters = []): Database.RunResult {
    return this.prepare(sql).run(parameters);
  }

  /** The first row, or none; none as well while the vault's schema is too old to know the table. */
  protected get<Row>(sql: string, parameters: SqlParameters = []): Row | undefined {
    return readOr(undefined, () => this.prepare(sql).get(parameters) as Row | undefined);
  }

  protected all<Row>(sql: string, parameters: SqlParameters = []): Row[] {
    return readOr([], () => this.prepare(sql).all(parameters) as Row[]);
  }

  /** All or nothing. Inside another transaction it is a part that can be taken back by itself. */
  protected transaction<Result>(work: () => Result): Result {
    return this.getDatabase().transaction(work)();
  }

  protected isDatabaseAvailable(): boolean {
    return DatabaseService.getInstance().isOpen();
  }
}

export function isMissingTableError(error: unknown): boolean {
  return error instanceof Error && /no such (table|column)/i.test(error.message);
}

function readOr<Answer>(otherwise: Answer, read: () => Answer): Answer {
  try {
    return read();
  } catch (error) {
    if (isMissingTableError(error)) return otherwise;
    throw error;
  }
}
