/** Joins what several demat accounts hold of one security. */
import { buildDayChange } from "../../../common/day-change";
import { DecimalMath } from "../../../common/money";
import type { StockHoldingView } from "../../../common/records/stocks";
import type { HoldingRow } from "./portfolio-repository";

const { add, multiply, subtract } = DecimalMath;

interface Group {
  stock: StockHoldingView;
  changed: number;
  previous: number;
  isPartial: boolean;
}

/** The rows of a security have to stand together. The most valuable one comes first. */
export function groupByStock(rows: readonly HoldingRow[]): StockHoldingView[] {
  const stocks: StockHoldingView[] = [];
  let group: Group | undefined;
  for (const row of rows) {
    if (group?.stock.isin !== row.isin) {
      if (group) stocks.push(finish(group));
      group = begin(row);
    }
    addRow(group as Group, row);
  }
  if (group) stocks.push(finish(group));
  return stocks.sort(byWorth);
}

function begin({ isin, ticker, instrumentName, ...row }: HoldingRow): Group {
  const { isinDescription, securityClassification, assetClass } = row;
  const stock: StockHoldingView = {
    isin,
    identifier: isin,
    ticker,
    instrumentName,
    isinDescription,
    totalBalance: 0,
    totalPledged: 0,
    totalFree: 0,
    closePrice: null,
    closeDate: null,
    totalValue: null,
    dayChange: null,
    securityClassification,
    assetClass,
    dpBreakdown: [],
  };
  return { stock, changed: 0, previous: 0, isPartial: false };
}

function addRow(group: Group, row: HoldingRow): void {
  const { stock } = group;
  const { closePrice, previousClose, dpDetailId, dpName, boid, holderDisplayName } = row;
  const balance = row.balance ?? 0;
  stock.totalBalance = add(stock.totalBalance, balance);
  stock.totalPledged = add(stock.totalPledged, row.pledged ?? 0);
  stock.totalFree = add(stock.totalFree, row.free ?? 0);
  stock.dpBreakdown.push({ dpDetailId, dpName, boid, holderDisplayName, balance });
  if (closePrice === null) return;
  if (stock.closePrice === null) {
    stock.closePrice = closePrice;
    stock.closeDate = row.closeDate;
  }
  // Accounts that were read on different days can show different prices.
  stock.totalValue = add(stock.totalValue ?? 0, multiply(balance, closePrice));
  if (previousClose !== null) {
    group.changed = add(group.changed, multiply(balance, subtract(closePrice, previousClose)));
    group.previous = add(group.previous, multiply(balance, previousClose));
  } else if (balance > 0) group.isPartial = true;
}

function finish({ stock, changed, previous, isPartial }: Group): StockHoldingView {
  stock.dayChange = buildDayChange(changed, previous, isPartial);
  return stock;
}

/** By value, and without one by the number of shares. */
function byWorth(one: StockHoldingView, other: StockHoldingView): number {
  if (one.totalValue === null || other.totalValue === null)
    return (
      Number(one.totalValue === null) - Number(other.totalValue === null) ||
      other.totalBalance - one.totalBalance
    );
  return other.totalValue - one.totalValue;
}
