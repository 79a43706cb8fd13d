/**
 * A sample statement as data: folios with their transactions go in, and every balance, value and
 * total that a real statement prints comes out.
 */

import { Decimal } from "../../common/money";

export interface SampleStatement {
  /** Dates are "yyyy-MM-dd" throughout. */
  period: { from: string; to: string };
  investor: { name: string; email: string; mobile: string };
  folios: SampleFolio[];
}

export interface SampleFolio {
  fundHouse: string;
  folioNumber: string;
  investorName: string;
  /** Whoever holds the folio together with the investor, each on a line below. */
  jointHolders?: string[];
  pan: string;
  schemeCode: string;
  schemeName: string;
  /** Empty when the scheme has none. */
  isin: string;
  advisor: string;
  registrar: string;
  /** Null leaves the whole line out. */
  nominees: string[] | null;
  /** Where the scheme's line breaks, in characters; by itself it does so only when it is too long. */
  schemeBreaksAt?: number;
  /** Units from before the statement, and what they cost. */
  opening: { units: number; cost: number };
  nav: { date: string; value: number };
  transactions: SampleTransaction[];
}

export type SampleTransaction = { date: string; description: string } & (
  | {
      kind: "trade";
      amount: number;
      units: number;
      nav: number;
      /** Digits of the description that stand so close to the amount that they seem part of it. */
      gluedDigits?: string;
    }
  | { kind: "tax"; amount: number }
  /** The line says no price; what inherited units had cost is part of the folio's cost only. */
  | { kind: "allotment"; units: number; cost?: number }
  /** Words that move nothing, sometimes with the units that are there. */
  | { kind: "note"; showsBalance?: boolean }
);

export interface FolioFigures {
  /** The units after each transaction; taxes have none. */
  balances: (number | null)[];
  closingUnits: number;
  costValue: number;
  marketValue: number;
}

export function computeFolio(folio: SampleFolio): FolioFigures {
  let units = folio.opening.units;
  const lots = [{ units, cost: folio.opening.cost }];
  const balances = folio.transactions.map((transaction) => {
    if (transaction.kind === "note") return transaction.showsBalance ? units : null;
    if (transaction.kind === "tax") return null;
    units = round(units + transaction.units, 3);
    if (transaction.units < 0) takeOldest(lots, -transaction.units);
    else lots.push({ units: transaction.units, cost: costOf(transaction) });
    return units;
  });
  const cost = units === 0 ? 0 : lots.reduce((sum, lot) => sum + lot.cost, 0);
  return {
    balances,
    closingUnits: units,
    costValue: round(cost, 2),
    marketValue: round(units * folio.nav.value, 2),
  };
}

function costOf(transaction: SampleTransaction): number {
  if (transaction.kind === "allotment") return transaction.cost ?? 0;
  return transaction.kind === "trade" ? transaction.amount : 0;
}

/** What was bought first is sold first, and takes its share of the cost along. */
function takeOldest(lots: { units: number; cost: number }[], units: number): void {
  let left = units;
  for (const lot of lots) {
    const taken = Math.min(lot.units, left);
    if (taken <= 0) continue;
    lot.cost -= (lot.cost * taken) / lot.units;
    lot.units -= taken;
    left -= taken;
  }
}

export interface FundHouseSummary {
  fundHouse: string;
  folios: SampleFolio[];
  costValue: number;
  marketValue: number;
}

/** Fund houses in the order in which the folios name them first. */
export function summarize(statement: SampleStatement): FundHouseSummary[] {
  const names = [...new Set(statement.folios.map((folio) => folio.fundHouse))];
  return names.map((fundHouse) => {
    const folios = statement.folios.filter((folio) => folio.fundHouse === fundHouse);
    return { fundHouse, folios, ...totalsOf(folios.map(computeFolio)) };
  });
}

export function totalsOf(parts: { costValue: number; marketValue: number }[]) {
  const add = (values: number[]) =>
    round(
      values.reduce((sum, value) => sum + value, 0),
      2,
    );
  return {
    costValue: add(parts.map((part) => part.costValue)),
    marketValue: add(parts.map((part) => part.marketValue)),
  };
}

export function round(value: number, places: number): number {
  return new Decimal(value).round(places).toNumber() + 0;
}
