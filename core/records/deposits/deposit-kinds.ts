/** How bank accounts, fixed deposits and recurring deposits are written down. */
import { PAYOUT_TYPES } from "../../../common/deposit-interest/fixed-deposit";
import {
  resolveFdDepositContribution,
  resolveRdDepositContribution,
} from "../../../common/deposit-interest/stored-deposits";
import type {
  FixedDeposit,
  RecurringDeposit,
  SavingsAccount,
} from "../../../common/records/deposits";
import type { EntityLink } from "../../../common/records/household";
import { negative, type RecordKind, type StoredFields } from "../record-kind";
import { RecordStore } from "../record-store";

type Members = { links: EntityLink[] };
type Deposit = FixedDeposit | RecurringDeposit;

export const savingsAccounts: RecordKind<"account", SavingsAccount, Members> = {
  table: "savings_accounts",
  key: "account",
  called: { one: "savings account", all: "savings accounts" },
  columns: {
    bank_name: "text",
    account_number: "text",
    account_type: "text",
    current_balance: "number",
  },
  links: {
    links: { table: "savings_account_profiles", record: "savings_account_id", to: "profile_id" },
  },
  worth: ({ current_balance }) => ({ name: "assets.deposits", value: current_balance ?? 0 }),
  check: ({ current_balance }) => negative(current_balance, "Current balance"),
  neededBy: (id) => {
    const [fixed] = fixedDepositStore.namesWith("savings_account_id", id);
    if (fixed) return linkedTo("fixed deposit", fixed);
    const [recurring] = recurringDepositStore.namesWith("savings_account_id", id);
    return recurring && linkedTo("recurring deposit", recurring);
  },
};

function linkedTo(kind: string, name: string): string {
  return `This bank account is linked to the ${kind} "${name}". Delete or unlink that ${kind} first.`;
}

/** What both kinds of deposits have. */
const DEPOSIT_COLUMNS = {
  institution_name: "text",
  maturity_amount: "number",
  maturity_amount_source: "text",
  maturity_date: "text",
  interest_rate: "number",
  tenure_years: "number",
  tenure_months: "number",
  tenure_days: "number",
  savings_account_id: "number",
} as const;

export const fixedDeposits: RecordKind<"deposit", FixedDeposit, Members> = {
  table: "fixed_deposits",
  key: "deposit",
  called: { one: "fixed deposit", all: "fixed deposits" },
  columns: {
    ...DEPOSIT_COLUMNS,
    fd_number: "text",
    principal_amount: "number",
    investment_date: "text",
    interest_payout: "text",
  },
  links: {
    links: { table: "fixed_deposit_profiles", record: "fixed_deposit_id", to: "profile_id" },
  },
  worth: (deposit, moment) => ({
    name: "assets.deposits",
    value: resolveFdDepositContribution(deposit, moment)?.currentValue ?? 0,
  }),
  check: (deposit) =>
    negative(deposit.principal_amount, "Principal amount") ??
    negative(deposit.maturity_amount, "Maturity amount") ??
    brokenRate(deposit, deposit.principal_amount, "Principal amount") ??
    brokenTenure(deposit) ??
    oneOf(PAYOUT_TYPES, deposit.interest_payout, PAYOUT_REFUSED) ??
    brokenSource(deposit) ??
    brokenPlace(deposit),
  settle: atBankAccount,
};

const PAYOUT_REFUSED = "Interest payout must be maturity, monthly, or quarterly.";

export const recurringDeposits: RecordKind<"deposit", RecurringDeposit, Members> = {
  table: "recurring_deposits",
  key: "deposit",
  called: { one: "recurring deposit", all: "recurring deposits" },
  columns: {
    ...DEPOSIT_COLUMNS,
    rd_number: "text",
    monthly_installment: "number",
    start_date: "text",
  },
  links: {
    links: {
      table: "recurring_deposit_profiles",
      record: "recurring_deposit_id",
      to: "profile_id",
    },
  },
  worth: (deposit, moment) => ({
    name: "assets.deposits",
    value: resolveRdDepositContribution(deposit, moment)?.currentValue ?? 0,
  }),
  check: (deposit) =>
    negative(deposit.monthly_installment, "Monthly installment") ??
    negative(deposit.maturity_amount, "Maturity amount") ??
    (deposit.monthly_installment && !deposit.start_date
      ? "Start date is required when a monthly installment is set."
      : undefined) ??
    brokenRate(deposit, deposit.monthly_installment, "Monthly installment") ??
    brokenTenure(deposit) ??
    brokenSource(deposit) ??
    brokenPlace(deposit),
  settle: atBankAccount,
};

export const savingsAccountStore = new RecordStore(savingsAccounts);
export const fixedDepositStore = new RecordStore(fixedDeposits);
export const recurringDepositStore = new RecordStore(recurringDeposits);

function brokenRate(
  { interest_rate: rate }: StoredFields<Deposit>,
  amount: number | null,
  name: string,
): string | undefined {
  if (rate === null) return undefined;
  if (!(Number.isFinite(rate) && rate >= 0)) return "Interest rate cannot be negative.";
  return amount ? undefined : `${name} is required when an interest rate is set.`;
}

function brokenTenure(deposit: StoredFields<Deposit>): string | undefined {
  const part = (["years", "months", "days"] as const).find((name) => {
    const length = deposit[`tenure_${name}`];
    return length !== null && !(Number.isInteger(length) && length >= 0);
  });
  return part && `Tenure ${part} must be a non-negative whole number.`;
}

function brokenSource({ maturity_amount_source }: StoredFields<Deposit>): string | undefined {
  return oneOf(
    ["calculated", "manual"],
    maturity_amount_source,
    "Maturity amount source must be calculated or manual.",
  );
}

function oneOf(words: readonly string[], word: string | null, sentence: string) {
  return word === null || words.includes(word) ? undefined : sentence;
}

function brokenPlace(deposit: StoredFields<Deposit>): string | undefined {
  if (deposit.savings_account_id === null)
    return deposit.institution_name
      ? undefined
      : "Please enter an institution name or link a bank account.";
  return savingsAccountStore.find(deposit.savings_account_id)
    ? undefined
    : "Linked bank account not found.";
}

/** A deposit at a bank account has that account's bank and holders, none of its own. */
function atBankAccount<Fields extends StoredFields<Deposit>>(
  deposit: Fields,
  members: Members,
): [Fields, Members] {
  if (deposit.savings_account_id === null) return [deposit, members];
  return [{ ...deposit, institution_name: null }, { links: [] }];
}
