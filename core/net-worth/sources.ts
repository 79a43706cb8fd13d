/**
 * Everything that the household owns and owes, and what it is insured for. Each product hands over its
 * records once, with their values and whose they are.
 */
import type { ChangingValue } from "../../common/day-change";
import { type Identified, identifierOf } from "../../common/family-accounts";
import type { AccountSummaryBucket } from "../../common/records/household";
import type { AmountName } from "../../common/records/net-worth";
import { fundWorth } from "../funds/portfolio/portfolio";
import { now } from "../platform/now";
import { dematWorth } from "../portals/demat/portfolio";
import { accountBuckets } from "../records/family/account-buckets";
import { listHoldings } from "../records/holdings";

/** What one record adds, in rupees. The day's change comes only with what has a price. */
export interface Amount extends Partial<ChangingValue> {
  name: AmountName;
  value: number;
}

/** What a family account has of one product, or of all that have no price. */
export interface Share {
  account: AccountSummaryBucket & Identified;
  amounts: Amount[];
}

export interface Sources {
  /** Those with a price first: their accounts tell members apart whose names are alike. */
  shares: Share[];
  /** When prices last came in, of funds or of stocks. */
  lastUpdated: string | null;
}

export function readSources(): Sources {
  const funds = fundWorth();
  const demat = dematWorth();
  const shares: Share[] = [
    ...funds.accounts.map((account) => ({
      account: { ...account, ...identifierOf(account) },
      amounts: priced("assets.mutualFunds", account.folioIds, funds.values),
    })),
    ...demat.accounts.map((account) => ({
      account,
      amounts: priced("assets.stocks", account.dpIds, demat.values),
    })),
    ...unpriced(),
  ];
  const updates = [funds.pricesUpdatedAt, demat.pricesUpdatedAt].filter((time) => time !== null);
  return { shares, lastUpdated: updates.sort().at(-1) ?? null };
}

function priced(
  name: AmountName,
  ids: readonly number[],
  values: ReadonlyMap<number, ChangingValue>,
): Amount[] {
  return ids.flatMap((id) => {
    const value = values.get(id);
    return value ? { name, ...value } : [];
  });
}

/** Numbered anew, since records of several tables have the same ids. */
function unpriced(): Share[] {
  const moment = now();
  const holdings = listHoldings();
  const records = holdings.map(({ profileId }, id) => ({ id, profileId }));
  const accounts = accountBuckets([{ ids: "numbers", records }], { names: "exact" });
  return accounts.map(({ numbers, ...account }) => ({
    account,
    amounts: numbers.flatMap((number) => holdings[number]?.worth(moment) ?? []),
  }));
}
