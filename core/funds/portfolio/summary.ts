/** All selected folios as one portfolio. */
import type { MutualFundPortfolioSummary } from "../../../common/records/funds";
import { eachFolio } from "./each-folio";
import { type FolioHistory, hasOpeningBalance, NO_REALIZED_GAINS } from "./gains";
import type { Holding } from "./holding";
import { evaluate, performanceOf } from "./performance";

const NOTHING: MutualFundPortfolioSummary = {
  folioCount: 0,
  amcCount: 0,
  schemeCount: 0,
  earliestStatementDate: null,
  latestStatementDate: null,
  realized: NO_REALIZED_GAINS,
  unrealized: {
    totalGainLoss: 0,
    totalGainLossPercentage: 0,
    totalInvestedValue: 0,
    currentMarketValue: 0,
  },
  dayChange: null,
  xirr: null,
  foliosWithOpeningBalances: [],
};

export function summarizePortfolio(
  folios: readonly (FolioHistory & { holding: Holding })[],
): MutualFundPortfolioSummary {
  if (folios.length === 0) return NOTHING;
  const { results, failedFolios } = eachFolio(folios, evaluate);
  const distinct = (name: "amc_id" | "isin") =>
    new Set(folios.map(({ holding }) => holding[name])).size;
  const dates = (name: "opening_units_date" | "closing_units_date") =>
    folios.flatMap(({ holding }) => holding[name] ?? []).sort();
  return {
    folioCount: folios.length,
    amcCount: distinct("amc_id"),
    schemeCount: distinct("isin"),
    earliestStatementDate: dates("opening_units_date")[0] ?? null,
    latestStatementDate: dates("closing_units_date").at(-1) ?? null,
    ...performanceOf(results),
    foliosWithOpeningBalances: folios.map(({ details }) => details).filter(hasOpeningBalance),
    failedFolios,
    hasErrors: failedFolios.length > 0,
  };
}
