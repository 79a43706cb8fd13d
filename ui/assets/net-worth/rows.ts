/** What the household owns, owes, insures and keeps: the rows of the page's columns, and where each leads. */
import { ASSET_NAMES, type NetWorthSnapshot } from "../../../common/records/net-worth";
import { ASSETS } from "../asset-names";

type Breakdown = NetWorthSnapshot["breakdown"];

export interface BreakdownRow {
  label: string;
  path: string;
  kind: "currency" | "count";
  /** Its name in usage events. */
  destination: string;
  figure(breakdown: Breakdown): number;
}

export const NET_WORTH_ASSET_ROWS = ASSET_NAMES.map((rowKey) => ({
  rowKey,
  label: ASSETS[rowKey].label,
  path: ASSETS[rowKey].path,
  kind: "currency" as const,
  destination: rowKey.replace(/([a-z])([A-Z])/g, "$1_$2").toLowerCase(),
  figure: ({ assets }: Breakdown) => assets[rowKey].marketValue,
}));

const liabilityRow = (key: keyof Breakdown["liabilities"], label: string): BreakdownRow => ({
  label,
  path: `/liabilities?category=${key}`,
  kind: "currency",
  destination: key,
  figure: ({ liabilities }) => liabilities[key].outstanding,
});

export const NET_WORTH_LIABILITY_ROWS = [
  liabilityRow("home", "Home loan"),
  liabilityRow("personal", "Personal loan"),
  liabilityRow("vehicle", "Vehicle loan"),
  liabilityRow("credit", "Credit card"),
  liabilityRow("other", "Other loan"),
];

const insuranceRow = (key: keyof Breakdown["insurance"], label: string): BreakdownRow => ({
  label,
  path: `/insurance?category=${key}`,
  kind: "currency",
  destination: key,
  figure: ({ insurance }) => insurance[key].coverAmount,
});

export const NET_WORTH_INSURANCE_ROWS = [
  insuranceRow("life", "Life cover"),
  insuranceRow("health", "Health cover"),
  insuranceRow("vehicle", "Vehicle insurance"),
];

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
