/** The folios by family account, and the accounts that the user has selected. */
import type { FundBucket } from "../../../common/records/funds";
import { accountBuckets } from "../../records/family/account-buckets";
import { PortfolioRepository } from "./portfolio-repository";

const repository = new PortfolioRepository();

export function getAccountsSummary(): FundBucket[] {
  const folios = { ids: "folioIds", records: repository.listOwners() } as const;
  return accountBuckets([folios], { names: "exact", withContacts: true });
}

/** In the order of the identifiers; one that names no account is passed over. */
export function selectAccounts(identifiers: readonly string[]): FundBucket[] {
  const accounts = new Map(getAccountsSummary().map((account) => [account.identifier, account]));
  return [...new Set(identifiers)].flatMap((identifier) => accounts.get(identifier) ?? []);
}
