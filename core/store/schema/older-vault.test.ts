import { expect, it } from "vitest";
import { makeOlder, openTestVault } from "../test-vault";
import { versionedTables } from "./tables";

it.each([false, true])(
  "an older vault shows all it has before it may be changed (readonly: %s)",
  async (readonly) => {
    const { database, key } = await openTestVault();
    let db = database.getDatabase();
    const read = (table: string, columns: string) =>
      db.prepare(`SELECT ${columns} FROM ${table}`).all();
    const columns = new Map(
      versionedTables.map((table) => {
        const names = db.prepare("SELECT name FROM pragma_table_info(?)").pluck().all(table);
        return [table, names.join(", ")];
      }),
    );
    const everything = () => versionedTables.map((table) => read(table, columns.get(table) ?? ""));
    db.exec(`
    INSERT INTO fixed_deposits (display_name, institution_name) VALUES ('Emergency fund', 'A bank');
    INSERT INTO epf_accounts (uan, member_name) VALUES ('100', 'Asha');
    INSERT INTO mutual_fund_amcs (name) VALUES ('Alpha');
    INSERT INTO mutual_fund_schemes (amc_id, name, isin, nav, nav_date, created_at, updated_at)
      VALUES (1, 'Alpha Flexi Cap', 'INF000A01AA1', 20, '2024-03-28', '', '')`);
    const before = everything();

    makeOlder(db, 0);
    // As in a vault from before there was such a table.
    db.exec("DROP TABLE nps_account_profiles");
    database.close();
    await database.openDatabase(key, undefined, { deferSchema: true, readonly });
    db = database.getDatabase();
    expect(everything()).toEqual(before);
    if (readonly) return;

    database.applySchemaAndMigrations();
    expect(everything()).toEqual(before);
    db.exec("UPDATE mutual_fund_schemes SET prev_nav = 19");
    expect(read("mutual_fund_schemes", "prev_nav")).toEqual([{ prev_nav: 19 }]);
  },
);
