/** The orders in which a card can list its folios. */
import type { GroupFolio } from "../../../../common/records/funds";
import { byExactLetters } from "../../../../common/text";
import type { SortDirection } from "../../../shell/tables/sort-header";

/**
 * Missing names sort as "" and missing figures as 0, so a folio without a gain stands between
 * profits and losses. A new key here also needs a label and a cell in the folio table.
 */
const SORT_VALUES = {
  schemeName: (folio: GroupFolio) => folio.schemeName ?? "",
  investorName: (folio: GroupFolio) => folio.investorName ?? "",
  marketValue: ({ unrealized }: GroupFolio) => unrealized.currentMarketValue ?? 0,
  gainLoss: ({ unrealized }: GroupFolio) => unrealized.totalGainLoss ?? 0,
  absoluteReturn: ({ unrealized }: GroupFolio) => unrealized.totalGainLossPercentage ?? 0,
};

export type FolioSortKey = keyof typeof SORT_VALUES;

export interface FolioOrder {
  key: FolioSortKey;
  dir: SortDirection;
}

/** Equal ones keep their places. */
export function sortedFolios(folios: readonly GroupFolio[], order: FolioOrder): GroupFolio[] {
  const sortValue = SORT_VALUES[order.key];
  const sign = order.dir === "asc" ? 1 : -1;
  // Sorts a copy, since the list belongs to the caller. Turning the sign instead of reversing the
  // result keeps ties in place when descending, too.
  return [...folios].sort((a, b) => sign * compare(sortValue(a), sortValue(b)));
}

/**
 * Both values come from the same entry of SORT_VALUES, so their types agree.
 */
function compare(a: string | number, b: string | number): number {
  return typeof a === "string" ? byExactLetters.compare(a, String(b)) : a - Number(b);
}
