/** Which family account each bank account and deposit belongs to. */
import type { DepositsBucket } from "../../../common/records/deposits";
import { accountBuckets } from "../family/account-buckets";
import { readHoldings } from "../holdings";

export function depositAccounts(): DepositsBucket[] {
  const held = readHoldings();
  return accountBuckets(
    [
      { ids: "savingsAccountIds", count: "savingsCount", records: held("savings_accounts") },
      { ids: "fdIds", count: "fdCount", records: held("fixed_deposits") },
      { ids: "rdIds", count: "rdCount", records: held("recurring_deposits") },
    ],
    { names: "letters" },
  );
}
