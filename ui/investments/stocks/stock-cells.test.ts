import { expect, test } from "vitest";
import type { DayChange } from "../../../common/records/household";
import type { StockHoldingView } from "../../../common/records/stocks";
import { combineOthersDayChange, isPie, stockCells } from "./stock-cells";

const holding = (isin: string, totalValue: number | null, totalBalance = 1, dayChange = null) =>
  ({ isin, ticker: isin, totalValue, totalBalance, dayChange }) as unknown as StockHoldingView;
/**
 * Values fall by one from 100, so S0 is the largest and the last cell can be foretold.
 */
const holdings = (count: number) =>
  Array.from({ length: count }, (_, index) => holding(`S${index}`, 100 - index));

// Twenty get a cell of their own: 45 holdings make 20 cells and "Others (25)", 21 in all.
test.each([
  [5, true, 5, "S4"],
  [6, false, 6, "S5"],
  [20, false, 20, "S19"],
  [21, false, 21, "Others (1)"],
  [45, false, 21, "Others (25)"],
])("%i holdings are drawn as they fit", (count, pie, drawn, last) => {
  const cells = stockCells(holdings(count));
  expect([isPie(cells), cells.length, cells.at(-1)?.name]).toEqual([pie, drawn, last]);
});

// The sizes are 60, 30, 10 and 10, together 110, so 60 gives 54.5, rounded to 55. The two equal
// ones keep the order they came in.
test("a holding without a price counts by its shares, and one without either isn't drawn", () => {
  const cells = stockCells([
    holding("PRICED", 30),
    holding("NONE", null, 0),
    holding("ZERO", 0, 60),
    holding("LATER", null, 10),
    holding("SAME", 10),
  ]);
  expect(cells.map(({ name, percentage }) => [name, Math.round(percentage)])).toEqual([
    ["ZERO", 55],
    ["PRICED", 27],
    ["LATER", 9],
    ["SAME", 9],
  ]);
});

test("the day's change of the rest covers what tells one, and says when something doesn't", () => {
  const change = (valueChange: number, previousValue: number, partial = false) =>
    ({ valueChange, previousValue, partial }) as DayChange;
  const of = (...parts: [value: number | null, change: DayChange | null][]) =>
    combineOthersDayChange(
      parts.map(([value, change]) => ({ ...holding("A", value), dayChange: change })),
    );
  // A previous value of 0 allows no percentage, so nothing is told.
  expect(of([10, null], [11, change(1, 0)])).toBeNull();
  expect(of([110.1, change(10.1, 100)], [0, null])).toMatchObject({
    valueChange: 10.1,
    percentage: 10.1,
    partial: false,
  });
  // The holding worth 5 tells no change, which makes the result partial; one worth 0, as above,
  // doesn't.
  expect(of([110, change(10, 100)], [5, null])).toMatchObject({ percentage: 10, partial: true });
  expect(of([110, change(10, 100, true)])).toMatchObject({ partial: true });
});
