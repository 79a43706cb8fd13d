/** All selected folios as one portfolio. */
import type { MutualFundPortfolioSummary } from "../../../common/records/funds";
import { logger } from "../../app/log";
import { type FolioHistory, hasOpeningBalance, NO_REALIZED_GAINS } from "./gains";
import type { Holding } from "./holding";
import { type EvaluatedFolio, evaluate, performanceOf } from "./performance";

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

/** A folio that can't be evaluated is named, and left out of every figure. */
export function summarizePortfolio(
  folios: readonly (FolioHistory & { holding: Holding })[],
): MutualFundPortfolioSummary {
  if (folios.length === 0) return NOTHING;
  const evaluated: EvaluatedFolio[] = [];
  const failedFolios: { folioId: number; error: string }[] = [];
  for (const folio of folios) {
    const { folioId } = folio.details;
    try {
      evaluated.push(evaluate(folio));
    } catch (error) {
      logger.error(`Failed to calculate gain/loss for folio ${folioId}:`, error);
      failedFolios.push({ folioId, error: error instanceof Error ? error.message : String(error) });
    }
  }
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
    ...performanceOf(evaluated),
    foliosWithOpeningBalances: folios.map(({ details }) => details).filter(hasOpeningBalance),
    failedFolios,
    hasErrors: failedFolios.length > 0,
  };
}
