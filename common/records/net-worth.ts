/** The household's balance on one page. Amounts are rupees. */
import { byName } from "../by-name";
import type { Identified } from "../family-accounts";
import { OTHER_ASSET_NAMES } from "./assets";
import type { AccountSummaryBucket, DayChange } from "./household";
import type { MessageResult } from "./results";

/** The kinds of assets, in the order in which people see them. */
export const ASSET_NAMES = [
  "mutualFunds",
  "stocks",
  "retirement",
  "deposits",
  "realEstate",
  ...OTHER_ASSET_NAMES,
] as const;
export type AssetName = (typeof ASSET_NAMES)[number];

export const COVER_NAMES = ["life", "health", "vehicle"] as const;
export const DEBT_NAMES = ["home", "personal", "vehicle", "credit", "other"] as const;

/** "assets.stocks": where an amount counts. */
export type AmountName =
  | `assets.${AssetName}`
  | `insurance.${(typeof COVER_NAMES)[number]}`
  | `liabilities.${(typeof DEBT_NAMES)[number]}`;

interface Count {
  count: number;
}

export interface NetWorthSnapshot {
  version: 1;
  meta: { computedAt: string; lastUpdated: string | null };
  totals: {
    netWorth: number;
    totalAssets: number;
    totalLiabilities: number;
    totalLifeCover: number;
    marketDayChange: Pick<DayChange, "valueChange" | "percentage" | "partial"> | null;
  };
  breakdown: {
    assets: Record<AssetName, { marketValue: number }>;
    insurance: Record<(typeof COVER_NAMES)[number], { coverAmount: number }>;
    vault: { notes: Count; documents: Count; passwords: Count };
    liabilities: Record<(typeof DEBT_NAMES)[number], { outstanding: number }>;
  };
  pinnedNote: { id: number; title: string; text: string; updatedAt: string | null } | null;
}

/** All that has an amount, each with its own. */
export function breakdownOf(
  amountOf: (name: AmountName) => number,
): Omit<NetWorthSnapshot["breakdown"], "vault"> {
  return {
    assets: byName(ASSET_NAMES, (name) => ({ marketValue: amountOf(`assets.${name}`) })),
    insurance: byName(COVER_NAMES, (name) => ({ coverAmount: amountOf(`insurance.${name}`) })),
    liabilities: byName(DEBT_NAMES, (name) => ({ outstanding: amountOf(`liabilities.${name}`) })),
  };
}

/** One family account over all products, as the page's filter offers it. */
export interface NetWorthBucket extends AccountSummaryBucket, Identified {
  /** The account's own net worth, as short rupee text. */
  secondaryLabel: string;
}

export interface NetWorthRequests {
  /** Without a selection all accounts count, with an empty one none. */
  getSnapshot(
    accounts?: string[],
  ): MessageResult<{ data: { buckets: NetWorthBucket[]; snapshot: NetWorthSnapshot } }>;
}
