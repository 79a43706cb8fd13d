/** How strongly each month stands out among all others. */
import type { RealizedMonth, RealizedYear } from "../../../../common/records/funds";

export type RealizedView = "realizedPAndL" | "redemptionAmount";

/** Nothing was redeemed or paid out, or it came to nothing. */
export function isQuiet(month: RealizedMonth): boolean {
  return !month.totalRedemptionValue && !month.totalDividendReceived && !month.totalGainLoss;
}

/** Its redemptions have an unknown cost, so that it can't have a colour between the others. */
export function isUndetermined(month: RealizedMonth): boolean {
  return month.isNotApplicable || month.totalGainLoss === null;
}

const monthsOf = (years: readonly RealizedYear[]) => years.flatMap((year) => year.monthlyBreakdown);

export function largestRedemption(years: readonly RealizedYear[]): number {
  return Math.max(0, ...monthsOf(years).map((month) => month.totalRedemptionValue));
}

/** Percent of the greatest gain for gains, and of the greatest loss for losses. */
export function gainScale(years: readonly RealizedYear[]): (gain: number) => number {
  const gains = monthsOf(years).flatMap(({ totalGainLoss }) => totalGainLoss || []);
  const low = Math.min(...gains);
  const high = Math.max(...gains);
  return (gain) => {
    if (low === high) return gain > 0 ? 5 : -5;
    return gain > 0 ? (gain / high) * 100 : (gain / low) * -100;
  };
}
