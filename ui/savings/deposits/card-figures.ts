/** What a bank account's or deposit's card says: its figures, and the words for where it is. */
import type { PayoutType } from "../../../common/deposit-interest/fixed-deposit";
import {
  estimateStoredFd,
  FD_MATURING_SOON_DAYS,
  isFdMatured,
  isFdMaturingWithinDays,
  parseFdPayout,
  resolveFdDepositContribution,
  resolveRdDepositContribution,
  scheduleStoredRd,
} from "../../../common/deposit-interest/stored-deposits";
import { positiveAmount } from "../../../common/money";
import type {
  FixedDeposit,
  RecurringDeposit,
  SavingsAccount,
} from "../../../common/records/deposits";

export interface FdCardMetrics {
  principal: number | null;
  currentValue: number | null;
  maturityAmount: number | null;
  principalAtMaturity: number | null;
  /** Null when interest is paid at maturity. */
  periodicPayoutAmount: number | null;
  payoutKind: PayoutType | "unknown";
}

export interface RdCardMetrics {
  monthlyInstallment: number | null;
  totalDeposited: number | null;
  currentValue: number | null;
  maturityAmount: number | null;
  principalAtMaturity: number | null;
  installmentsPaid: number | null;
  installmentsTotal: number | null;
}

export function getFdCardMetrics(deposit: FixedDeposit, moment: Date): FdCardMetrics {
  const worth = resolveFdDepositContribution(deposit, moment);
  const principal = worth?.principalToDate ?? null;
  return {
    principal,
    currentValue: worth?.currentValue ?? null,
    maturityAmount: positiveAmount(worth?.maturityAmount ?? deposit.maturity_amount) ?? principal,
    principalAtMaturity: principal,
    periodicPayoutAmount: estimateStoredFd(deposit, moment)?.periodicPayoutAmount ?? null,
    payoutKind: parseFdPayout(deposit.interest_payout),
  };
}

export function getRdCardMetrics(deposit: RecurringDeposit, moment: Date): RdCardMetrics {
  const worth = resolveRdDepositContribution(deposit, moment);
  const schedule = scheduleStoredRd(deposit, moment);
  const installment = positiveAmount(deposit.monthly_installment);
  const paidIn = schedule?.totalDeposited ?? null;
  return {
    monthlyInstallment: installment,
    totalDeposited: paidIn,
    currentValue: worth?.currentValue ?? paidIn,
    maturityAmount: worth?.maturityAmount ?? null,
    principalAtMaturity: installment && schedule && installment * schedule.installmentsTotal,
    installmentsPaid: schedule?.installmentsPaid ?? null,
    installmentsTotal: schedule?.installmentsTotal ?? null,
  };
}

const PAYOUT_LABELS: Record<PayoutType, string> = {
  maturity: "Maturity payout",
  monthly: "Monthly payout",
  quarterly: "Quarterly payout",
};

export function payoutKindLabel(kind: PayoutType): string;
export function payoutKindLabel(kind: PayoutType | "unknown"): string | undefined;
export function payoutKindLabel(kind: PayoutType | "unknown"): string | undefined {
  return kind === "unknown" ? undefined : PAYOUT_LABELS[kind];
}

export function rateLabel({ interest_rate }: Pick<FixedDeposit, "interest_rate">) {
  return Number.isFinite(interest_rate) ? `Interest ${interest_rate}%` : undefined;
}

/** The bank account that a deposit is at, else the institution that was typed. */
export function institutionLabel(
  deposit: Pick<FixedDeposit, "institution_name">,
  linkedAccount: SavingsAccount | undefined,
): string {
  if (!linkedAccount) return deposit.institution_name?.trim() || "—";
  return accountLabel(linkedAccount);
}

/** "Salary · HDFC Bank" */
export function accountLabel({ display_name, bank_name }: SavingsAccount): string {
  return [display_name, bank_name?.trim()].filter(Boolean).join(" · ");
}

export function formatSavingsAccountTypeLabel(type: string | null): string {
  const trimmed = type?.trim() ?? "";
  return { savings: "Savings", current: "Current" }[trimmed.toLowerCase()] ?? (trimmed || "—");
}

export type Maturity = "matured" | "soon" | "later" | "unknown";

/** Decides the colour of the date, and whether the deposit asks for attention. */
export function maturityOf(deposit: Pick<FixedDeposit, "maturity_date">, moment: Date): Maturity {
  if (isFdMatured(deposit, moment)) return "matured";
  if (isFdMaturingWithinDays(deposit, FD_MATURING_SOON_DAYS, moment)) return "soon";
  return isFdMaturingWithinDays(deposit, Number.POSITIVE_INFINITY, moment) ? "later" : "unknown";
}
