/** Adding columns to tables of older vaults. */
import type { Connection } from "../connection";

export function columnExists(db: Connection, table: string, column: string): boolean {
  const columns = db.pragma(`table_info(${table})`) as { name: string }[];
  return columns.some(({ name }) => name === column);
}

/** Answers whether the column was missing. */
export function addColumnIfMissing(
  db: Connection,
  table: string,
  column: string,
  type: string,
): boolean {
  if (columnExists(db, table, column)) return false;
  db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`);
  return true;
}
