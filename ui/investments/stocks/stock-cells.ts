/** What the allocation chart draws: a cell for each of the largest holdings, and one for the rest. */
import { buildDayChange } from "../../../common/day-change";
import { DecimalMath, percentOf } from "../../../common/money";
import type { DayChange } from "../../../common/records/household";
import type { StockHoldingView } from "../../../common/records/stocks";
import {
  MAX_VISIBLE_CELLS,
  OTHERS_IDENTIFIER,
  PIE_THRESHOLD,
  stockDisplayValue,
  truncateName,
} from "./stock-values";

/**
 * One entry of the chart. A click can open its holdings without looking them up again, as the cell
 * carries the records themselves and not just their ISINs.
 */
export interface StockCell {
  /** The ISIN, or `OTHERS_IDENTIFIER`. */
  identifier: string;
  /**
   * Cut to 16 characters at the most for a single holding; the ticker goes first, and the full
   * name stands in when it is null.
   */
  name: string;
  fullName: string;
  /** Rupees, or the number of shares while no price is known. */
  value: number;
  percentage: number;
  dayChange: DayChange | null;
  /** The one holding, or all that are folded into the cell. */
  holdings: readonly StockHoldingView[];
}

/**
 * Percentages are shares of the sum over the holdings passed in, so the folded cell and the single
 * cells are measured against the same total.
 */
export function stockCells(holdings: readonly StockHoldingView[]): StockCell[] {
  const total = sumOf(holdings);
  // The filter makes a new array, so sorting in place leaves the caller's list as it was.
  const charted = holdings
    .filter((holding) => stockDisplayValue(holding) > 0)
    .sort((one, other) => stockDisplayValue(other) - stockDisplayValue(one));
  const cells = charted.slice(0, MAX_VISIBLE_CELLS).map((holding): StockCell => {
    const { isin, ticker, dayChange } = holding;
    const fullName = nameOf(holding);
    const value = stockDisplayValue(holding);
    return {
      identifier: isin,
      name: truncateName(ticker ?? fullName),
      fullName,
      value,
      percentage: percentOf(value, total),
      dayChange,
      holdings: [holding],
    };
  });
  // With 23 charted holdings there are 20 single cells and one named "Others (3)"; with exactly 20
  // the slice is empty and nothing is folded.
  const others = charted.slice(MAX_VISIBLE_CELLS);
  if (others.length === 0) return cells;
  const value = sumOf(others);
  return [
    ...cells,
    {
      identifier: OTHERS_IDENTIFIER,
      name: `Others (${others.length})`,
      fullName: `${others.length} smaller holdings`,
      value,
      percentage: percentOf(value, total),
      dayChange: combineOthersDayChange(others),
      holdings: others,
    },
  ];
}

/**
 * Five cells are still a pie, six are not.
 */
export const isPie = (cells: readonly StockCell[]) => cells.length <= PIE_THRESHOLD;

/**
 * An empty instrument name counts as present, because `??` passes over null and undefined alone.
 */
export function nameOf(holding: Partial<StockHoldingView> & { isin: string }): string {
  return holding.instrumentName ?? holding.isinDescription ?? holding.isin;
}

/**
 * Changes are added up in rupees before the result is built, so large holdings weigh more: +10 on
 * 100 and -5 on 400 go in as 5 on 500, not as an average of two percentages.
 */
export function combineOthersDayChange(holdings: readonly StockHoldingView[]): DayChange | null {
  // Without a previous value above zero there is no base to compare with, so the holding is left
  // out of both sums.
  const changes = holdings.flatMap(({ dayChange }) =>
    dayChange && dayChange.previousValue > 0 ? dayChange : [],
  );
  // A holding with a value but no day change makes the result partial; one without a price and
  // without a change does not.
  const isPartial = holdings.some(({ dayChange, totalValue }) =>
    dayChange ? dayChange.partial : (totalValue ?? 0) > 0,
  );
  const sum = (pick: "valueChange" | "previousValue") =>
    changes.reduce((total, change) => DecimalMath.add(total, change[pick]), 0);
  return buildDayChange(sum("valueChange"), sum("previousValue"), isPartial);
}

function sumOf(holdings: readonly StockHoldingView[]): number {
  return holdings.reduce((total, holding) => DecimalMath.add(total, stockDisplayValue(holding)), 0);
}
