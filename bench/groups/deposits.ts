/** Household records against the bare statements, and a deposit's interest against a shorter one's. */
import { calculateFdInterest } from "../../common/deposit-interest/fixed-deposit";
import { fixedDepositStore } from "../../core/records/deposits/deposit-kinds";
import type { Connection } from "../../core/store/connection";
import { openTestVault } from "../../core/store/test-vault";
import { compare, type Measurement } from "../measurement";

const DEPOSITS = 5000;

/**
 * Both measurements are taken one after the other, and the vault is deleted even if one of them
 * fails.
 */
export async function measure(): Promise<Measurement[]> {
  const { database } = await openTestVault();
  const db = database.getDatabase();
  fill(db);
  try {
    return [await measureList(db), await measureLongTerm()];
  } finally {
    database.deleteDatabase();
  }
}

async function measureList(db: Connection): Promise<Measurement> {
  // The two statements are prepared outside the timed functions, so the bare side pays only for
  // running them.
  const deposits = db.prepare(
    "SELECT * FROM fixed_deposits ORDER BY display_name COLLATE NOCASE, id",
  );
  const links = db.prepare(
    "SELECT * FROM fixed_deposit_profiles ORDER BY fixed_deposit_id, role, display_order, id",
  );
  // The bare side reads both tables whole but doesn't bring links and deposits together; that work
  // is what the ratio shows.
  const ratio = await compare(
    async () => void fixedDepositStore.list(),
    async () => void [deposits.all(), links.all()],
  );
  return { name: "5,000 deposits with their links, against the bare statements", ratio, aim: 1.5 };
}

async function measureLongTerm(): Promise<Measurement> {
  // Both sides differ in years alone. The date passed is 1 January of the last year, for nine
  // years 2033, which is 30 days before a deposit of 31 January 2024 has run its term.
  const estimate = (years: number) => async () => {
    const tenure = { years, months: 0, days: 0 };
    const deposit = { principal: 100000, annualRatePercent: 7.25, investmentDate: "2024-01-31" };
    // Ten calculations make one sample, on both sides alike, so the ratio isn't touched by it.
    for (let time = 0; time < 10; time++)
      calculateFdInterest(
        { ...deposit, tenure, interestPayout: "maturity" },
        new Date(2024 + years, 0, 1),
      );
  };
  // The term is 100 times as long, so an aim of 150 allows for growth in step with the years and
  // half as much again. Work that grew with their square would come to 10,000.
  const ratio = await compare(estimate(900), estimate(9));
  return { name: "an estimate over 900 years, against one over 9", ratio, aim: 150 };
}

/**
 * One transaction around all rows; without it every insert would be a commit of its own.
 */
function fill(db: Connection): void {
  db.transaction(() => {
    // The links below refer to these two ids, so the profiles come first.
    db.prepare("INSERT INTO profiles (id, name) VALUES (1, 'Asha'), (2, 'Ravi')").run();
    const deposit = db.prepare(
      `INSERT INTO fixed_deposits (id, display_name, institution_name, principal_amount, maturity_date)
       VALUES (?, ?, 'Post office', 100000, '2026-01-01')`,
    );
    const link = db.prepare(
      `INSERT INTO fixed_deposit_profiles (fixed_deposit_id, profile_id, role, display_order)
       VALUES (?, ?, 'investor', ?)`,
    );
    for (let id = 1; id <= DEPOSITS; id++) {
      // 7919 and 5000 have no common factor, so every number from 0 to 4999 occurs once, out of
      // order: id 1 becomes Deposit 2919 and id 2 Deposit 838. The sorting by name thus has work
      // to do.
      deposit.run(id, `Deposit ${(id * 7919) % DEPOSITS}`);
      // Two investors for each deposit, in display order 0 and 1, which makes 10,000 links.
      for (const profile of [1, 2]) link.run(id, profile, profile - 1);
    }
  })();
}
