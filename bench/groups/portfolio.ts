/** The portfolio's figures against one bare read of the transactions that they are made from. */
import { getInvestmentHistory, getPortfolioSummary } from "../../core/funds/portfolio/portfolio";
import type { Connection } from "../../core/store/connection";
import { openTestVault } from "../../core/store/test-vault";
import { type Measurement, median } from "../measurement";

/**
 * The folios' ids run from 1 up to this number; the net worth benchmark counts on that when it
 * links them.
 */
export const FOLIOS = 300;
const TRANSACTIONS = 100_000;
const YEARS = 20;
const ROUNDS = 15;

/**
 * Fills one vault and times three ways of using the same transactions. Both figures are then held
 * against the same bare reads.
 */
export async function measure(): Promise<Measurement[]> {
  const { database } = await openTestVault();
  const db = database.getDatabase();
  fillWithFunds(db);
  // The same ids that fillWithFunds() gives out.
  const folioIds = Array.from({ length: FOLIOS }, (_, index) => index + 1);
  const floor = db.prepare(
    "SELECT folio_id, date, type, amount, units, nav FROM mutual_fund_transactions",
  );
  // All three are synchronous, so the loop can time them without waiting. The summary asks for
  // NON_LINKED because the filling ties no folio to a profile.
  const sides = {
    read: () => floor.all(),
    summary: () => getPortfolioSummary(["NON_LINKED"]),
    history: () => getInvestmentHistory(folioIds),
  };
  const times = { read: [] as number[], summary: [] as number[], history: [] as number[] };
  // Taken in turns, so that a busy machine slows all alike.
  for (let round = 0; round < ROUNDS; round++)
    for (const side of ["read", "summary", "history"] as const) {
      const begun = performance.now();
      sides[side]();
      times[side].push(performance.now() - begun);
    }
  database.deleteDatabase();
  // Divides medians, so a single slow round on either side hardly counts.
  const against = (side: "summary" | "history") => median(times[side]) / median(times.read);
  return [
    {
      name: "portfolio summary / bare read of its transactions",
      ratio: against("summary"),
      aim: 2,
    },
    {
      name: "investment history / bare read of its transactions",
      ratio: against("history"),
      aim: 2,
    },
  ];
}

/** Savings at even intervals, with a redemption of some of it now and then. */
export function fillWithFunds(db: Connection): void {
  // A fixed moment, the start of 1970, so the rows are the same in every run.
  const now = new Date(0).toISOString();
  // Rounded up to 334. The first 299 folios take 99,866 transactions, and the last gets the 134
  // that are left.
  const perFolio = Math.ceil(TRANSACTIONS / FOLIOS);
  db.transaction(() => {
    db.prepare("INSERT INTO mutual_fund_amcs (id, name) VALUES (1, 'Alpha Mutual Fund')").run();
    const addScheme = db.prepare(
      `INSERT INTO mutual_fund_schemes (amc_id, name, isin, nav, nav_date, prev_nav, created_at, updated_at)
       VALUES (1, ?, ?, 61.2345, '2024-12-31', 61.1, ?, ?)`,
    );
    const addFolio = db.prepare(
      `INSERT INTO mutual_fund_folios (id, folio_number, isin, closing_units, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    );
    const add = db.prepare(
      `INSERT INTO mutual_fund_transactions
       (folio_id, isin, date, type, amount, units, nav, description, balance, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, 'Systematic investment', ?, ?, ?)`,
    );
    // Counts down over all folios and ends the inner loop at 0, so the total is exact in spite of
    // the rounding up.
    let left = TRANSACTIONS;
    for (let id = 1; id <= FOLIOS; id++) {
      const isin = `INF${String(id).padStart(9, "0")}`;
      addScheme.run(`Scheme ${id}`, isin, now, now);
      // Closing units begin at 0 and are set after the folio's transactions, when the balance is
      // known.
      addFolio.run(id, `${id}/01`, isin, 0, now, now);
      let balance = 0;
      for (let index = 0; index < perFolio && left > 0; index++, left--) {
        // Folios begin between 3 and 30 January 2005. The share of 20 years, in milliseconds, puts
        // about 22 days between two transactions of a full folio; the last folio stops early.
        const day = Date.UTC(2005, 0, 3 + (id % 28)) + (index / perFolio) * YEARS * 365.25 * 864e5;
        const date = new Date(day).toISOString().slice(0, 10);
        // The price climbs by 1 every seven transactions, from a start between 10 and 22 that
        // depends on the folio, and is kept to four decimals.
        const nav = Math.round(1e4 * (10 + index / 7 + (id % 13))) / 1e4;
        // Every twelfth transaction, the first at index 11, so there is always a balance to sell
        // from.
        const isSale = index % 12 === 11;
        // In thousandths, then divided: a sale takes a fifth of the balance as negative units, a
        // purchase buys for about 5,000. At a price of 20 that is 250 units; with a balance of
        // 1,000 a sale is -200, and its amount is negative too.
        const units = Math.round(isSale ? -balance * 200 : 5e6 / nav) / 1000;
        // Rounded again after each sum, so floating-point errors don't pile up over hundreds of
        // steps.
        balance = Math.round((balance + units) * 1000) / 1000;
        const amount = Math.round(units * nav * 100) / 100;
        const type = isSale ? "REDEMPTION" : "PURCHASE";
        add.run(id, isin, date, type, amount, units, nav, balance, now, now);
      }
      // The folio's closing units thus agree with the balance in its last transaction.
      db.prepare("UPDATE mutual_fund_folios SET closing_units = ? WHERE id = ?").run(balance, id);
    }
  })();
}
