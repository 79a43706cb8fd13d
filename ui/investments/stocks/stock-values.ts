/** What the chart of the stocks, their cards and their filter share. */
import type { DematBucket, StockHoldingView } from "../../../common/records/stocks";
import { formatIndianNumberShort } from "../../shell/formats/money";

/** With more holdings of some value the allocation is a treemap, and no pie any more. */
export const PIE_THRESHOLD = 5;
/** The treemap folds what is beyond these into one cell. */
export const MAX_VISIBLE_CELLS = 20;
/** Of the folded cell; no ISIN looks like it. */
export const OTHERS_IDENTIFIER = "__others__";

export function truncateName<Name extends string | null | undefined>(
  name: Name,
  maxLength = 16,
): Name | string {
  return name && name.length > maxLength ? `${name.slice(0, maxLength - 3)}...` : name;
}

/** In rupees, or the number of shares while no price is known. */
export function stockDisplayValue(
  holding: Pick<StockHoldingView, "totalValue" | "totalBalance">,
): number {
  const { totalValue, totalBalance } = holding;
  return totalValue && totalValue > 0 ? totalValue : totalBalance;
}

export function resolveDpIdsForBuckets(
  buckets: readonly DematBucket[],
  selected: readonly string[],
): number[] {
  return buckets
    .filter(({ identifier }) => selected.includes(identifier))
    .flatMap(({ dpIds }) => dpIds);
}

/** "1.25 L" in rupees, or "50 shares" while no price is known. */
export function formatDisplayValue(
  holding: Pick<StockHoldingView, "totalValue" | "totalBalance">,
): string {
  const { totalValue, totalBalance } = holding;
  if (totalValue && totalValue > 0) return formatIndianNumberShort(totalValue);
  return `${formatShares(totalBalance)} ${totalBalance === 1 ? "share" : "shares"}`;
}

/** Of units, with the digits in groups as India writes them: "1,25,000.5". */
export function formatShares(count: number): string {
  return count.toLocaleString("en-IN");
}

/** In privacy mode, where a number of shares has a line of its own. */
export const HIDDEN_SHARES = "••••";
