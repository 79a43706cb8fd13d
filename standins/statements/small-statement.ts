/** The smallest statements that say something: one folio, with as many transactions as needed. */
import { round, type SampleStatement, type SampleTransaction } from "./statement";

/** Two purchases, the duty on one of them, and a redemption that leaves 50 units. */
export function smallStatement(): SampleStatement {
  return {
    period: { from: "2023-04-01", to: "2024-03-31" },
    investor: { name: "ASHA RAO", email: "asha.rao@example.in", mobile: "9800000000" },
    folios: [
      {
        fundHouse: "Alpha Mutual Fund",
        folioNumber: "1234567/89",
        investorName: "ASHA RAO",
        pan: "ABCDE1234F",
        schemeCode: "A1",
        schemeName: "Alpha Flexi Cap Fund - Direct Plan",
        isin: "INF000A01AA1",
        advisor: "DIRECT",
        registrar: "CAMS",
        nominees: ["", "", ""],
        opening: { units: 0, cost: 0 },
        nav: { date: "2024-03-28", value: 20 },
        transactions: [
          trade("2023-04-10", "Purchase - SIP", 1000, 100, 10),
          { kind: "tax", date: "2023-04-10", description: "*** Stamp Duty ***", amount: 0.05 },
          trade("2023-06-10", "Purchase - SIP", 1200, 100, 12),
          trade("2023-12-10", "Redemption", -2250, -150, 15),
        ],
      },
    ],
  };
}

/** The same folio with a day's purchase each, from the start of the period over and over. */
export function longStatement(transactionCount: number): SampleStatement {
  const statement = smallStatement();
  const transactions = Array.from({ length: transactionCount }, (_, index) => {
    const date = new Date(Date.UTC(2023, 3, 1 + (index % 365))).toISOString().slice(0, 10);
    const nav = round(10 + (index % 97) / 7, 4);
    return trade(date, "Purchase - Systematic Investment", round(nav * 12.5, 2), 12.5, nav);
  });
  return { ...statement, folios: [{ ...statement.folios[0]!, transactions }] };
}

/** As many folios, each of a scheme of its own, which share the transactions. */
export function wideStatement(schemeCount: number, transactionCount: number): SampleStatement {
  const statement = longStatement(Math.ceil(transactionCount / schemeCount));
  const folio = statement.folios[0]!;
  const folios = Array.from({ length: schemeCount }, (_, index) => {
    const number = String(index + 1).padStart(3, "0");
    return {
      ...folio,
      folioNumber: `1234${number}/89`,
      schemeCode: `A${number}`,
      schemeName: `Alpha ${number} Cap Fund - Direct Plan`,
      isin: `INF000A0${number}1`,
      nav: { ...folio.nav, value: 10 + (index % 40) },
    };
  });
  return { ...statement, folios };
}

export function trade(
  date: string,
  description: string,
  amount: number,
  units: number,
  nav: number,
): SampleTransaction {
  return { kind: "trade", date, description, amount, units, nav };
}
