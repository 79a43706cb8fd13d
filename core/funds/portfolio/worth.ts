/** What folios are worth now, and since the day before. No transaction is needed for it. */
import { buildDayChange, combineDayChanges } from "../../../common/day-change";
import { DecimalMath } from "../../../common/money";
import type { FolioXirrDetails } from "../../../common/records/funds";
import type { DayChange } from "../../../common/records/household";
import { LEAST_HELD } from "./lots";

const { add, multiply, subtract } = DecimalMath;

export interface Worth {
  currentMarketValue: number;
  dayChange: DayChange | null;
}

export function folioWorth(
  details: Pick<FolioXirrDetails, "closingUnits" | "currentNav" | "prevNav">,
): Worth {
  const { currentNav, prevNav } = details;
  const units = heldUnits(details);
  return {
    currentMarketValue: multiply(units, currentNav),
    dayChange: holdingDayChange(units, currentNav, prevNav),
  };
}

export function heldUnits({ closingUnits }: Pick<FolioXirrDetails, "closingUnits">): number {
  return closingUnits < LEAST_HELD ? 0 : closingUnits;
}

export function combineWorth(parts: readonly Worth[]): Worth {
  return {
    currentMarketValue: parts.reduce((sum, part) => add(sum, part.currentMarketValue), 0),
    dayChange: combineDayChanges(
      parts.map(({ currentMarketValue, dayChange }) => ({ value: currentMarketValue, dayChange })),
    ),
  };
}

function holdingDayChange(units: number, nav: number, previousNav: number | null) {
  if (previousNav === null || !(units > 0)) return null;
  const change = multiply(units, subtract(nav, previousNav));
  return buildDayChange(change, multiply(units, previousNav));
}
