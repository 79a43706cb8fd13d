/** Which family account each bank account and deposit belongs to. */
import type {
  DepositsBucket,
  FixedDepositEntry,
  RecurringDepositEntry,
} from "../../../common/records/deposits";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { fixedDepositStore, recurringDepositStore, savingsAccountStore } from "./deposit-kinds";

export function depositAccounts(): DepositsBucket[] {
  const accounts = savingsAccountStore
    .list()
    .map(({ account, links }) => ({ id: account.id, profileId: decidingMember(links, "holder") }));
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
      { ids: "fdIds", count: "fdCount", records: fixedDepositStore.list().map(held) },
      { ids: "rdIds", count: "rdCount", records: recurringDepositStore.list().map(held) },
    ],
    { names: "letters" },
  );
}
