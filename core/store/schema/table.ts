/** How a table of the vault is written down, and the phrases that most of them share. */

export interface Table {
  name: string;
  /** Columns, references, checks and unique rules, as they stand between the brackets. */
  columns: string;
  /** Unique rules with a condition or an expression, by the name of their index. */
  unique?: Record<string, string>;
  /** Further indexes, each a list of columns. Add one only for a read that needs it. */
  indexes?: string[];
}

/** The id of a record; one that was deleted is never given again. */
export const RECORD_ID = "id INTEGER PRIMARY KEY AUTOINCREMENT";

export const LINK_ID = "id INTEGER PRIMARY KEY";

/** Database time, "yyyy-MM-dd HH:mm:ss" in UTC. */
export const CREATED_AT = "created_at TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP";
export const UPDATED_AT = "updated_at TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP";
export const TIMES = `${CREATED_AT}, ${UPDATED_AT}`;

/** Times that the core's clock writes, "yyyy-MM-ddTHH:mm:ss.SSSZ". */
export const CLOCK_TIMES = "created_at TEXT NOT NULL, updated_at TEXT NOT NULL";

export const DISPLAY_ORDER = "display_order INTEGER NOT NULL DEFAULT 0";

export function flag(name: string): string {
  return `${name} INTEGER NOT NULL DEFAULT 0 CHECK (${name} IN (0, 1))`;
}

/** The other record can't be deleted while this row names it. */
export function needs(table: string): string {
  return `REFERENCES ${table} (id) ON DELETE RESTRICT`;
}

/** This row goes with the other record. */
export function belongsTo(table: string): string {
  return `REFERENCES ${table} (id) ON DELETE CASCADE`;
}

/** Joins a household record to the family members behind it. */
export function memberLinks(name: string, recordColumn: string, recordTable: string): Table {
  return {
    name,
    columns: `
      ${LINK_ID},
      ${recordColumn} INTEGER NOT NULL ${belongsTo(recordTable)},
      profile_id INTEGER NOT NULL ${needs("profiles")},
      role TEXT NOT NULL,
      ${DISPLAY_ORDER}`,
    indexes: [recordColumn, "profile_id"],
  };
}

export function createTable({ name, columns, unique = {} }: Table): string {
  const rules = Object.entries(unique).map(
    ([rule, on]) => `CREATE UNIQUE INDEX IF NOT EXISTS ${rule} ON ${name} ${on};`,
  );
  return [`CREATE TABLE IF NOT EXISTS ${name} (${columns});`, ...rules].join("\n");
}

export function createIndexes({ name, indexes = [] }: Table): string {
  return indexes
    .map((columns) => {
      const index = `${name}_by_${columns.replaceAll(", ", "_and_")}`;
      return `CREATE INDEX IF NOT EXISTS ${index} ON ${name} (${columns});`;
    })
    .join("\n");
}
