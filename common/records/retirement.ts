/** Provident fund and pension accounts. Each belongs to one family member at most. */
import type { AccountSummaryBucket, Summary } from "./household";
import type { CommandResult, DeleteResult, RecordResult } from "./results";

/** The member that an account belongs to, and whether the user or a portal capture said so. */
export interface AccountProfileLink {
  profileId: number;
  profileName: string;
  source: "manual" | "portal";
}

export interface RetirementEntry<Account> {
  account: Account;
  profile: AccountProfileLink | null;
}

interface RetirementAccount {
  id: number;
  member_name: string;
  notes: string | null;
  credential_id: number | null;
  last_synced_at: string;
  /** "auto" after a portal capture. */
  last_sync_type: "manual" | "auto";
  created_at: string;
  updated_at: string;
}

export interface EpfAccount extends RetirementAccount {
  uan: string;
  total_epf_balance: number | null;
  epf_employee_share: number | null;
  epf_employer_share: number | null;
  total_eps_balance: number | null;
  current_establishment_name: string | null;
  current_establishment_id: string | null;
  date_of_joining: string | null;
}

export interface PpfAccount extends RetirementAccount {
  account_number: string;
  institution_name: string | null;
  opening_date: string | null;
  maturity_date: string | null;
  total_contribution: number | null;
  current_value: number;
}

export interface NpsAccount extends RetirementAccount {
  pran: string;
  pension_fund_manager: string | null;
  opening_date: string | null;
  maturity_date: string | null;
  tier1_current_value: number;
  tier1_total_contribution: number | null;
  tier2_current_value: number | null;
  tier2_total_contribution: number | null;
}

/** What the window sends to save an account. The core checks that its number is there. */
type AccountFields<Account extends RetirementAccount> = {
  [Column in Exclude<keyof Account, keyof RetirementAccount>]?: Account[Column] | null;
} & { member_name: string; notes?: string | null };

/** The password opens the member portal and is kept among the saved logins. */
export type EpfAccountFields = AccountFields<EpfAccount> & { password?: string | null };
export type PpfAccountFields = AccountFields<PpfAccount>;
export type NpsAccountFields = AccountFields<NpsAccount>;

export type RetirementBucket = AccountSummaryBucket<{ accountIds: number[]; accountCount: number }>;

/** Every operation that an account of PPF and NPS has. */
interface RetirementAccounts<Account, Fields> extends Summary<RetirementBucket> {
  listAccounts(): RecordResult<{ accounts: RetirementEntry<Account>[] }>;
  getAccount(id: number): RecordResult<RetirementEntry<Account>>;
  /** A new account without an id. */
  createOrUpdateAccount(
    account: Fields,
    profileId: number | null,
    accountId?: number | null,
  ): RecordResult<RetirementEntry<Account>>;
  deleteAccount(id: number): CommandResult;
}

export interface EpfRequests extends Summary<RetirementBucket> {
  listAccounts(): RetirementEntry<EpfAccount>[];
  getAccount(id: number): RetirementEntry<EpfAccount> | null;
  /** A new account without an id. */
  createOrUpdateAccount(
    account: EpfAccountFields,
    profileId: number | null,
    accountId?: number | null,
  ): RecordResult<{ id: number }>;
  deleteAccount(id: number): DeleteResult;
  /** All that the user may change of an account that the portal keeps up to date. */
  updatePortalMetadata(
    accountId: number,
    profileId: number | null,
    notes: string | null,
  ): CommandResult;
}

export type PpfRequests = RetirementAccounts<PpfAccount, PpfAccountFields>;
export type NpsRequests = RetirementAccounts<NpsAccount, NpsAccountFields>;
