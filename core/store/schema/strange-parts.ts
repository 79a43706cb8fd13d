/**
 * What a database can do by itself as soon as the application writes to it. One that comes from
 * elsewhere may have been made by somebody who wants to see a password where Drive shows it in the
 * clear: among the names of papers.
 */
import type { Connection } from "../connection";
import { versionTriggers } from "./version-tracking";

/** The next full open brings back what an older vault had in its own way. */
export function removeStrangeParts(db: Connection): void {
  const own = new Set(versionTriggers());
  const parts = db
    .prepare("SELECT type, name, sql FROM sqlite_master WHERE type IN ('trigger', 'view')")
    .all() as { type: string; name: string; sql: string }[];
  // Triggers of a view go with it.
  for (const { type, name, sql } of parts)
    if (!own.has(sql)) db.exec(`DROP ${type} IF EXISTS "${name.replaceAll('"', '""')}"`);
  refuseStrangeTables(db);
}

/**
 * Nor can a table be taken for what its name says when it shows the rows of another one (a search
 * index can) or when its references write along what changes there.
 */
function refuseStrangeTables(db: Connection): void {
  const strange = db
    .prepare(
      `SELECT part.name FROM sqlite_master AS part
       LEFT JOIN pragma_foreign_key_list(part.name) AS reference
       WHERE part.type = 'table' AND (part.rootpage = 0 OR reference.on_update <> 'NO ACTION')`,
    )
    .get();
  if (strange) throw new Error("The image has tables of a kind that no vault has");
}
