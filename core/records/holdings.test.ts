/** What no type sees when a kind of record is added, whichever it is. */
import { beforeEach, expect, it } from "vitest";
import { OTHER_ASSET_NAMES, OTHER_ASSET_TABLES } from "../../common/records/assets";
import { RECORD_TABLES } from "../../common/records/documents";
import type { HouseholdRecord } from "../../common/records/household";
import { buildNetWorthSnapshot } from "../net-worth/snapshot";
import type { Connection } from "../store/connection";
import { openTestVault } from "../store/test-vault";
import { type miscAssets, OTHER_ASSETS } from "./assets/asset-kinds";
import { deleteProfile } from "./family/family-service";
import { createProfile } from "./family/household-people";
import { HOLDINGS } from "./holdings";
import type { LinkLists, RecordKind } from "./record-kind";
import { RecordStore } from "./record-store";

let db: Connection;

beforeEach(async () => {
  db = (await openTestVault()).database.getDatabase();
});

const columnsOf = (table: string) =>
  db.prepare("SELECT name FROM pragma_table_info(?)").pluck().all(table);

it("every holding has a table", () => {
  const missing = Object.keys(HOLDINGS).filter((table) => columnsOf(table).length === 0);
  expect(missing, `core/store/schema/tables/ has no table ${missing}`).toEqual([]);
});

type Kind = Pick<RecordKind<string, HouseholdRecord, LinkLists>, "table" | "columns">;
const kinds = Object.values(
  import.meta.glob<Record<string, Kind>>("./*/*-kind{,s}.ts", { eager: true }),
).flatMap((file) => Object.values(file));

it.each(RECORD_TABLES)("%s has the columns of its kind", (name) => {
  const kind = kinds.find(({ table }) => table === name);
  if (!kind) throw new Error(`No file like assets/asset-kinds.ts has a kind for ${name}`);
  const lacking = Object.keys(kind.columns).filter((column) => !columnsOf(name).includes(column));
  expect(lacking, `core/store/schema/tables/: columns that ${name} lacks`).toEqual([]);
});

it.each(OTHER_ASSET_NAMES)("%s: a record counts in the net worth and keeps its owner", (name) => {
  const kind = OTHER_ASSETS[name] as typeof miscAssets;
  const { table, columns } = kind;
  expect(table, `the table in OTHER_ASSETS.${name}`).toBe(OTHER_ASSET_TABLES[name]);

  const ravi = createProfile({ name: "Ravi" });
  const fields = Object.entries(columns).map(([column, holds]) => {
    return [column, holds === "number" ? 900_000 : "any"];
  });
  const record = { display_name: "Painting", notes: null, ...Object.fromEntries(fields) };
  const links = [{ profile_id: ravi, role: "owner", display_order: 0 } as const];
  new RecordStore(kind).create(record, { links });
  const { totals, breakdown } = buildNetWorthSnapshot([String(ravi)]).snapshot;
  expect(totals.netWorth, `${table} in core/records/holdings.ts`).toBe(900_000);
  expect(breakdown.assets[name], `what OTHER_ASSETS.${name} is worth`).toEqual({
    marketValue: 900_000,
  });
  expect(deleteProfile(ravi)).toMatchObject({
    message: "Ravi is linked to Painting. Please remove and try again.",
  });
});
