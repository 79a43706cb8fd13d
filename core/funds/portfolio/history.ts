/** What was put in and taken out: in the last twelve months, and in every financial year. */
import { formatIsoDate, todayIso } from "../../../common/dates";
import {
  financialYearEndDate,
  financialYearStartDate,
  formatFinancialYearLabel,
  formatMonthLabel,
  generateAllFinancialYears,
  generateMonthKeys,
  monthKeyOf,
} from "../../../common/financial-years";
import { DecimalMath, percentOf } from "../../../common/money";
import type { InvestmentHistory } from "../../../common/records/funds";
import { withOpeningPurchase } from "./cash-flows";
import { eachFolio } from "./each-folio";
import { type FolioHistory, hasOpeningBalance } from "./gains";
import { costHeldOn, withPricesFound } from "./lots";
import { directionOf, withoutReversals } from "./movements";
import { latestNavDate } from "./performance";
import { combineWorth, folioWorth } from "./worth";

const { add, divide, subtract } = DecimalMath;

interface Flow {
  invested: number;
  redeemed: number;
}

export function investmentHistory(folios: readonly FolioHistory[], now: Date): InvestmentHistory {
  const flows = flowsByMonth(folios, todayIso(now));
  const opened = folios.filter(({ details }) => hasOpeningBalance(details));
  const hasData = opened.length > 0 || folios.some(({ rows }) => rows.length > 0);
  return {
    hasData,
    foliosWithOpeningBalances: opened.map(({ details }) => ({
      folioId: details.folioId,
      folioNumber: details.folioNumber,
      openingUnits: details.openingUnits,
      openingUnitsDate: details.openingUnitsDate,
      isin: details.isin,
      schemeName: details.schemeName,
      amcName: details.amcName,
    })),
    lastTwelveMonths: lastTwelveMonths(flows, now),
    netInvestmentTimeline: hasData ? netInvestmentTimeline(folios, flows, todayIso(now)) : null,
  };
}

type Flows = ReadonlyMap<string, Flow>;

/** By month, up to and including today. */
function flowsByMonth(folios: readonly FolioHistory[], today: string): Flows {
  const flows = new Map<string, Flow>();
  for (const { rows } of folios)
    for (const row of withoutReversals(rows)) {
      const { date, amount } = row;
      const direction = directionOf(row);
      if (!direction || date > today) continue;
      const month = monthKeyOf(date);
      const flow = flows.get(month) ?? { invested: 0, redeemed: 0 };
      flows.set(month, flow);
      flow[direction] = add(flow[direction], Math.abs(amount ?? 0));
    }
  return flows;
}

function totalOf(flows: Flows, months: readonly string[]): Flow {
  const sum = (direction: keyof Flow) =>
    months.reduce((total, month) => add(total, flows.get(month)?.[direction] ?? 0), 0);
  return { invested: sum("invested"), redeemed: sum("redeemed") };
}

function lastTwelveMonths(flows: Flows, now: Date): InvestmentHistory["lastTwelveMonths"] {
  const [year, month] = [now.getFullYear(), now.getMonth()];
  const monthlyBreakdown = Array.from({ length: 12 }, (_, index) => {
    const first = new Date(year, month - 11 + index, 1);
    const monthStart = formatIsoDate(first);
    const monthKey = monthKeyOf(monthStart);
    const last = index === 11 ? now : new Date(year, month - 10 + index, 0);
    return {
      monthKey,
      monthLabel: formatMonthLabel(first, index === 0 || first.getMonth() === 0),
      monthStart,
      monthEnd: formatIsoDate(last),
      ...totalOf(flows, [monthKey]),
    };
  });
  const total = totalOf(
    flows,
    monthlyBreakdown.map(({ monthKey }) => monthKey),
  );
  return {
    totalInvested: total.invested,
    totalRedeemed: total.redeemed,
    avgMonthlyInvestment: divide(total.invested, 12),
    monthsWithInvestment: monthlyBreakdown.filter(({ invested }) => invested > 0).length,
    monthsInWindow: 12,
    periodStart: monthlyBreakdown[0]!.monthStart,
    periodEnd: formatIsoDate(now),
    monthlyBreakdown,
  };
}

const END_OF_TIME = "9999-12-31";

/** The net investment is what the units of that day had cost. A year has a point once it is over. */
function netInvestmentTimeline(
  folios: readonly FolioHistory[],
  flows: Flows,
  today: string,
): InvestmentHistory["netInvestmentTimeline"] {
  const histories = folios.map((folio) => ({ ...folio, rows: withOpeningPurchase(folio) }));
  const [earliest = today] = histories.flatMap(({ rows }) => rows[0]?.date ?? []).sort();
  const years = generateAllFinancialYears(earliest, today).filter(
    (year) => financialYearEndDate(year) <= today,
  );
  const days = [...years.map(financialYearEndDate), END_OF_TIME];
  const { results, failedFolios } = eachFolio(histories, ({ details, rows }) => ({
    ...folioWorth(details),
    costs: costHeldOn(withPricesFound(rows, details.totalCostValue), days),
  }));
  // Whoever is missing in what is held is missing in what went in and out.
  const failed = new Set(failedFolios.map(({ folioId }) => folioId));
  const others = folios.filter(({ details }) => !failed.has(details.folioId));
  const flowsOfOthers = failed.size === 0 ? flows : flowsByMonth(others, today);
  const held = days.map((_, day) => results.reduce((sum, { costs }) => add(sum, costs[day]!), 0));

  const netInvestment = held.at(-1)!;
  const { currentMarketValue } = combineWorth(results);
  const unrealizedGain = subtract(currentMarketValue, netInvestment);
  return {
    navAsOf: latestNavDate(folios),
    fyPoints: years.map((year, index) => ({
      fyLabel: formatFinancialYearLabel(year),
      fyStartDate: financialYearStartDate(year),
      fyEndDate: financialYearEndDate(year),
      netInvestment: held[index]!,
      ...totalOf(flowsOfOthers, generateMonthKeys(year)),
    })),
    today: {
      netInvestment,
      currentMarketValue,
      unrealizedGain,
      unrealizedGainPercent: netInvestment > 0 ? percentOf(unrealizedGain, netInvestment) : 0,
      isGain: unrealizedGain >= 0,
    },
    failedFolios,
  };
}
