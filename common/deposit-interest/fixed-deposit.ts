/**
 * What a fixed deposit becomes: interest is added every quarter from the first day on, and what is
 * left over at the end earns simple interest.
 */
import { addMonths, differenceInCalendarDays, differenceInCalendarMonths } from "date-fns";
import { parseIsoDateOnly } from "../dates";
import { Decimal, roundRupees } from "../money";
import {
  normalizeTenure,
  type Refusal,
  refuse,
  resolveMaturity,
  type Tenure,
  tenureFromDates,
} from "./tenure";

/** When interest is paid: at the end, or out every month or quarter. */
export const PAYOUT_TYPES = ["maturity", "monthly", "quarterly"] as const;
/**
 * Derived from the array, so the type and the check at run time accept the same values.
 */
export type PayoutType = (typeof PAYOUT_TYPES)[number];

/** A year has 365 days here, leap years too. */
const DAYS_PER_YEAR = 365;

/** Exact products grow by several digits each quarter; no rupee depends on those beyond these. */
const KEPT_DIGITS = 40;

export interface FdInterestInput {
  principal: number;
  annualRatePercent: number;
  interestPayout: PayoutType;
  investmentDate: string;
  /** Wins over the tenure. */
  maturityDate?: string | null;
  tenure?: Tenure | null;
}

/** Amounts in whole rupees. */
export interface FdInterestEstimate {
  investmentDate: string;
  maturityDate: string;
  tenure: Tenure;
  /**
   * Counted between the two dates, even when the tenure was given in years and months.
   */
  tenureDays: number;
  interestPayout: PayoutType;
  /**
   * Just the principal when interest is paid out along the way.
   */
  maturityAmount: number;
  currentValue: number;
  totalInterest: number;
  /** Null when interest is paid at maturity. */
  periodicPayoutAmount: number | null;
  isEstimate: true;
}

/** Each boundary is counted from the one before, so a start on the 31st drifts to the 30th. */
export function splitQuartersAndBrokenDays(
  start: Date,
  end: Date,
): { completedQuarters: number; brokenDays: number } {
  let boundary = start;
  let completedQuarters = 0;
  // An end that falls on a boundary completes that quarter and leaves no broken days. From 31
  // January to 10 August 2024 the boundaries are 30 April and 30 July, which gives 2 quarters and
  // 11 days.
  for (let next = addMonths(start, 3); next <= end; next = addMonths(next, 3)) {
    boundary = next;
    completedQuarters++;
  }
  return { completedQuarters, brokenDays: differenceInCalendarDays(end, boundary) };
}

/** The quarterly rate is a fraction. */
export function growByQuarters(amount: Decimal, rate: Decimal, quarters: number): Decimal {
  const factor = rate.plus(1);
  let value = amount;
  for (let quarter = 0; quarter < quarters; quarter++) {
    value = value.times(factor).prec(KEPT_DIGITS);
  }
  return value;
}

function compoundQuarterly(principal: Decimal, rate: number, start: Date, end: Date): Decimal {
  // Nothing has accrued up to and including the first day. Without this, an end before the start
  // would give negative broken days and a value below the principal.
  if (principal.lte(0) || differenceInCalendarDays(end, start) <= 0) return principal;
  const { completedQuarters, brokenDays } = splitQuartersAndBrokenDays(start, end);
  const quarterlyRate = new Decimal(rate).div(100).div(4);
  const value = growByQuarters(principal, quarterlyRate, completedQuarters);
  // The broken days earn interest on the compounded value, not on the principal: 100000 at 8
  // percent is 102000 after one quarter, and 73 more days add 102000 * 0.08 * 73 / 365 = 1632.
  return value.plus(simpleInterest(value, rate, brokenDays));
}

/**
 * Rounds once, at the very end, so the quarters compound on unrounded amounts.
 */
export function cumulativeAccruedAmount(
  principal: number,
  rate: number,
  start: Date,
  end: Date,
): number {
  return roundRupees(compoundQuarterly(new Decimal(principal), rate, start, end));
}

/** The monthly rate that adds up to the quarterly one, as a fraction. */
export function equivalentMonthlyRate(rate: number): number {
  // Three months compound to one quarter, hence the cube root: at 8 percent it gives about
  // 0.00662, and 1.00662 cubed is about 1.02.
  return rate === 0 ? 0 : (1 + rate / 400) ** (1 / 3) - 1;
}

/**
 * A monthly payout is a little less than a third of a quarterly one, because it comes earlier. For
 * 100000 at 8 percent it is about 662.27 a month before rounding, against 2000 a quarter.
 */
function estimatePeriodicPayout(
  principal: number,
  rate: number,
  payout: "monthly" | "quarterly",
): number {
  const amount = new Decimal(principal);
  if (payout === "quarterly") return roundRupees(amount.times(rate).div(400));
  return roundRupees(amount.times(equivalentMonthlyRate(rate)));
}

function estimatePayoutTotalInterest(
  principal: number,
  rate: number,
  start: Date,
  end: Date,
  payout: "monthly" | "quarterly",
  perPeriod: number,
): number {
  if (payout === "monthly") {
    // Multiplies the rounded payout, so the total agrees with the amount shown for each month.
    const months = Math.max(0, differenceInCalendarMonths(end, start));
    return roundRupees(new Decimal(perPeriod).times(months));
  }
  // Quarterly interest goes by days instead and doesn't use perPeriod, so days beyond the last
  // full quarter count too.
  const days = Math.max(0, differenceInCalendarDays(end, start));
  return roundRupees(simpleInterest(new Decimal(principal), rate, days));
}

function simpleInterest(amount: Decimal, rate: number, days: number): Decimal {
  return amount.times(new Decimal(rate).div(100)).times(days).div(DAYS_PER_YEAR);
}

function resolveWindow(
  input: Pick<FdInterestInput, "investmentDate" | "maturityDate" | "tenure">,
):
  | { ok: true; investmentDate: string; maturityDate: string; tenure: Tenure; tenureDays: number }
  | Refusal {
  const investmentDate = input.investmentDate.trim();
  const start = parseIsoDateOnly(investmentDate);
  if (!start) return refuse("Investment date is required (YYYY-MM-DD).");
  const maturity = resolveMaturity(investmentDate, input.maturityDate, input.tenure, "investment");
  if (!maturity.ok) return maturity;
  const { maturityDate } = maturity;
  // With a maturity date the tenure is worked out again from the dates, so that a differing tenure
  // in the input can't contradict them. Otherwise the ! counts on resolveMaturity having refused
  // an input with neither.
  const tenure = input.maturityDate?.trim()
    ? tenureFromDates(investmentDate, maturityDate)
    : normalizeTenure(input.tenure!);
  if (!tenure) return refuse("Unable to derive tenure from dates.");
  const tenureDays = differenceInCalendarDays(parseIsoDateOnly(maturityDate)!, start);
  return { ok: true, investmentDate, maturityDate, tenure, tenureDays };
}

/** The current value is that of the moment's day. */
export function calculateFdInterest(
  input: FdInterestInput,
  moment: Date,
): { ok: true; estimate: FdInterestEstimate } | Refusal {
  const { principal, annualRatePercent: rate, interestPayout } = input;
  // NaN and Infinity are refused here, before they reach the decimal arithmetic.
  if (!(Number.isFinite(principal) && principal > 0)) {
    return refuse("Principal must be a positive number.");
  }
  if (!(Number.isFinite(rate) && rate >= 0)) {
    return refuse("Interest rate must be a non-negative number.");
  }
  if (!PAYOUT_TYPES.includes(interestPayout)) {
    return refuse("Interest payout must be maturity, monthly, or quarterly.");
  }
  const window = resolveWindow(input);
  if (!window.ok) return window;
  // Takes ok off, so that the rest can be spread into the estimate as it is.
  const { ok, ...term } = window;
  const start = parseIsoDateOnly(term.investmentDate)!;
  const end = parseIsoDateOnly(term.maturityDate)!;

  // Both helpers read start and end, so this call has to stay below those two constants.
  const figures = interestPayout === "maturity" ? atMaturity() : paidOut(interestPayout);
  return { ok, estimate: { ...term, interestPayout, ...figures, isEstimate: true } };

  function atMaturity() {
    const maturityAmount = cumulativeAccruedAmount(principal, rate, start, end);
    // Growth stops at maturity. A moment before the investment date gives the principal.
    const day = moment > end ? end : moment;
    // The interest is taken from the rounded maturity amount, so principal and interest add up to
    // the figure shown, to the rupee.
    return {
      maturityAmount,
      currentValue: cumulativeAccruedAmount(principal, rate, start, day),
      totalInterest: roundRupees(new Decimal(maturityAmount).minus(principal)),
      periodicPayoutAmount: null,
    };
  }

  // Interest leaves the deposit as it is paid, so its value stays at the principal throughout.
  function paidOut(payout: "monthly" | "quarterly") {
    const perPeriod = estimatePeriodicPayout(principal, rate, payout);
    const returned = roundRupees(new Decimal(principal));
    return {
      maturityAmount: returned,
      currentValue: returned,
      totalInterest: estimatePayoutTotalInterest(principal, rate, start, end, payout, perPeriod),
      periodicPayoutAmount: perPeriod,
    };
  }
}
