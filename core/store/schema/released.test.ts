import { randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it } from "vitest";
import { type Connection, configureEncryption, openFile } from "../connection";
import { openTestVault, type TestVault } from "../test-vault";
import { programSchemaVersion } from "./migrations";
import { applyDatabaseSchema } from "./schema";

/** The schema of each released version, as it stands in the vaults of that time. */
const RELEASED = join(import.meta.dirname, "released");

let vault: TestVault;
let present: Connection;

beforeEach(async () => {
  vault = await openTestVault();
  present = vault.database.getDatabase();
});

/** Its texts in the order in which they were run, one a line; not the triggers that all tables have. */
function schemaTexts(db: Connection): string[] {
  const texts = db
    .prepare(
      `SELECT sql FROM sqlite_master WHERE sql <> '' AND name NOT LIKE 'sqlite%'
       AND (type <> 'trigger' OR sql LIKE '% WHEN %')`,
    )
    .pluck()
    .all() as string[];
  return texts.map((text) => `${text.replace(/\s+/g, " ")};`);
}

/** What matters of a schema; the columns of an older vault may stand in another order. */
function shapeOf(db: Connection) {
  const describe = (columns: string, table: string) =>
    db
      .prepare(
        `SELECT t.name AS "table", ${columns} FROM sqlite_master AS t, ${table} AS x
         WHERE t.type = 'table' ORDER BY 1, 2, 3, 4`,
      )
      .all();
  return {
    columns: describe(
      `x.name, x.type, x."notnull", x.dflt_value, x.pk`,
      "pragma_table_info(t.name)",
    ),
    references: describe(
      `x."from", x."table" AS other, x.on_delete`,
      "pragma_foreign_key_list(t.name)",
    ),
    indexes: describe(
      `(SELECT group_concat(name) FROM pragma_index_info(x.name)) AS indexed, x."unique", x.partial`,
      "pragma_index_list(t.name)",
    ),
    rest: schemaTexts(db)
      .filter((text) => !text.startsWith("CREATE TABLE"))
      .sort(),
  };
}

/**
 * A difference asks for a new migration, which gets a file of its own here. Never record a released
 * version anew: the vaults of its users stay as they are.
 */
const HINT = "a new table or column needs a step at the end of core/store/schema/migrations.ts";

it("has the schema that is on record for its version", async () => {
  const record = join(RELEASED, `${programSchemaVersion()}.sql`);
  const schema = `${schemaTexts(present).join("\n")}\n`;
  if (existsSync(record)) expect(schema, HINT).toBe(readFileSync(record, "utf8"));
  else await expect(schema).toMatchFileSnapshot(record, HINT);
});

it.each(readdirSync(RELEASED))("brings a vault of %s up to date", (record) => {
  const path = join(vault.platform.application.folders.userData, "older.db");
  const older = openFile(path, { mustExist: false });
  configureEncryption(older, randomBytes(32));
  older.exec(readFileSync(join(RELEASED, record), "utf8"));
  older.exec("INSERT INTO db_version (id) VALUES (1)");
  older.pragma(`user_version = ${Number.parseInt(record, 10)}`);
  applyDatabaseSchema(older);
  expect(shapeOf(older)).toEqual(shapeOf(present));
  older.close();
});
