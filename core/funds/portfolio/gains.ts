/** What a folio has earned: by what was sold or paid out, and by the units that are still there. */
import { DecimalMath } from "../../../common/money";
import type {
  FolioXirrDetails,
  RealizedGains,
  UnitCounts,
  UnrealizedGains,
} from "../../../common/records/funds";
import type { DayChange } from "../../../common/records/household";
import { LEAST_HELD, type Matched, matchLots } from "./lots";
import type { Movement } from "./movements";
import { folioWorth, percentOf } from "./worth";

const { add, multiply, subtract } = DecimalMath;

export const INCOMPLETE_HISTORY =
  "Cannot calculate realized P&L due to incomplete investment history. Upload statements covering full investment period.";

/** A folio as it is now, with its transactions, oldest first; those of one day in stored order. */
export interface FolioHistory<Row extends Movement = Movement> {
  details: FolioXirrDetails;
  rows: readonly Row[];
}

export interface FolioGains {
  realized: RealizedGains;
  unrealized: UnrealizedGains;
  units: UnitCounts;
  dayChange: DayChange | null;
}

export const NO_REALIZED_GAINS: RealizedGains = {
  totalGainLoss: 0,
  totalGainLossPercentage: 0,
  totalInvestedValue: 0,
  totalRedemptionValue: 0,
  dividendReceived: 0,
};

/** Where the cost of units isn't known. */
export const UNKNOWN_REALIZED_GAINS: RealizedGains = {
  ...NO_REALIZED_GAINS,
  isNotApplicable: true,
  notApplicableReason: INCOMPLETE_HISTORY,
};

export function hasOpeningBalance({ openingUnits }: FolioXirrDetails): boolean {
  return openingUnits > 0;
}

export function calculateFolioGainLoss({ details, rows }: FolioHistory): FolioGains {
  return hasOpeningBalance(details)
    ? calculateFromFolioTable(details)
    : calculateFromMatched(details, matchLots(rows));
}

export function calculateFromMatched(
  details: FolioXirrDetails,
  matched: readonly Matched[],
): FolioGains {
  const realized = { gain: 0, cost: 0, value: 0, dividends: 0 };
  const held = { units: 0, cost: 0, gain: 0 };
  let sold = 0;
  for (const { row, kind, left, ...matching } of matched) {
    if (kind === "payout") realized.dividends = add(realized.dividends, Math.abs(row.amount ?? 0));
    if (kind !== "purchase") continue;
    if (matching.sold > 0) {
      sold = add(sold, matching.sold);
      realized.cost = add(realized.cost, matching.cost);
      realized.value = add(realized.value, matching.value);
    }
    if (left > 0) {
      held.units = add(held.units, left);
      held.cost = add(held.cost, multiply(left, row.nav ?? 0));
      held.gain = add(held.gain, gainOfHeld(left, row, details.currentNav));
    }
  }
  const bought = add(sold, held.units);
  if (held.units < LEAST_HELD) Object.assign(held, { units: 0, cost: 0, gain: 0 });
  realized.gain = subtract(realized.value, realized.cost);
  const totalRealized = add(realized.gain, realized.dividends);
  const { currentMarketValue, dayChange } = folioWorth(details);
  return {
    realized: {
      totalGainLoss: totalRealized,
      totalGainLossPercentage: percentOf(totalRealized, realized.cost),
      totalInvestedValue: realized.cost,
      totalRedemptionValue: realized.value,
      dividendReceived: realized.dividends,
      isNotApplicable: false,
    },
    unrealized: {
      totalGainLoss: held.gain,
      totalGainLossPercentage: percentOf(held.gain, held.cost),
      totalInvestedValue: held.cost,
      currentMarketValue,
    },
    units: {
      totalInvestedUnits: bought,
      totalRedeemedUnits: sold,
      totalCurrentUnits: held.units,
    },
    dayChange,
  };
}

/** What rounding has left of a purchase gains nothing. */
export function gainOfHeld(units: number, { nav }: Movement, currentNav: number): number {
  if (units <= LEAST_HELD) return 0;
  return subtract(multiply(units, currentNav), multiply(units, nav ?? 0));
}

/** By the totals that the statements print, where they don't reach back to the first purchase. */
function calculateFromFolioTable(details: FolioXirrDetails): FolioGains {
  const { totalCostValue, closingUnits } = details;
  const { currentMarketValue, dayChange } = folioWorth(details);
  const gain = subtract(currentMarketValue, totalCostValue);
  return {
    realized: UNKNOWN_REALIZED_GAINS,
    unrealized: {
      totalGainLoss: gain,
      totalGainLossPercentage: totalCostValue > 0 ? percentOf(gain, totalCostValue) : 0,
      totalInvestedValue: totalCostValue,
      currentMarketValue,
    },
    units: { totalInvestedUnits: 0, totalRedeemedUnits: 0, totalCurrentUnits: closingUnits },
    dayChange,
  };
}
