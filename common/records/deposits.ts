/** Bank accounts, fixed deposits and recurring deposits. */
import type {
  AccountSummaryBucket,
  EntityLink,
  HouseholdRecord,
  RecordFields,
  Summary,
} from "./household";
import type { CommandResult, RecordResult } from "./results";

/**
 * Each field of its own can be null, the balance included, so a total has to allow for accounts
 * without one.
 */
export interface SavingsAccount extends HouseholdRecord {
  bank_name: string | null;
  account_number: string | null;
  /** "savings" or "current" */
  account_type: string | null;
  current_balance: number | null;
}

/**
 * The part that both kinds share. Each kind adds its own number, the amount paid in and the date
 * it begins.
 */
interface Deposit extends HouseholdRecord {
  /** Null while a bank account funds the deposit; the deposit is at that bank then. */
  institution_name: string | null;
  maturity_amount: number | null;
  /**
   * Tells a calculated maturity amount from one entered by hand, which the amount alone doesn't
   * show.
   */
  maturity_amount_source: "calculated" | "manual" | null;
  maturity_date: string | null;
  /** Percent per year. */
  interest_rate: number | null;
  /**
   * The tenure is kept in three parts, and each can be null by itself.
   */
  tenure_years: number | null;
  tenure_months: number | null;
  tenure_days: number | null;
  /**
   * When an account funds the deposit, the bank's name has to come from that account, because the
   * institution name is null then.
   */
  savings_account_id: number | null;
}

export interface FixedDeposit extends Deposit {
  fd_number: string | null;
  principal_amount: number | null;
  investment_date: string | null;
  interest_payout: "maturity" | "monthly" | "quarterly" | null;
}

/**
 * Money goes in by monthly installments instead of one principal, and there is no choice of
 * interest payout.
 */
export interface RecurringDeposit extends Deposit {
  rd_number: string | null;
  monthly_installment: number | null;
  start_date: string | null;
}

export interface SavingsAccountEntry {
  account: SavingsAccount;
  links: EntityLink[];
}

/**
 * Both kinds of entries call their record "deposit", so code for either can read it in the same
 * way.
 */
export interface FixedDepositEntry {
  deposit: FixedDeposit;
  links: EntityLink[];
}

export interface RecurringDepositEntry {
  deposit: RecurringDeposit;
  links: EntityLink[];
}

/**
 * Ids and counts are kept apart for the three kinds, as an id alone doesn't tell which kind it
 * belongs to.
 */
export type DepositsBucket = AccountSummaryBucket<{
  savingsAccountIds: number[];
  savingsCount: number;
  fdIds: number[];
  fdCount: number;
  rdIds: number[];
  rdCount: number;
}>;

/** The same for both kinds of deposits. */
interface Deposits<Deposit extends FixedDeposit | RecurringDeposit, Entry extends object> {
  listDeposits(): RecordResult<{ deposits: Entry[] }>;
  getDeposit(id: number): RecordResult<Entry>;
  /**
   * Deposit is the type parameter here, one of the two full kinds, and not the shared base of the
   * same name above.
   */
  createDeposit(deposit: RecordFields<Deposit>, links: EntityLink[]): RecordResult<Entry>;
  updateDeposit(
    id: number,
    deposit: RecordFields<Deposit>,
    links: EntityLink[],
  ): RecordResult<Entry>;
  deleteDeposit(id: number): CommandResult;
}

export interface DepositRequests {
  savings: {
    listAccounts(): RecordResult<{ accounts: SavingsAccountEntry[] }>;
    getAccount(id: number): RecordResult<SavingsAccountEntry>;
    createAccount(
      account: RecordFields<SavingsAccount>,
      links: EntityLink[],
    ): RecordResult<SavingsAccountEntry>;
    updateAccount(
      id: number,
      account: RecordFields<SavingsAccount>,
      links: EntityLink[],
    ): RecordResult<SavingsAccountEntry>;
    deleteAccount(id: number): CommandResult;
  };
  /**
   * Record and entry types are paired by hand: the interface asks only that the entry is an
   * object, so a mixed-up pair would still compile.
   */
  fixedDeposits: Deposits<FixedDeposit, FixedDepositEntry>;
  recurringDeposits: Deposits<RecurringDeposit, RecurringDepositEntry>;
  summary: Summary<DepositsBucket>;
}
