/**
 * The holdings in mutual funds and their figures. Nothing is kept: every answer is made anew from
 * what the vault holds now.
 */
import type {
  AnalyticsOverview,
  DetailedViewGroup,
  FolioTransactionsSummary,
  FundBucket,
  FundViewType,
  InvestmentHistory,
  MutualFundPortfolioSummary,
  RealizedPAndLResult,
  SchemeHoldings,
} from "../../../common/records/funds";
import { now } from "../../platform/now";
import type { ProductWorth } from "../../records/family/account-buckets";
import { parseNominees } from "../store/folios";
import { SchemeRepository } from "../store/schemes";
import { getAccountsSummary, selectAccounts } from "./accounts";
import { eachFolio } from "./each-folio";
import { summarizeFolio } from "./folio-summary";
import { investmentHistory } from "./history";
import { detailsOf } from "./holding";
import { analyticsOverview } from "./overview";
import { evaluate } from "./performance";
import { PortfolioRepository } from "./portfolio-repository";
import { realizedByYear } from "./realized";
import { summarizePortfolio } from "./summary";
import { groupByAccount, groupFolios } from "./views";
import { folioWorth } from "./worth";

const repository = new PortfolioRepository();

export interface FundWorth extends ProductWorth<FundBucket> {
  /** When a scheme last changed, mostly by a new price. */
  pricesUpdatedAt: string | null;
}

/** What the folios are worth. It reads no transaction. */
export function fundWorth(): FundWorth {
  const accounts = getAccountsSummary();
  const holdings = repository.listHoldings(foliosOf(accounts));
  const values: FundWorth["values"] = new Map();
  for (const holding of holdings) {
    const { currentMarketValue: value, dayChange } = folioWorth(detailsOf(holding));
    values.set(holding.id, { value, dayChange });
  }
  return { accounts, values, pricesUpdatedAt: new SchemeRepository().getLatestUpdateTime() };
}

export function getPortfolioSummary(identifiers: readonly string[]): MutualFundPortfolioSummary {
  return summarizePortfolio(readHistories(foliosOf(selectAccounts(identifiers))));
}

export function getDetailedView(
  identifiers: readonly string[],
  view: FundViewType,
): DetailedViewGroup[] {
  const accounts = selectAccounts(identifiers);
  const { results } = eachFolio(readHistories(foliosOf(accounts)), evaluate);
  return view === "Account" ? groupByAccount(accounts, results) : groupFolios(view, results);
}

export function getSchemeHoldings(
  isin: string,
  folioIds: readonly number[],
): SchemeHoldings | null {
  const holdings = repository
    .listHoldings(folioIds)
    .filter((holding) => holding.isin === isin.trim())
    .sort((a, b) => (a.folio_number < b.folio_number ? -1 : 1));
  const [first] = holdings;
  if (!first) return null;
  return {
    amcName: first.amc_name,
    schemeName: first.scheme_name,
    isin: first.isin,
    nav: first.nav ?? 0,
    navDate: first.nav_date,
    folios: holdings.map(({ id, folio_number, investor_name, closing_units }) => ({
      folioId: id,
      folioNumber: folio_number,
      investorName: investor_name,
      closingUnits: closing_units ?? 0,
    })),
  };
}

export function getFolioTransactionsSummary(folioId: number): FolioTransactionsSummary | null {
  const [holding] = repository.listHoldings([folioId]);
  if (!holding) return null;
  const { amc_id, prev_nav, nav_updated_at, ...folio } = holding;
  const history = { details: detailsOf(holding), rows: repository.readTransactions(holding) };
  return summarizeFolio({ ...folio, nominees: parseNominees(holding.nominees) }, history);
}

export function getRealizedPAndL(folioIds: readonly number[]): RealizedPAndLResult {
  const rows = repository.readListedRows(folioIds);
  const holdings = repository.listHoldings(folioIds);
  return realizedByYear(
    holdings.map((holding) => ({ details: detailsOf(holding), rows: rows.get(holding.id) ?? [] })),
  );
}

export function getInvestmentHistory(folioIds: readonly number[]): InvestmentHistory {
  return investmentHistory(readHistories(folioIds), now());
}

export function getAnalyticsOverview(folioIds: readonly number[]): AnalyticsOverview {
  return analyticsOverview(repository.listHoldings(folioIds));
}

function foliosOf(accounts: readonly FundBucket[]): number[] {
  return accounts.flatMap(({ folioIds }) => folioIds);
}

function readHistories(folioIds: readonly number[]) {
  const rows = repository.readMovements(folioIds);
  return repository.listHoldings(folioIds).map((holding) => ({
    holding,
    details: detailsOf(holding),
    rows: rows.get(holding.id) ?? [],
  }));
}
