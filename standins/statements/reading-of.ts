/** What the application should read in a sample statement. */
import type {
  ParsedFolio,
  ParsedStatement,
  ParsedTransaction,
} from "../../common/records/statements";
import { DESCRIPTIONS } from "./random-statement";
import {
  computeFolio,
  type SampleFolio,
  type SampleStatement,
  summarize,
  totalsOf,
} from "./statement";

const TYPES = new Map(Object.values(DESCRIPTIONS).flat());

export function readingOf(sample: SampleStatement): ParsedStatement {
  const fundHouses = summarize(sample);
  const { costValue, marketValue } = totalsOf(fundHouses);
  return {
    statementMeta: {
      type: "CAMSKFINTECH",
      type_display_name: "CAMS + KFintech",
      category: "CONSOLIDATED",
      category_display_name: "Consolidated Account Statement",
      period: sample.period,
      contact: sample.investor,
    },
    portfolioSummary: {
      rows: fundHouses.map((each) => ({
        mutualFund: each.fundHouse,
        costValue: each.costValue,
        marketValue: each.marketValue,
      })),
      totalCostValue: costValue,
      totalMarketValue: marketValue,
    },
    mutualFunds: fundHouses.map(({ fundHouse, folios }) => ({
      mutualFund: fundHouse,
      folios: folios.map((folio) => readingOfFolio(folio, sample.period)),
    })),
  };
}

function readingOfFolio(folio: SampleFolio, { from, to }: SampleStatement["period"]): ParsedFolio {
  const { balances, closingUnits, costValue, marketValue } = computeFolio(folio);
  const { folioNumber, investorName, pan, schemeName, advisor, registrar } = folio;
  const isin = folio.isin || folio.schemeCode;
  return {
    ...{ folioNumber, investorName, pan, schemeName, isin, advisor, registrar },
    panStatus: pan ? "OK" : "",
    kycStatus: "OK",
    nominees: folio.nominees ?? [],
    openingUnitBalance: { date: from, value: folio.opening.units },
    closingUnitBalance: { date: to, value: closingUnits },
    nav: folio.nav,
    totalCostValue: { date: to, value: costValue },
    totalMarketValue: { date: folio.nav.date, value: marketValue },
    transactions: folio.transactions.flatMap((transaction, index): ParsedTransaction[] => {
      const { kind, date, description } = transaction;
      if (kind === "note") return [];
      const read = {
        ...{ date, description },
        type: TYPES.get(description) ?? "PURCHASE",
        amount: "amount" in transaction ? transaction.amount : 0,
        units: "units" in transaction ? transaction.units : 0,
        nav: "nav" in transaction ? transaction.nav : 0,
        balance: balances[index] ?? 0,
      };
      return [read];
    }),
  };
}
