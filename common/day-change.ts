/** How much holdings gained or lost since the previous close. */
import { DecimalMath, percentOf } from "./money";
import type { DayChange } from "./records/household";

/** None of nothing. `partial` when some holding that has a value doesn't say how it changed. */
export function buildDayChange(
  change: number,
  previous: number,
  partial = false,
): DayChange | null {
  if (!(previous > 0)) return null;
  return {
    valueChange: change,
    previousValue: previous,
    currentValue: DecimalMath.add(previous, change),
    percentage: percentOf(change, previous),
    partial,
  };
}
