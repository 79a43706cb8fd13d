/** What provident funds and pensions are worth, for whoever adds up all that the family has. */
import type { RetirementBucket } from "../../../common/records/retirement";
import { epfValue, npsTotalValue, ppfValue } from "../../../common/retirement-values";
import type { ProductWorth } from "../family/account-buckets";
import type { AccountStore, RetirementAccount } from "./account-store";
import { epfAccounts } from "./epf-accounts";
import { npsAccounts, ppfAccounts } from "./hand-kept-accounts";

type SchemeWorth = ProductWorth<RetirementBucket>;

export function retirementWorth(): { epf: SchemeWorth; ppf: SchemeWorth; nps: SchemeWorth } {
  return {
    epf: worthOf(epfAccounts, epfValue),
    ppf: worthOf(ppfAccounts, ppfValue),
    nps: worthOf(npsAccounts, npsTotalValue),
  };
}

function worthOf<Account extends RetirementAccount>(
  accounts: AccountStore<Account>,
  value: (account: Account) => number,
): SchemeWorth {
  const entries = accounts.list();
  return {
    accounts: accounts.summary(entries),
    values: new Map(entries.map(({ account }) => [account.id, value(account)])),
  };
}
