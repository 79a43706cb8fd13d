/** What the household owes, and when the next instalment is due. */
import { sumPositive } from "../money";
import { LOAN_TYPES, type Loan, type LoanType } from "../records/loans";
import { daysUntil, hasEnded, isWithinDays, nextDueDate } from "./due-dates";

export const LOAN_EMI_DUE_SOON_DAYS = 7;

type Ending = Pick<Loan, "loan_end_date">;
type Due = Ending & Pick<Loan, "emi_due_date">;

/** A loan whose type nobody knows, or that has none, is another loan. */
export function normalizeLoanType(type: string | null | undefined): LoanType {
  return LOAN_TYPES.find((known) => known === type?.trim()) ?? "other";
}

/** Only its end date closes a loan. */
export function isLoanClosed(loan: Ending, moment = new Date()): boolean {
  return hasEnded(loan.loan_end_date, moment);
}

export function isLoanActive(loan: Ending, moment = new Date()): boolean {
  return !isLoanClosed(loan, moment);
}

/** The next date as "2025-04-28"; null when nothing more is due. */
export function getEffectiveEmiDueDate(loan: Due, moment = new Date()): string | null {
  return nextDueDate(loan.emi_due_date, 1, loan.loan_end_date, moment);
}

export function daysUntilEmiDue(loan: Due, moment = new Date()): number | null {
  const date = getEffectiveEmiDueDate(loan, moment);
  return date === null ? null : daysUntil(date, moment);
}

export function isEmiDueWithinDays(loan: Due, limit: number, moment = new Date()): boolean {
  return isLoanActive(loan, moment) && isWithinDays(daysUntilEmiDue(loan, moment), limit);
}

export function countEmiDueWithinDays(loans: Due[], limit: number, moment = new Date()): number {
  return loans.filter((loan) => isEmiDueWithinDays(loan, limit, moment)).length;
}

interface LoanSum {
  total: number;
  /** How many loans the total is made of. */
  loanCount: number;
}

export function sumActiveOutstanding(
  loans: (Ending & Pick<Loan, "current_outstanding">)[],
  moment = new Date(),
): LoanSum {
  return sumActive(loans, (loan) => loan.current_outstanding, moment);
}

export function sumActiveMonthlyEmi(
  loans: (Ending & Pick<Loan, "monthly_emi">)[],
  moment = new Date(),
): LoanSum {
  return sumActive(loans, (loan) => loan.monthly_emi, moment);
}

function sumActive<Kind extends Ending>(
  loans: Kind[],
  amountOf: (loan: Kind) => number | null,
  moment: Date,
): LoanSum {
  const active = loans.filter((loan) => isLoanActive(loan, moment));
  const { total, count } = sumPositive(active.map(amountOf));
  return { total, loanCount: count };
}
