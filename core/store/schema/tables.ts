/**
 * Every table of the vault. A new one is written down in the file of its subject; its triggers follow
 * by themselves. Like every change here it needs a migration, an empty one will do: that tells the
 * vaults which lack the table from those that lost it.
 */
import type { Table } from "./table";
import { assets } from "./tables/assets";
import { demat } from "./tables/demat";
import { deposits } from "./tables/deposits";
import { funds } from "./tables/funds";
import { insurance } from "./tables/insurance";
import { loans } from "./tables/loans";
import { papers } from "./tables/papers";
import { people } from "./tables/people";
import { retirement } from "./tables/retirement";

/** What the household would miss: each changed row raises the data version. */
export const householdTables: Table[] = [
  ...people,
  ...papers,
  ...deposits,
  ...assets,
  ...insurance,
  ...loans,
  ...retirement,
  ...funds,
  ...demat,
];

export const versionedTables: string[] = householdTables.map((table) => table.name);
