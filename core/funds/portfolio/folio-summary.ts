/** One folio with its figures and all its transactions. */
import { DecimalMath, percentOf } from "../../../common/money";
import type {
  FifoTransactionRow,
  FolioDetails,
  FolioTransactionsSummary,
  FundTransaction,
} from "../../../common/records/funds";
import { type FolioHistory, gainOfHeld, hasOpeningBalance, matchFolio } from "./gains";
import { LEAST_HELD, type Matched } from "./lots";
import { priceOf } from "./movements";
import { evaluate, withAverageNavs } from "./performance";
import { calculateXirr } from "./yearly-return";

const { multiply, subtract } = DecimalMath;

export function summarizeFolio(
  folio: FolioDetails,
  history: FolioHistory<FundTransaction>,
): FolioTransactionsSummary {
  const { details, rows } = history;
  const evaluated = evaluate(history);
  const { gains } = evaluated;
  return {
    folio,
    schemeInfo: {
      isin: folio.isin,
      amcName: folio.amc_name,
      schemeCode: folio.scheme_code,
      schemeCategory: folio.scheme_category,
      schemeType: folio.scheme_type,
      planType: folio.plan_type,
      planOption: folio.plan_option,
      planSubOption: folio.plan_sub_option,
      assetClass: folio.asset_class,
      fundCategory: folio.fund_category,
      nav: folio.nav,
      navDate: folio.nav_date,
    },
    performance: {
      ...gains,
      ...withAverageNavs(gains, gains.units, folio.nav),
      ...calculateXirr([evaluated], gains.unrealized.currentMarketValue, folio.nav_date),
    },
    transactions: hasOpeningBalance(details)
      ? []
      : matchFolio(history).map((matched) => fifoRowOf(matched, details.currentNav)),
    actualTransactions: [...rows],
    profile: { profileId: folio.profile_id, profileName: folio.profile_name },
  };
}

function fifoRowOf(matched: Matched<FundTransaction>, currentNav: number): FifoTransactionRow {
  const { row, kind, left, sold, cost, value } = matched;
  const common = {
    ...row,
    transactionValue: kind === "moved" ? 0 : Math.abs(row.amount ?? 0),
    isInvestment: kind === "purchase",
    isUnitRedemption: kind === "redemption",
    isCashPayout: kind === "payout",
    shouldProcess: true,
  };
  const gain = subtract(value, cost);
  if (kind !== "purchase")
    return {
      ...common,
      redeemedUnits: 0,
      redeemedCostBasis: 0,
      redeemedValue: 0,
      remainingUnits: -1,
      remainingCostBasis: -1,
      remainingCurrentValue: -1,
      realizedGainLoss: 0,
      realizedGainLossPercentage: 0,
      unrealizedGainLoss: 0,
      unrealizedGainLossPercentage: 0,
      ...(kind === "redemption" && {
        realizedPAndL: gain,
        realizedPAndLPercentage: percentOf(gain, cost),
      }),
    };
  const heldGain = gainOfHeld(left, row, currentNav);
  const heldCost = multiply(left, priceOf(row));
  return {
    ...common,
    redeemedUnits: sold,
    redeemedCostBasis: cost,
    redeemedValue: value,
    remainingUnits: left,
    remainingCostBasis: heldCost,
    remainingCurrentValue: left > LEAST_HELD ? multiply(left, currentNav) : 0,
    realizedGainLoss: gain,
    realizedGainLossPercentage: percentOf(gain, cost),
    unrealizedGainLoss: heldGain,
    unrealizedGainLossPercentage: percentOf(heldGain, heldCost),
  };
}
