/**
 * The yearly return of dated cash flows (XIRR): the rate at which everything that was put in would
 * have grown to what came back and what is there now.
 */
import { previousDayIso } from "../../../common/dates";
import type { FolioXirrDetails, XirrMeta } from "../../../common/records/funds";
import { logger } from "../../app/log";
import { cashFlowOf } from "./cash-flows";
import { hasOpeningBalance } from "./gains";
import type { Movement } from "./movements";

const DAY_MS = 24 * 60 * 60 * 1000;
const DAYS_A_YEAR = 365;

export interface YearlyReturn {
  /** In percent. */
  xirr: number | null;
  xirrMeta: XirrMeta | null;
}

interface ValuedFolio {
  details: FolioXirrDetails;
  cashRows: readonly Movement[];
}

interface CashFlow {
  day: number;
  amount: number;
}

/**
 * The current value counts as money that comes back on the day of its NAV, or with the last transaction
 * when that is later: what is worth something before it was bought would turn a loss into a gain.
 */
export function calculateXirr(
  folios: readonly ValuedFolio[],
  currentValue: number,
  valuedOn: string | null,
): YearlyReturn {
  const byDate = new Map<string, number>();
  const count = (date: string, amount: number) =>
    byDate.set(date, (byDate.get(date) ?? 0) + amount);
  for (const { cashRows } of folios) for (const row of cashRows) count(row.date, cashFlowOf(row));

  const hasAnyFolioWithOpeningBalance = folios.some(({ details }) => hasOpeningBalance(details));
  if (byDate.size === 0) {
    const unknown = { cashFlowStartDate: null, cashFlowEndDate: null };
    const xirrMeta = hasAnyFolioWithOpeningBalance
      ? { ...unknown, hasAnyFolioWithOpeningBalance }
      : null;
    return { xirr: null, xirrMeta };
  }
  const dates = [...byDate.keys()].sort();
  if (currentValue > 0 && valuedOn) {
    if (valuedOn > dates.at(-1)!) dates.push(valuedOn);
    count(dates.at(-1)!, currentValue);
  }

  const first = dates[0]!;
  const flows = dates.map((date) => ({
    day: (Date.parse(date) - Date.parse(first)) / DAY_MS,
    amount: byDate.get(date)!,
  }));
  return {
    xirr: yearlyRateOf(flows),
    xirrMeta: {
      cashFlowStartDate: first,
      cashFlowEndDate: dates.at(-1)!,
      hasAnyFolioWithOpeningBalance,
      ...(hasAnyFolioWithOpeningBalance && !folios.some(hasEarlierPrice) && { isInvented: true }),
    },
  };
}

/** Each fund has a latest day of its own. */
function hasEarlierPrice({ details, cashRows }: ValuedFolio): boolean {
  const dayBefore = previousDayIso(details.currentNavDate);
  return cashRows.some(({ date, nav }) => nav && date < dayBefore);
}

/** In percent. Null without money in both directions, and for a gain so quick that it has no end. */
function yearlyRateOf(flows: readonly CashFlow[]): number | null {
  const hasPositive = flows.some(({ amount }) => amount > 0);
  const hasNegative = flows.some(({ amount }) => amount < 0);
  if (!hasPositive || !hasNegative) {
    const counts = { hasPositive, hasNegative, cashFlowCount: flows.length };
    logger.warn("XIRR calculation skipped: Insufficient cash flow diversity", counts);
    return null;
  }
  const growth = dailyGrowthOf(flows.filter(({ amount }) => amount !== 0));
  const rate = growth === null ? Number.NaN : 100 * Math.expm1(growth * DAYS_A_YEAR);
  return Number.isFinite(rate) ? rate : null;
}

/** Beyond these everything is lost, or grows without end, within days. */
const FIRST_STEP = 1e-4;
const LAST_STEP = 20;
const MOST_ROUNDS = 100;
const TOLERANCE = 1e-14;

/**
 * The logarithm of a day's growth at which the flows add up to nothing. The search goes outwards from
 * no growth until the sum changes its sign, then closes in by Newton's steps, halving where one fails.
 */
function dailyGrowthOf(flows: readonly CashFlow[]): number | null {
  const atRest = sumAt(flows, 0).sum;
  if (atRest === 0) return 0;
  const differs = (growth: number) => sumAt(flows, growth).sum > 0 !== atRest > 0;
  let inner = 0;
  let outer = FIRST_STEP;
  while (!differs(outer)) {
    if (differs(-outer)) {
      outer = -outer;
      inner = -inner;
      break;
    }
    if (outer > LAST_STEP) return null;
    inner = outer;
    outer *= 2;
  }

  let growth = (inner + outer) / 2;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const { sum, slope } = sumAt(flows, growth);
    if (sum > 0 === atRest > 0) inner = growth;
    else outer = growth;
    const newton = growth - sum / slope;
    const isBetween = newton >= Math.min(inner, outer) && newton <= Math.max(inner, outer);
    const next = isBetween ? newton : (inner + outer) / 2;
    if (Math.abs(next - growth) < TOLERANCE) return next;
    growth = next;
  }
  return growth;
}

/**
 * What the flows are worth on the first day, or on the last one when money shrinks: towards the other
 * end the figures of a long history would grow beyond all numbers.
 */
function sumAt(flows: readonly CashFlow[], growth: number): { sum: number; slope: number } {
  const towards = (growth < 0 ? flows.at(-1)! : flows[0]!).day;
  let sum = 0;
  let slope = 0;
  for (const { day, amount } of flows) {
    const worth = amount * Math.exp(growth * (towards - day));
    sum += worth;
    slope += worth * (towards - day);
  }
  return { sum, slope };
}
