/**
 * The arithmetic that shows whether a statement was read correctly: every folio's units and value
 * must add up, and all folios together must give the statement's own summary.
 */
import type { ParsedFolio, ParsedStatement } from "../../../common/records/statements";
import { logger } from "../../app/log";
import { roundToDecimal } from "./figures";

/** Units or rupees that rounding may explain. */
const TOLERANCE = 0.1;

export interface FolioValidation {
  isValid: boolean;
  discrepancies: { totalUnits?: number; totalMarketValue?: number };
}

export interface FundTotals {
  totalInvested?: number;
  totalMarketValue?: number;
}

export interface SummaryValidation {
  isValid: boolean;
  discrepancies: { fundDiscrepancies: Record<string, FundTotals>; totalDiscrepancies: FundTotals };
}

export function validateFolio(folio: ParsedFolio): FolioValidation {
  const opening = folio.openingUnitBalance.value ?? 0;
  const calculatedUnits = roundToDecimal(
    folio.transactions.reduce((sum, { units }) => sum + units, opening),
    3,
  );
  const reportedUnits = roundToDecimal(folio.closingUnitBalance.value ?? 0, 3);
  const calculatedMarketValue = calculatedUnits * (folio.nav.value ?? 0);
  const reportedMarketValue = folio.totalMarketValue.value ?? 0;
  const discrepancies = {
    ...difference("totalUnits", calculatedUnits, reportedUnits),
    ...(reportedUnits !== 0 &&
      difference("totalMarketValue", calculatedMarketValue, reportedMarketValue)),
  };
  logger.debug("Folio validation check", {
    folioNumber: folio.folioNumber,
    schemeName: folio.schemeName,
    calculatedUnits,
    reportedUnits,
    calculatedMarketValue,
    reportedMarketValue,
    discrepancies,
  });
  return { isValid: isEmpty(discrepancies), discrepancies };
}

export function validatePortfolioSummary(
  summary: ParsedStatement["portfolioSummary"],
  mutualFunds: ParsedStatement["mutualFunds"],
): SummaryValidation {
  const funds = mutualFunds.map(({ mutualFund, folios }) => ({
    mutualFund,
    cost: sum(folios.map((folio) => folio.totalCostValue.value ?? 0)),
    market: sum(folios.map((folio) => folio.totalMarketValue.value ?? 0)),
  }));
  const fundDiscrepancies = Object.fromEntries(
    funds
      .map(({ mutualFund, cost, market }): [string, FundTotals] => {
        const row = summary.rows.find((each) => each.mutualFund === mutualFund);
        return [mutualFund, row ? compare(cost, market, row.costValue, row.marketValue) : {}];
      })
      .filter(([, totals]) => !isEmpty(totals)),
  );
  const totalDiscrepancies = compare(
    sum(funds.map(({ cost }) => cost)),
    sum(funds.map(({ market }) => market)),
    summary.totalCostValue,
    summary.totalMarketValue,
  );
  logger.debug("Fund discrepancies", fundDiscrepancies);
  logger.debug("totalDiscrepancies", totalDiscrepancies);
  return {
    isValid: isEmpty(fundDiscrepancies) && isEmpty(totalDiscrepancies),
    discrepancies: { fundDiscrepancies, totalDiscrepancies },
  };
}

function compare(cost: number, market: number, reportedCost: number, reportedMarket: number) {
  return {
    ...difference("totalInvested", cost, reportedCost),
    ...difference("totalMarketValue", market, reportedMarket),
  };
}

function difference<Name extends string>(name: Name, calculated: number, reported: number) {
  const gap = calculated - reported;
  return (Math.abs(gap) > TOLERANCE ? { [name]: gap } : {}) as { [key in Name]?: number };
}

const isEmpty = (discrepancies: object) => Object.keys(discrepancies).length === 0;
const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
