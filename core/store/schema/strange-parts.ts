/**
 * What a database can do by itself as soon as the application writes to it. One that comes from
 * elsewhere may have been made by somebody who wants to see a password where Drive shows it in the
 * clear: among the names of papers.
 */
import type { Connection } from "../connection";
import { versionTriggers } from "./version-tracking";

/** The next full open brings back what an older vault had in its own way. */
export function removeStrangeParts(db: Connection): void {
  // Triggers of a view go with it.
  for (const { type, name } of listStrangeParts(db))
    db.exec(`DROP ${type} IF EXISTS "${name.replaceAll('"', '""')}"`);
  // One that is listed under a forged name survives that, and every copy of the file would have it.
  if (listStrangeParts(db).length > 0 || hasStrangeTable(db))
    throw new Error("The image has parts of a kind that no vault has");
}

function listStrangeParts(db: Connection): { type: string; name: string }[] {
  const own = new Set(versionTriggers());
  const parts = db
    .prepare("SELECT type, name, sql FROM sqlite_master WHERE type IN ('trigger', 'view')")
    .all() as { type: string; name: string; sql: string }[];
  return parts.filter(({ sql }) => !own.has(sql));
}

/**
 * Nor can a table be taken for what its name says when it shows the rows of another one (a search
 * index can) or when its references write along what changes there.
 */
function hasStrangeTable(db: Connection): boolean {
  const strange = db
    .prepare(
      `SELECT part.name FROM sqlite_master AS part
       LEFT JOIN pragma_foreign_key_list(part.name) AS reference
       WHERE part.type = 'table'
         AND (part.sql NOT LIKE 'CREATE TABLE %' OR reference.on_update <> 'NO ACTION')`,
    )
    .get();
  return strange !== undefined;
}
