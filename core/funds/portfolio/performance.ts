/** The figures of several folios together, and what the windows show of each within a group. */
import { DecimalMath, percentOf } from "../../../common/money";
import type {
  RealizedGains,
  UnitCounts,
  UnrealizedGains,
  XirrMeta,
} from "../../../common/records/funds";
import type { DayChange } from "../../../common/records/household";
import { cashRowsOf } from "./cash-flows";
import {
  calculateFolioGainLoss,
  type FolioGains,
  type FolioHistory,
  hasOpeningBalance,
  UNKNOWN_REALIZED_GAINS,
} from "./gains";
import type { Movement } from "./movements";
import { combineWorth } from "./worth";
import { calculateXirr } from "./yearly-return";

const { add, divide } = DecimalMath;

export interface EvaluatedFolio extends FolioHistory {
  gains: FolioGains;
  cashRows: readonly Movement[];
}

export function evaluate<Folio extends FolioHistory>(folio: Folio): Folio & EvaluatedFolio {
  return { ...folio, gains: calculateFolioGainLoss(folio), cashRows: cashRowsOf(folio) };
}

export interface Performance {
  realized: RealizedGains;
  unrealized: UnrealizedGains;
  dayChange: DayChange | null;
  xirr: number | null;
  xirrMeta: XirrMeta | null;
}

/** One folio whose cost isn't known leaves nothing to say about what all of them have realized. */
export function performanceOf(folios: readonly EvaluatedFolio[]): Performance {
  const isUnknown = folios.some(({ details }) => hasOpeningBalance(details));
  const realized = isUnknown
    ? UNKNOWN_REALIZED_GAINS
    : { ...realizedBy(folios), isNotApplicable: false };
  return { realized, ...unrealizedBy(folios) };
}

export function realizedBy(folios: readonly EvaluatedFolio[]): RealizedGains {
  const sum = (
    name: "totalGainLoss" | "totalInvestedValue" | "totalRedemptionValue" | "dividendReceived",
  ) => folios.reduce((total, { gains }) => add(total, gains.realized[name]), 0);
  const totalGainLoss = sum("totalGainLoss");
  const totalInvestedValue = sum("totalInvestedValue");
  return {
    totalGainLoss,
    totalGainLossPercentage: percentOf(totalGainLoss, totalInvestedValue),
    totalInvestedValue,
    totalRedemptionValue: sum("totalRedemptionValue"),
    dividendReceived: sum("dividendReceived"),
  };
}

export function unrealizedBy(folios: readonly EvaluatedFolio[]): Omit<Performance, "realized"> {
  const sum = (name: "totalGainLoss" | "totalInvestedValue") =>
    folios.reduce((total, { gains }) => add(total, gains.unrealized[name]), 0);
  const totalGainLoss = sum("totalGainLoss");
  const totalInvestedValue = sum("totalInvestedValue");
  const { currentMarketValue, dayChange } = combineWorth(
    folios.map(({ gains }) => ({ ...gains.unrealized, dayChange: gains.dayChange })),
  );
  return {
    unrealized: {
      totalGainLoss,
      totalGainLossPercentage: percentOf(totalGainLoss, totalInvestedValue),
      totalInvestedValue,
      currentMarketValue,
    },
    dayChange,
    ...calculateXirr(folios, currentMarketValue, latestNavDate(folios)),
  };
}

export function latestNavDate(folios: readonly Pick<FolioHistory, "details">[]): string | null {
  const dates = folios.map(({ details }) => details.currentNavDate).sort();
  return dates.at(-1) || null;
}

/** Adds what a unit had cost, and what the sold ones brought, on average. */
export function withAverageNavs(
  { realized, unrealized }: Pick<Performance, "realized" | "unrealized">,
  units: Pick<UnitCounts, "totalRedeemedUnits" | "totalCurrentUnits">,
  currentNav: number | null,
) {
  const perUnit = (value: number, count: number) => (count > 0 ? divide(value, count) : 0);
  return {
    realized: {
      ...realized,
      avgNav: perUnit(realized.totalInvestedValue, units.totalRedeemedUnits),
      redeemedNav: perUnit(realized.totalRedemptionValue, units.totalRedeemedUnits),
    },
    unrealized: {
      ...unrealized,
      avgNav: perUnit(unrealized.totalInvestedValue, units.totalCurrentUnits),
      currentNav,
    },
  };
}
