/** What was realized in each financial year and each of its months. */
import {
  generateAllFinancialYears,
  generateMonthKeys,
  monthKeyOf,
  monthLabelOf,
} from "../../../common/financial-years";
import { groupBy } from "../../../common/group-by";
import { DecimalMath, percentOf } from "../../../common/money";
import type {
  FundTransaction,
  RealizedMonth,
  RealizedPAndLResult,
  RealizedTransaction,
  RealizedYear,
} from "../../../common/records/funds";
import { type FolioHistory, hasOpeningBalance, INCOMPLETE_HISTORY, matchFolio } from "./gains";
import { isPriceMissing, kindOf, withoutReversals } from "./movements";

const { add, subtract } = DecimalMath;

const INCOMPLETE_MONTHS =
  "One or more months include redemptions from folios with incomplete history.";
const INCOMPLETE_YEARS =
  "One or more financial years include redemptions from folios with incomplete history. Upload complete transaction history.";

export type ListedRow = Pick<
  FundTransaction,
  "id" | "folio_id" | "date" | "type" | "description" | "amount" | "units" | "nav" | "balance"
>;

type Totals = RealizedYear["summary"];

const NOTHING: Totals = {
  totalRedemptionGainLoss: 0,
  totalDividendReceived: 0,
  totalGainLoss: 0,
  totalRedemptionValue: 0,
  isNotApplicable: false,
};

export function realizedByYear(folios: readonly FolioHistory<ListedRow>[]): RealizedPAndLResult {
  const foliosWithOpeningBalances = folios.map(({ details }) => details).filter(hasOpeningBalance);
  if (folios.length === 0)
    return {
      summary: { ...NOTHING, totalInvestedValue: 0, totalGainLossPercentage: 0 },
      financialYearBreakdown: [],
      foliosWithOpeningBalances,
    };

  const dates = folios.flatMap(({ rows }) =>
    rows.length ? [rows[0]!.date, rows.at(-1)!.date] : [],
  );
  dates.sort();
  if (dates.length === 0) {
    const isNotApplicable = foliosWithOpeningBalances.length > 0;
    return {
      summary: {
        ...NOTHING,
        totalRedemptionGainLoss: null,
        totalGainLoss: null,
        totalInvestedValue: null,
        totalGainLossPercentage: null,
        isNotApplicable,
        ...(isNotApplicable && { notApplicableReason: INCOMPLETE_HISTORY }),
      },
      financialYearBreakdown: [],
      foliosWithOpeningBalances,
    };
  }

  const byMonth = groupBy(folios.flatMap(realizedIn), ({ date }) => monthKeyOf(date));
  const financialYearBreakdown = generateAllFinancialYears(dates[0]!, dates.at(-1)!)
    .reverse()
    .map((financialYear) => {
      const monthlyBreakdown = generateMonthKeys(financialYear).map((month) =>
        monthOf(month, byMonth.get(month) ?? []),
      );
      const summary = sumOf(monthlyBreakdown, INCOMPLETE_MONTHS);
      return { financialYear, summary, monthlyBreakdown };
    });
  const total = sumOf(
    financialYearBreakdown.map(({ summary }) => summary),
    INCOMPLETE_YEARS,
  );
  return {
    summary: { ...total, ...costAndReturnOf(total) },
    financialYearBreakdown,
    foliosWithOpeningBalances,
  };
}

/** Redemptions and dividends. What the units of an incomplete history had cost isn't known. */
function realizedIn({ details, rows }: FolioHistory<ListedRow>): RealizedTransaction[] {
  const fromFolioWithOpeningBalance = hasOpeningBalance(details) || rows.some(isPriceMissing);
  const events = fromFolioWithOpeningBalance
    ? withoutReversals(rows).map((row) => ({ row, kind: kindOf(row), gain: null, cost: 0 }))
    : matchFolio({ details, rows }).map((one) => ({ ...one, gain: subtract(one.value, one.cost) }));
  return events
    .filter(({ kind }) => kind === "redemption" || kind === "payout")
    .map(({ row, kind, gain, cost }) => ({
      id: row.id,
      folio_id: row.folio_id,
      date: row.date,
      type: row.type,
      description: row.description,
      amount: row.amount,
      units: row.units,
      nav: row.nav,
      balance: row.balance,
      isInvestment: false,
      isRedemption: kind === "redemption",
      isCashPayout: kind === "payout",
      ...((kind === "redemption" || gain === null) && {
        realizedPAndL: gain,
        realizedPAndLPercentage: gain && percentOf(gain, cost),
      }),
      fromFolioWithOpeningBalance,
      folioNumber: details.folioNumber,
      schemeName: details.schemeName,
      amcName: details.amcName,
    }));
}

function monthOf(month: string, events: RealizedTransaction[]): RealizedMonth {
  const redemptions = events.filter(({ isRedemption }) => isRedemption);
  const payouts = events.filter(({ isCashPayout }) => isCashPayout);
  const amounts = (list: RealizedTransaction[]) =>
    list.reduce((sum, { amount }) => add(sum, Math.abs(amount ?? 0)), 0);
  const isNotApplicable = redemptions.some((each) => each.fromFolioWithOpeningBalance);
  const gain = redemptions.reduce((sum, { realizedPAndL }) => add(sum, realizedPAndL ?? 0), 0);
  const totalDividendReceived = amounts(payouts);
  return {
    month,
    monthName: monthLabelOf(month),
    totalRedemptionGainLoss: isNotApplicable ? null : gain,
    totalDividendReceived,
    totalGainLoss: isNotApplicable ? null : add(gain, totalDividendReceived),
    totalRedemptionValue: amounts(redemptions),
    isNotApplicable,
    ...(isNotApplicable && { notApplicableReason: INCOMPLETE_HISTORY }),
    transactions: [...redemptions, ...payouts].sort((a, b) => b.date.localeCompare(a.date)),
  };
}

function sumOf(parts: readonly Totals[], reason: string): Totals {
  const isNotApplicable = parts.some((part) => part.isNotApplicable);
  const sum = (
    name:
      | "totalRedemptionGainLoss"
      | "totalDividendReceived"
      | "totalGainLoss"
      | "totalRedemptionValue",
  ) => parts.reduce((total, part) => add(total, part[name] ?? 0), 0);
  return {
    totalRedemptionGainLoss: isNotApplicable ? null : sum("totalRedemptionGainLoss"),
    totalDividendReceived: sum("totalDividendReceived"),
    totalGainLoss: isNotApplicable ? null : sum("totalGainLoss"),
    totalRedemptionValue: sum("totalRedemptionValue"),
    isNotApplicable,
    ...(isNotApplicable && { notApplicableReason: reason }),
  };
}

function costAndReturnOf({ totalRedemptionValue, totalRedemptionGainLoss, totalGainLoss }: Totals) {
  if (totalRedemptionGainLoss === null || totalGainLoss === null)
    return { totalInvestedValue: null, totalGainLossPercentage: null };
  const cost = subtract(totalRedemptionValue, totalRedemptionGainLoss);
  const isFree = cost === 0 && totalRedemptionValue !== 0;
  return {
    totalInvestedValue: cost,
    totalGainLossPercentage: isFree ? null : percentOf(totalGainLoss, cost),
  };
}
