/** Which family account each bank account and deposit belongs to, and what it is worth today. */
import {
  resolveFdDepositContribution,
  resolveRdDepositContribution,
} from "../../../common/deposit-interest/stored-deposits";
import type {
  DepositsBucket,
  FixedDepositEntry,
  RecurringDepositEntry,
  SavingsAccountEntry,
} from "../../../common/records/deposits";
import { now } from "../../platform/now";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { fixedDepositStore, recurringDepositStore, savingsAccountStore } from "./deposit-kinds";

interface Deposits {
  savings: SavingsAccountEntry[];
  fixed: FixedDepositEntry[];
  recurring: RecurringDepositEntry[];
}

const listDeposits = (): Deposits => ({
  savings: savingsAccountStore.list(),
  fixed: fixedDepositStore.list(),
  recurring: recurringDepositStore.list(),
});

export const depositAccounts = () => accountsOf(listDeposits());

function accountsOf({ savings, fixed, recurring }: Deposits): DepositsBucket[] {
  const accounts = savings.map(({ account, links }) => ({
    id: account.id,
    profileId: decidingMember(links, "holder"),
  }));
  const holders = new Map(accounts.map(({ id, profileId }) => [id, profileId]));
  /** A deposit at a bank account belongs to whom that account belongs to. */
  const held = ({ deposit, links }: FixedDepositEntry | RecurringDepositEntry) => ({
    id: deposit.id,
    profileId:
      deposit.savings_account_id === null
        ? decidingMember(links, "investor")
        : holders.get(deposit.savings_account_id),
  });
  return accountBuckets(
    [
      { ids: "savingsAccountIds", count: "savingsCount", records: accounts },
      { ids: "fdIds", count: "fdCount", records: fixed.map(held) },
      { ids: "rdIds", count: "rdCount", records: recurring.map(held) },
    ],
    { names: "letters" },
  );
}

/** For whoever adds up all that the family has. */
export interface DepositWorth {
  /** Whose they are. */
  accounts: DepositsBucket[];
  /** Rupees, by the record's id. */
  savings: Map<number, number>;
  fixed: Map<number, number>;
  recurring: Map<number, number>;
}

export function depositWorth(): DepositWorth {
  const deposits = listDeposits();
  const moment = now();
  return {
    accounts: accountsOf(deposits),
    savings: new Map(
      deposits.savings.map(({ account }) => [account.id, account.current_balance ?? 0]),
    ),
    fixed: new Map(
      deposits.fixed.map(({ deposit }) => [
        deposit.id,
        resolveFdDepositContribution(deposit, moment)?.currentValue ?? 0,
      ]),
    ),
    recurring: new Map(
      deposits.recurring.map(({ deposit }) => [
        deposit.id,
        resolveRdDepositContribution(deposit, moment)?.currentValue ?? 0,
      ]),
    ),
  };
}
