/** The figures of many demat accounts against the bare statements behind them. */
import {
  getDpAccountView,
  getPortfolioSummary,
  getStockView,
} from "../../core/portals/demat/portfolio";
import { DematPortfolioRepository } from "../../core/portals/demat/portfolio-repository";
import type { Connection } from "../../core/store/connection";
import { openTestVault } from "../../core/store/test-vault";
import { compare, type Measurement } from "../measurement";

/**
 * Times three portfolio figures, each against a plain database read, on a test vault of 20
 * accounts with 500 holdings, so 10,000 holding rows. The summary is set against the repository's
 * own statement, the two views against one joined read of holdings and prices. The vault is filled
 * once, and every comparison reads the same rows.
 */
const ACCOUNTS = 20;
const HOLDINGS = 500;

export async function measure(): Promise<Measurement[]> {
  const { database } = await openTestVault();
  const db = database.getDatabase();
  fill(db);
  // The ids 1 to 20, which are the ones `fill` gives to the accounts.
  const dpIds = Array.from({ length: ACCOUNTS }, (_, index) => index + 1);
  const repository = new DematPortfolioRepository();
  // The LEFT JOIN keeps holdings whose security has no price, so the floor reads all 10,000 rows.
  const rows = db.prepare(
    `SELECT h.*, p.close_price, p.prev_close_price
     FROM demat_stock_holdings h LEFT JOIN equity_prices p ON p.isin = h.isin`,
  );
  // Wraps the synchronous calls in async functions and drops their results.
  const against = (ours: () => unknown, floor: () => unknown) =>
    compare(
      async () => void ours(),
      async () => void floor(),
    );
  try {
    return [
      {
        name: "summary of 20 demat accounts of 500 holdings / its bare statement",
        ratio: await against(
          () => getPortfolioSummary(dpIds),
          () => repository.summarize(dpIds),
        ),
        aim: 1.3,
      },
      {
        name: "their holdings by security / a bare read of the rows",
        ratio: await against(
          () => getStockView(dpIds),
          () => rows.all(),
        ),
        aim: 3,
      },
      {
        name: "their holdings by account / a bare read of the rows",
        ratio: await against(
          () => getDpAccountView(dpIds),
          () => rows.all(),
        ),
        aim: 3,
      },
    ];
  } finally {
    database.deleteDatabase();
  }
}

/** Each account holds half of a thousand securities, most of which have a price. */
function fill(db: Connection): void {
  // One transaction for everything spares a commit per row and leaves nothing behind if an insert
  // fails.
  db.transaction(() => {
    const price = db.prepare(
      `INSERT INTO equity_prices (isin, ticker_symbol, instrument_name, close_price, prev_close_price,
         price_date, created_at, updated_at) VALUES (?, ?, ?, ?, ?, '2025-03-05', '', '2025-03-06')`,
    );
    const account = db.prepare("INSERT INTO demat_dp_details (id, boid, dp_name) VALUES (?, ?, ?)");
    const holding = db.prepare(
      `INSERT INTO demat_stock_holdings (demat_dp_detail_id, isin, isin_description, current_balance,
         isin_close_price, isin_close_date) VALUES (?, ?, ?, ?, 100, '2025-03-04')`,
    );
    const isinOf = (number: number) => `INE${String(number).padStart(9, "0")}`;
    // Numbers that end in 0 get no price, which leaves 900 of the 1,000 securities with one.
    for (let number = 0; number < 2 * HOLDINGS; number++)
      if (number % 10)
        price.run(
          isinOf(number),
          `T${number}`,
          `Company ${number}`,
          100.05 + number,
          99.9 + number,
        );
    for (let id = 1; id <= ACCOUNTS; id++) {
      account.run(id, String(id), `Participant ${id}`);
      for (let index = 0; index < HOLDINGS; index++) {
        // Steps of 2 modulo 1,000 give 500 different securities, so no account holds one twice.
        // Account 1 takes 7, 9 and so on up to 999, then 1, 3 and 5. Odd ids hold the odd numbers
        // and even ids the even ones, so the 100 securities without a price lie only in even
        // accounts.
        const number = (index * 2 + id * 7) % (2 * HOLDINGS);
        // Balances run from 1 to 90: index 7 gives 1 + 91 % 90 = 2.
        holding.run(id, isinOf(number), `COMPANY ${number}`, 1 + ((index * 13) % 90));
      }
    }
  })();
}
