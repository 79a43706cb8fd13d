/** What the household's deposits are worth on a day, from the records as they are stored. */
import { differenceInCalendarDays, startOfDay } from "date-fns";
import { parseIsoDateOnly } from "../dates";
import { positiveAmount } from "../money";
import type { FixedDeposit, RecurringDeposit, SavingsAccount } from "../records/deposits";
import {
  calculateFdInterest,
  type FdInterestEstimate,
  PAYOUT_TYPES,
  type PayoutType,
} from "./fixed-deposit";
import {
  calculateRdInterest,
  calculateRdSchedule,
  type RdInterestEstimate,
  type RdSchedule,
  type RdScheduleInput,
} from "./recurring-deposit";
import { normalizeTenure, type Tenure } from "./tenure";

/**
 * The thirtieth day still counts.
 */
export const FD_MATURING_SOON_DAYS = 30;

export interface DepositContribution {
  currentValue: number;
  /** The principal, or the instalments paid so far. */
  principalToDate: number;
  /**
   * Null when no amount is stored and none can be computed.
   */
  maturityAmount: number | null;
}

/**
 * A payout deposit that has matured still counts as one, but is no longer active and brings no
 * income.
 */
export interface PayoutIncomeContribution {
  countsAsPayoutDeposit: boolean;
  isActive: boolean;
  /** Not rounded. */
  monthlyIncome: number;
}

export interface DepositsPageSummary {
  savingsBalance: { total: number; accountCount: number };
  /**
   * Only deposits whose value could be determined are counted here, while the two maturity groups
   * below count by date alone.
   */
  depositValue: { total: number; depositCount: number; principalToDate: number };
  monthlyIncome: { total: number; activePayoutDepositCount: number; payoutDepositCount: number };
  maturingSoon: { count: number; maturityAmountTotal: number };
  matured: { count: number; maturityAmountTotal: number };
}

/**
 * Recurring deposits have this field too, so the maturity checks below serve both kinds despite
 * their names.
 */
type Maturing = Pick<FixedDeposit, "maturity_date">;
type StoredTenure = Pick<FixedDeposit, "tenure_years" | "tenure_months" | "tenure_days">;

/**
 * Only an exact match counts. Callers treat "unknown" in two ways: the estimate takes it as
 * interest paid at maturity, and the monthly income leaves the deposit out.
 */
export function parseFdPayout(value: string | null | undefined): PayoutType | "unknown" {
  return PAYOUT_TYPES.find((payout) => payout === value) ?? "unknown";
}

/**
 * Parts that aren't stored count as zero.
 */
function readTenure(deposit: StoredTenure): Tenure {
  return normalizeTenure({
    years: deposit.tenure_years ?? 0,
    months: deposit.tenure_months ?? 0,
    days: deposit.tenure_days ?? 0,
  });
}

/** A deposit that matures today hasn't matured. */
export function isFdMatured(deposit: Maturing, moment: Date): boolean {
  const maturity = parseIsoDateOnly(deposit.maturity_date);
  // Compares with the start of the day; against the moment itself, a deposit would count as
  // matured during its last day.
  return maturity !== null && maturity < startOfDay(moment);
}

/** Null once it has matured, and without a maturity date. */
export function daysUntilFdMaturity(deposit: Maturing, moment: Date): number | null {
  const maturity = parseIsoDateOnly(deposit.maturity_date);
  if (!maturity || isFdMatured(deposit, moment)) return null;
  return differenceInCalendarDays(maturity, moment);
}

export function isFdMaturingWithinDays(deposit: Maturing, limit: number, moment: Date): boolean {
  // A deposit that matures today gives 0 and is included. A matured one gives null, so no deposit
  // is both maturing soon and matured.
  const days = daysUntilFdMaturity(deposit, moment);
  return days !== null && days <= limit;
}

export function sumSavingsBalances(accounts: Pick<SavingsAccount, "current_balance">[]): {
  total: number;
  accountCount: number;
} {
  // A missing balance adds zero and one that isn't finite is left out of the total, but the
  // account is counted either way.
  const balances = accounts.map((account) => account.current_balance ?? 0).filter(Number.isFinite);
  return { total: sum(balances), accountCount: accounts.length };
}

/** The value follows from the dates; a maturity amount that is stored wins over the computed one. */
export function resolveFdDepositContribution(
  deposit: FixedDeposit,
  moment: Date,
): DepositContribution | null {
  const principal = positiveAmount(deposit.principal_amount);
  // Without a principal there is nothing to value, even if a maturity amount is stored.
  if (principal === null) return null;
  const estimate = estimateStoredFd(deposit, moment);
  const maturityAmount =
    positiveAmount(deposit.maturity_amount) ?? estimate?.maturityAmount ?? null;
  // Matters only when there is no estimate. With a principal of 50000, a stored maturity amount of
  // 60000 and no rate, the deposit is worth 50000 through its maturity date and 60000 from the
  // next day on.
  const withoutRate = isFdMatured(deposit, moment) ? maturityAmount : null;
  return {
    currentValue: estimate?.currentValue ?? withoutRate ?? principal,
    principalToDate: principal,
    maturityAmount,
  };
}

export function estimateStoredFd(deposit: FixedDeposit, moment: Date): FdInterestEstimate | null {
  const payout = parseFdPayout(deposit.interest_payout);
  const rate = deposit.interest_rate;
  // A missing rate isn't a rate of zero: with zero an estimate is still made, without growth.
  if (rate === null) return null;
  const result = calculateFdInterest(
    {
      principal: deposit.principal_amount ?? 0,
      annualRatePercent: rate,
      interestPayout: payout === "unknown" ? "maturity" : payout,
      investmentDate: deposit.investment_date ?? "",
      maturityDate: deposit.maturity_date,
      tenure: readTenure(deposit),
    },
    moment,
  );
  // The reason for a refusal is dropped here; callers see only that there is no estimate and fall
  // back on stored amounts.
  return result.ok ? result.estimate : null;
}

export function resolveRdDepositContribution(
  deposit: RecurringDeposit,
  moment: Date,
): DepositContribution | null {
  const estimate = estimateStoredRd(deposit, moment);
  // When the estimate fails, for want of a rate for instance, the schedule alone can still tell
  // what has been paid in.
  const principalToDate =
    estimate?.totalDeposited ?? scheduleStoredRd(deposit, moment)?.totalDeposited ?? 0;

  const maturityAmount =
    positiveAmount(deposit.maturity_amount) ?? estimate?.maturityAmount ?? null;
  const withoutRate = isFdMatured(deposit, moment) ? maturityAmount : null;
  // In order of preference: the estimate, the maturity amount once matured, then what was paid in
  // so far.
  const currentValue = estimate?.currentValue ?? withoutRate ?? positiveAmount(principalToDate);
  // A deposit with just a maturity amount is kept at a value of 0, so that the amount still shows
  // up in the totals.
  if (currentValue === null && maturityAmount === null) return null;
  return { currentValue: currentValue ?? 0, principalToDate, maturityAmount };
}

export function estimateStoredRd(
  deposit: RecurringDeposit,
  moment: Date,
): RdInterestEstimate | null {
  const rate = deposit.interest_rate;
  if (rate === null) return null;
  const terms = { ...scheduleInput(deposit), annualRatePercent: rate };
  const result = calculateRdInterest(terms, moment);
  return result.ok ? result.estimate : null;
}

/** The instalments are known without a rate. */
export function scheduleStoredRd(deposit: RecurringDeposit, moment: Date): RdSchedule | null {
  const planned = calculateRdSchedule(scheduleInput(deposit), moment);
  return planned.ok ? planned.schedule : null;
}

/**
 * Shared by the estimate and the bare schedule, so both work from the same terms.
 */
function scheduleInput(deposit: RecurringDeposit): RdScheduleInput {
  return {
    monthlyInstallment: deposit.monthly_installment ?? 0,
    startDate: deposit.start_date ?? "",
    maturityDate: deposit.maturity_date,
    tenure: readTenure(deposit),
  };
}

export function resolveFdMonthlyIncomeContribution(
  deposit: FixedDeposit,
  moment: Date,
): PayoutIncomeContribution {
  const payout = parseFdPayout(deposit.interest_payout);
  if (payout !== "monthly" && payout !== "quarterly") {
    return { countsAsPayoutDeposit: false, isActive: false, monthlyIncome: 0 };
  }
  if (isFdMatured(deposit, moment)) {
    return { countsAsPayoutDeposit: true, isActive: false, monthlyIncome: 0 };
  }
  // Without an estimate the deposit stays active but adds no income.
  const perPeriod = estimateStoredFd(deposit, moment)?.periodicPayoutAmount ?? 0;
  // A quarterly payout is spread over its three months: 2000 a quarter counts as about 666.67 a
  // month.
  return {
    countsAsPayoutDeposit: true,
    isActive: true,
    monthlyIncome: payout === "monthly" ? perPeriod : perPeriod / 3,
  };
}

export function computeDepositsPageSummary(
  accounts: SavingsAccount[],
  fixedDeposits: FixedDeposit[],
  recurringDeposits: RecurringDeposit[],
  moment: Date,
): DepositsPageSummary {
  // Each worth is computed once and kept beside its deposit, because the maturity groups need the
  // dates of the one and the amount of the other.
  const deposits = [
    ...fixedDeposits.map((deposit) => ({
      deposit,
      worth: resolveFdDepositContribution(deposit, moment),
    })),
    ...recurringDeposits.map((deposit) => ({
      deposit,
      worth: resolveRdDepositContribution(deposit, moment),
    })),
  ];
  // An empty array in place of null makes flatMap drop the deposits without a value.
  const valued = deposits.flatMap(({ worth }) => worth ?? []);
  // Recurring deposits have no payouts, so only fixed ones are looked at.
  const payouts = fixedDeposits
    .map((deposit) => resolveFdMonthlyIncomeContribution(deposit, moment))
    .filter(({ countsAsPayoutDeposit }) => countsAsPayoutDeposit);
  // Counts over all deposits, not just the valued ones: one without a maturity amount raises the
  // count and adds 0 to the total.
  const atMaturity = (counts: (deposit: Maturing) => boolean) => {
    const counted = deposits.filter(({ deposit }) => counts(deposit));
    const amounts = counted.map(({ worth }) => worth?.maturityAmount ?? 0);
    return { count: counted.length, maturityAmountTotal: sum(amounts) };
  };
  return {
    savingsBalance: sumSavingsBalances(accounts),
    depositValue: {
      total: sum(valued.map(({ currentValue }) => currentValue)),
      depositCount: valued.length,
      principalToDate: sum(valued.map(({ principalToDate }) => principalToDate)),
    },
    monthlyIncome: {
      total: sum(payouts.map(({ monthlyIncome }) => monthlyIncome)),
      activePayoutDepositCount: payouts.filter(({ isActive }) => isActive).length,
      payoutDepositCount: payouts.length,
    },
    maturingSoon: atMaturity((deposit) =>
      isFdMaturingWithinDays(deposit, FD_MATURING_SOON_DAYS, moment),
    ),
    matured: atMaturity((deposit) => isFdMatured(deposit, moment)),
  };
}

/**
 * Starting from 0 gives an empty list a total of 0.
 */
function sum(amounts: number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0);
}
