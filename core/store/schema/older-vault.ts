/**
 * A vault is brought up to date only once this computer may change it. Until then, which on a train can
 * take all day, the pages show it as it is. Its tables get stand-ins with all present columns, empty as
 * they will be: a read that names a missing one would fail, and the family's records seem to be gone.
 */
import { type Connection, openFile } from "../connection";
import { programSchemaVersion, readSchemaVersion } from "./migrations";
import { createTable } from "./table";
import { householdTables } from "./tables";

interface Column {
  name: string;
  dflt_value: string | null;
}

/** For reads only; nothing of it is in the vault's file. On an up-to-date vault it does nothing. */
export function addStandIns(db: Connection): void {
  if (readSchemaVersion(db) >= programSchemaVersion()) return;
  const present = openFile(":memory:", { mustExist: false });
  try {
    present.exec(householdTables.map(createTable).join("\n"));
    for (const { name } of householdTables) {
      const known = new Set(columnsOf(db, name).map((column) => column.name));
      const columns = columnsOf(present, name);
      if (columns.every((column) => known.has(column.name))) continue;
      const values = columns.map((column) =>
        known.has(column.name) ? column.name : `${column.dflt_value ?? "NULL"} AS ${column.name}`,
      );
      const rows = known.size > 0 ? `FROM main.${name}` : "WHERE FALSE";
      db.exec(`CREATE TEMP VIEW ${name} AS SELECT ${values.join(", ")} ${rows}`);
    }
  } finally {
    present.close();
  }
}

/** Before the schema changes. */
export function removeStandIns(db: Connection): void {
  for (const { name } of householdTables) db.exec(`DROP VIEW IF EXISTS temp.${name}`);
}

function columnsOf(db: Connection, table: string): Column[] {
  return db.pragma(`main.table_info(${table})`) as Column[];
}
