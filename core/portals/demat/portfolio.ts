/** The demat accounts and their figures. Every answer is made anew from what the vault holds now. */
import { buildDayChange } from "../../../common/day-change";
import { groupBy } from "../../../common/group-by";
import type {
  DematAccountView,
  DematBucket,
  DpLinkDetail,
  StockHoldingView,
  StockPortfolioSummary,
} from "../../../common/records/stocks";
import { accountBuckets, type ProductWorth } from "../../records/family/account-buckets";
import { EquityPriceRepository } from "../prices/equity-prices";
import { DematPortfolioRepository, type WorthRow } from "./portfolio-repository";
import { groupByStock } from "./stock-view";

const repository = new DematPortfolioRepository();

type Account = Omit<DematBucket, "uniqueHoldingsCount">;

function familyAccounts(): Account[] {
  const records = repository.listOwners();
  return accountBuckets([{ ids: "dpIds", count: "dematAccountCount", records }], {
    names: "exact",
    withContacts: true,
  });
}

export function getDematAccountsSummary(): DematBucket[] {
  return familyAccounts().map((account) => ({
    ...account,
    uniqueHoldingsCount: repository.countUniqueHoldingsForDpIds(account.dpIds),
  }));
}

/** Of the family accounts with these identifiers. */
export function getDpsForLink(accounts: readonly string[]): DpLinkDetail[] {
  const chosen = getDematAccountsSummary().filter(({ identifier }) =>
    accounts.includes(identifier),
  );
  return repository.listForLink(chosen.flatMap(({ dpIds }) => dpIds));
}

export function getPortfolioSummary(dpIds: readonly number[]): StockPortfolioSummary {
  const { changed, previous, leftOut, ...summary } = repository.summarize(dpIds);
  return { ...summary, dayChange: dayChangeOf({ changed, previous, leftOut }) };
}

export function getStockView(dpIds: readonly number[]): StockHoldingView[] {
  return groupByStock(repository.listHoldings(dpIds));
}

export function getDpAccountView(dpIds: readonly number[]): DematAccountView[] {
  const holdings = groupBy(repository.listAccountHoldings(dpIds), ({ dpId }) => dpId);
  return repository.listAccounts(dpIds).map(({ changed, previous, leftOut, ...account }) => ({
    ...account,
    identifier: String(account.id),
    dayChange: dayChangeOf({ changed, previous, leftOut }),
    holdings: (holdings.get(account.id) ?? []).map(({ dpId, ...holding }) => holding),
  }));
}

export const getLatestCloseDate = (): string | null => repository.getLatestCloseDate();
export const getLatestSyncTime = (): string | null => repository.getLatestSyncTime();

/** An account without a price for anything has no value. */
export interface DematWorth extends ProductWorth<Account> {
  /** When the service last gave prices. */
  pricesUpdatedAt: string | null;
}

export function dematWorth(): DematWorth {
  const values: DematWorth["values"] = new Map();
  for (const { id, totalValue, ...change } of repository.listWorths())
    if (totalValue !== null) values.set(id, { value: totalValue, dayChange: dayChangeOf(change) });
  const pricesUpdatedAt = new EquityPriceRepository().getLatestUpdateTime();
  return { accounts: familyAccounts(), values, pricesUpdatedAt };
}

function dayChangeOf({ changed, previous, leftOut }: Omit<WorthRow, "totalValue">) {
  return buildDayChange(changed ?? 0, previous ?? 0, leftOut > 0);
}
