/** What the household owns, owes, insures and keeps: the rows of the page's columns, and where each leads. */
import {
  ASSET_NAMES,
  COVER_NAMES,
  DEBT_NAMES,
  type NetWorthSnapshot,
} from "../../../common/records/net-worth";
import { ASSETS } from "../asset-names";

/**
 * Builds the four lists of rows that the columns draw; the asset rows also feed the allocation
 * bar. A row holds a function that reads its number, not the number itself, so the lists are built
 * once on loading and serve any snapshot.
 */
type Breakdown = NetWorthSnapshot["breakdown"];

export interface BreakdownRow {
  label: string;
  path: string;
  /**
   * Money gets currency format and a hint; a count is shown as it is.
   */
  kind: "currency" | "count";
  /** Its name in usage events. */
  destination: string;
  figure(breakdown: Breakdown): number;
}

/**
 * Event names are in snake case: a key like `twoWords` becomes `two_words`.
 */
export const NET_WORTH_ASSET_ROWS = ASSET_NAMES.map((rowKey) => ({
  rowKey,
  label: ASSETS[rowKey].label,
  path: ASSETS[rowKey].path,
  kind: "currency" as const,
  destination: rowKey.replace(/([a-z])([A-Z])/g, "$1_$2").toLowerCase(),
  figure: ({ assets }: Breakdown) => assets[rowKey].marketValue,
}));

/**
 * The `Record` type makes a kind of debt without a label a compile error.
 */
const LIABILITIES: Record<keyof Breakdown["liabilities"], string> = {
  home: "Home loan",
  personal: "Personal loan",
  vehicle: "Vehicle loan",
  credit: "Credit card",
  other: "Other loan",
};

export const NET_WORTH_LIABILITY_ROWS = DEBT_NAMES.map((name) =>
  categoryRow("/liabilities", name, LIABILITIES[name], (all) => all.liabilities[name].outstanding),
);

const INSURANCE: Record<keyof Breakdown["insurance"], string> = {
  life: "Life cover",
  health: "Health cover",
  vehicle: "Vehicle insurance",
};

export const NET_WORTH_INSURANCE_ROWS = COVER_NAMES.map((name) =>
  categoryRow("/insurance", name, INSURANCE[name], (all) => all.insurance[name].coverAmount),
);

/** Leads to what counts in it, among all on that page. */
function categoryRow(
  page: string,
  name: string,
  label: string,
  figure: BreakdownRow["figure"],
): BreakdownRow {
  // The name goes into the address unescaped, so it must hold no special characters: `home` gives
  // `/liabilities?category=home`.
  return { label, path: `${page}?category=${name}`, kind: "currency", destination: name, figure };
}

/**
 * `key` is at once the field in the breakdown, the last part of the path and the event name.
 */
const vaultRow = (key: keyof Breakdown["vault"], label: string): BreakdownRow => ({
  label,
  path: `/vault/${key}`,
  kind: "count",
  destination: key,
  figure: ({ vault }) => vault[key].count,
});

export const NET_WORTH_VAULT_ROWS = [
  vaultRow("notes", "Notes"),
  vaultRow("documents", "Documents"),
  vaultRow("passwords", "Passwords"),
];
