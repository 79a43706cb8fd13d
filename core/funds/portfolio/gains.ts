/** What a folio has earned: by what was sold or paid out, and by the units that are still there. */
import { DecimalMath, percentOf } from "../../../common/money";
import type {
  FolioXirrDetails,
  RealizedGains,
  UnitCounts,
  UnrealizedGains,
} from "../../../common/records/funds";
import type { DayChange } from "../../../common/records/household";
import { LEAST_HELD, type Matched, matchLots, withPricesFound } from "./lots";
import { type Movement, priceOf } from "./movements";
import { folioWorth, heldUnits } from "./worth";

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
  return openingUnits >= LEAST_HELD;
}

export function calculateFolioGainLoss({ details, rows }: FolioHistory): FolioGains {
  return hasOpeningBalance(details)
    ? calculateFromFolioTable(details)
    : calculateFromMatched(details, matchFolio({ details, rows }));
}

/** For a folio that its statements show from its first purchase on. */
export function matchFolio<Row extends Movement>({ details, rows }: FolioHistory<Row>) {
  return matchLots(withPricesFound(rows, details.totalCostValue));
}

function calculateFromMatched(details: FolioXirrDetails, matched: readonly Matched[]): FolioGains {
  let dividends = 0;
  const sold = { units: 0, cost: 0, value: 0 };
  const held = { units: 0, cost: 0, gain: 0 };
  for (const one of matched) {
    if (one.kind === "payout") dividends = add(dividends, Math.abs(one.row.amount ?? 0));
    if (one.kind !== "purchase") continue;
    if (one.sold > 0) {
      sold.units = add(sold.units, one.sold);
      sold.cost = add(sold.cost, one.cost);
      sold.value = add(sold.value, one.value);
    }
    if (one.left > 0) {
      held.units = add(held.units, one.left);
      held.cost = add(held.cost, multiply(one.left, priceOf(one.row)));
      held.gain = add(held.gain, gainOfHeld(one.left, one.row, details.currentNav));
    }
  }
  const totalInvestedUnits = add(sold.units, held.units);
  if (held.units < LEAST_HELD) Object.assign(held, { units: 0, cost: 0, gain: 0 });
  const totalGainLoss = add(subtract(sold.value, sold.cost), dividends);
  const { currentMarketValue, dayChange } = folioWorth(details);
  return {
    realized: {
      totalGainLoss,
      totalGainLossPercentage: percentOf(totalGainLoss, sold.cost),
      totalInvestedValue: sold.cost,
      totalRedemptionValue: sold.value,
      dividendReceived: dividends,
      isNotApplicable: false,
    },
    unrealized: {
      totalGainLoss: held.gain,
      totalGainLossPercentage: percentOf(held.gain, held.cost),
      totalInvestedValue: held.cost,
      currentMarketValue,
    },
    units: {
      totalInvestedUnits,
      totalRedeemedUnits: sold.units,
      totalCurrentUnits: held.units,
    },
    dayChange,
  };
}

/** What rounding has left of a purchase gains nothing. */
export function gainOfHeld(units: number, purchase: Movement, currentNav: number): number {
  if (units <= LEAST_HELD) return 0;
  return subtract(multiply(units, currentNav), multiply(units, priceOf(purchase)));
}

/** By the totals that the statements print, where they don't reach back to the first purchase. */
function calculateFromFolioTable(details: FolioXirrDetails): FolioGains {
  const { totalCostValue } = details;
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
    units: {
      totalInvestedUnits: 0,
      totalRedeemedUnits: 0,
      totalCurrentUnits: heldUnits(details),
    },
    dayChange,
  };
}
