/** What the household owns, owes, insures and keeps: the rows of the page's columns, and where each leads. */
import type { NetWorthSnapshot } from "../../../common/records/net-worth";

type Breakdown = NetWorthSnapshot["breakdown"];

export interface BreakdownRow {
  label: string;
  path: string;
  kind: "currency" | "count";
  /** Its name in usage events. */
  destination: string;
  figure(breakdown: Breakdown): number;
}

const assetRow = (rowKey: keyof Breakdown["assets"], label: string, path: string) => ({
  rowKey,
  label,
  path,
  kind: "currency" as const,
  destination: rowKey.replace(/([a-z])([A-Z])/g, "$1_$2").toLowerCase(),
  figure: ({ assets }: Breakdown) => assets[rowKey].marketValue,
});

export const NET_WORTH_ASSET_ROWS = [
  assetRow("mutualFunds", "Mutual funds", "/assets/mutual-funds"),
  assetRow("stocks", "Stocks & ETFs", "/assets/stocks"),
  assetRow("retirement", "Retirement (EPF, PPF, NPS)", "/assets/fixed-income"),
  assetRow("deposits", "Bank & Deposits", "/assets/deposits"),
  assetRow("realEstate", "Real Estate", "/assets/real-estate"),
  assetRow("goldSilver", "Gold & silver", "/assets/other/gold-silver"),
  assetRow("vehicles", "Vehicles", "/assets/other/vehicles"),
  assetRow("misc", "Other assets", "/assets/other/misc"),
];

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
