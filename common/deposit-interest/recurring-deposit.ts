/** What a recurring deposit becomes: an instalment each month, with interest added every quarter. */
import { addMonths, differenceInCalendarDays, differenceInCalendarMonths } from "date-fns";
import { formatIsoDate, parseIsoDateOnly } from "../dates";
import { Decimal, roundRupees } from "../money";
import { equivalentMonthlyRate, growByQuarters } from "./fixed-deposit";
import { type Refusal, refuse, resolveMaturity, type Tenure, tenureFromDates } from "./tenure";

/** A hundred years of them. */
const MOST_INSTALLMENTS = 1200;

export interface RdScheduleInput {
  monthlyInstallment: number;
  startDate: string;
  /** Wins over the tenure. */
  maturityDate?: string | null;
  tenure?: Tenure | null;
}

export interface RdSchedule {
  startDate: string;
  maturityDate: string;
  installmentDates: string[];
  installmentsTotal: number;
  /**
   * Depends on the moment asked about, as does totalDeposited; the other fields follow from the
   * terms alone.
   */
  installmentsPaid: number;
  totalDeposited: number;
}

/** Amounts in whole rupees, but for what was deposited. */
export interface RdInterestEstimate extends Omit<RdSchedule, "installmentDates"> {
  tenure: Tenure;
  tenureDays: number;
  maturityAmount: number;
  currentValue: number;
  totalInterestAtMaturity: number;
  accruedInterest: number;
  isEstimate: true;
}

/** Each is counted from the first: the 31st of January leads to the 29th of February and the 31st of March. */
export function rdInstallmentDates(start: string, maturity: string): string[] | null {
  const first = parseIsoDateOnly(start);
  const end = parseIsoDateOnly(maturity);
  // The maturity must come after the start, so a list that is returned holds at least one date.
  if (!first || !end || end <= first) return null;
  const dates: string[] = [];
  // No instalment falls on the maturity date itself: from 31 January to 30 April 2024 there are
  // three, on 31 January, 29 February and 31 March. The limit ends the loop for a maturity date
  // very far off.
  for (let date = first; date < end && dates.length < MOST_INSTALLMENTS; ) {
    dates.push(formatIsoDate(date));
    // The length after the push is the number of months since the first instalment. Adding a month
    // to the previous date instead would keep the 29th after February.
    date = addMonths(first, dates.length);
  }
  return dates;
}

/** Paid are the instalments up to the moment's day. */
export function calculateRdSchedule(
  input: RdScheduleInput,
  moment: Date,
): { ok: true; schedule: RdSchedule } | Refusal {
  const { monthlyInstallment } = input;
  if (!isPositive(monthlyInstallment)) {
    return refuse("Monthly installment must be a positive number.");
  }
  const startDate = input.startDate.trim();
  if (!parseIsoDateOnly(startDate)) return refuse("Start date is required (YYYY-MM-DD).");
  const maturity = resolveMaturity(startDate, input.maturityDate, input.tenure);
  if (!maturity.ok) return maturity;
  const { maturityDate } = maturity;
  const installmentDates = rdInstallmentDates(startDate, maturityDate);
  if (!installmentDates) return refuse("Unable to build installment schedule.");
  // Dates written as YYYY-MM-DD sort as text in calendar order, so comparing strings is enough.
  // Dropping the time of day makes an instalment due today count as paid from midnight on.
  const today = formatIsoDate(moment);
  const installmentsPaid = installmentDates.filter((date) => date <= today).length;
  return {
    ok: true,
    schedule: {
      startDate,
      maturityDate,
      installmentDates,
      installmentsTotal: installmentDates.length,
      installmentsPaid,
      totalDeposited: monthlyInstallment * installmentsPaid,
    },
  };
}

/**
 * The formula of the Indian Banks' Association, for whole quarters only: the first instalment earns
 * interest for all months, the last for one.
 */
function ibaMaturityAmount(
  installment: number,
  rate: number,
  installments: number,
): Decimal | null {
  // Null tells the caller to add up the instalments one by one instead.
  if (installments <= 0 || installments % 3 !== 0) return null;
  const paidIn = new Decimal(installment).times(installments);
  // Without interest the divisor below would be zero.
  if (rate === 0) return paidIn;
  const one = new Decimal(1);
  const growth = growByQuarters(one, new Decimal(rate).div(400), installments / 3).minus(one);
  const monthlyFactor = (1 + rate / 400) ** (1 / 3);
  if (!(monthlyFactor > 0)) return null;
  const divisor = one.minus(one.div(monthlyFactor));
  // For 1000 a month at 8 percent and 12 instalments, growth is 1.02 ** 4 - 1 = 0.08243 and the
  // divisor about 0.006579, which gives about 12529. A tiny rate can vanish when added to 1, and
  // the divisor is then zero although the rate isn't.
  return divisor.eq(0) ? paidIn : new Decimal(installment).times(growth).div(divisor);
}

/**
 * Values each instalment on its own and adds them up, which works for any number of instalments
 * and for a day in the middle of the term.
 */
function sumInstallmentsAtMonthlyRate(
  installment: number,
  rate: number,
  dates: string[],
  end: Date,
): Decimal {
  const monthlyRate = equivalentMonthlyRate(rate);
  return dates.reduce((sum, text) => {
    const date = parseIsoDateOnly(text);
    // Instalments that are still to come on that day add nothing.
    if (!date || date > end) return sum;
    // Counts calendar months, whatever the day: for a maturity on 15 April, instalments of 15
    // January, February and March grow for 3, 2 and 1 months, as in the formula for whole
    // quarters.
    const months = differenceInCalendarMonths(end, date);
    // The power can overflow to Infinity at an extreme rate; the limit keeps the factor finite.
    const growth = Math.min((1 + monthlyRate) ** months, Number.MAX_VALUE);
    return sum.plus(new Decimal(installment).times(growth));
  }, new Decimal(0));
}

/** The current value is that of the moment's day. */
export function calculateRdInterest(
  input: RdScheduleInput & { annualRatePercent: number },
  moment: Date,
): { ok: true; estimate: RdInterestEstimate } | Refusal {
  const { monthlyInstallment: installment, annualRatePercent: rate } = input;
  if (!isPositive(installment)) return refuse("Monthly installment must be a positive number.");
  if (!(Number.isFinite(rate) && rate >= 0)) {
    return refuse("Interest rate must be a non-negative number.");
  }
  const planned = calculateRdSchedule(input, moment);
  if (!planned.ok) return planned;
  // The dates are needed for the valuation below but aren't part of the estimate.
  const { installmentDates, ...schedule } = planned.schedule;
  const start = parseIsoDateOnly(schedule.startDate)!;
  const end = parseIsoDateOnly(schedule.maturityDate)!;
  const tenure = tenureFromDates(schedule.startDate, schedule.maturityDate);
  if (!tenure) return refuse("Unable to derive tenure from dates.");

  const valueAt = (day: Date) =>
    sumInstallmentsAtMonthlyRate(installment, rate, installmentDates, day);
  // The formula comes first; the sum steps in when the number of instalments isn't a multiple of
  // three.
  const maturityAmount = roundRupees(
    ibaMaturityAmount(installment, rate, schedule.installmentsTotal) ?? valueAt(end),
  );
  // From the maturity date on, both figures are the same one, so the value neither grows further
  // nor differs by the way it was calculated.
  const currentValue = moment >= end ? maturityAmount : roundRupees(valueAt(moment));
  // The instalment times their number can overflow as well, hence the limit. Rounding comes after
  // the subtraction because deposits may include fractions of a rupee.
  const interest = (value: number, paidIn: number) =>
    roundRupees(new Decimal(value).minus(Math.min(paidIn, Number.MAX_VALUE)));
  // Interest at maturity is measured against all instalments, accrued interest only against those
  // paid so far.
  return {
    ok: true,
    estimate: {
      ...schedule,
      tenure,
      tenureDays: differenceInCalendarDays(end, start),
      maturityAmount,
      currentValue,
      totalInterestAtMaturity: interest(maturityAmount, installment * schedule.installmentsTotal),
      accruedInterest: interest(currentValue, schedule.totalDeposited),
      isEstimate: true,
    },
  };
}

function isPositive(amount: number): boolean {
  return Number.isFinite(amount) && amount > 0;
}
