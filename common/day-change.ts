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

/** A holding with its value in rupees, and how that changed, where it is known. */
export interface ChangingValue {
  value: number;
  dayChange: DayChange | null;
}

/** Partial too when something that has a value doesn't say how it changed. */
export function combineDayChanges(parts: readonly ChangingValue[]): DayChange | null {
  let change = 0;
  let previous = 0;
  for (const { dayChange } of parts) {
    if (!dayChange) continue;
    change = DecimalMath.add(change, dayChange.valueChange);
    previous = DecimalMath.add(previous, dayChange.previousValue);
  }
  const isPartial = parts.some(({ value, dayChange }) => dayChange?.partial ?? value > 0);
  return buildDayChange(change, previous, isPartial);
}
