/** The next due dates of many policies, which every tile, card and notice asks for, against listing them. */
import { getEffectivePremiumDueDate } from "../../common/dues/policies";
import { vehiclePolicyStore } from "../../core/records/insurance/policy-kinds";
import { openTestVault } from "../../core/store/test-vault";
import { compare, type Measurement } from "../measurement";

const POLICIES = 5000;
/**
 * Months count from 0, so this is 10 April 2025. A fixed day keeps the work the same whenever the
 * benchmark runs.
 */
const TODAY = new Date(2025, 3, 10);

/**
 * Works out the next due date of every policy from records already in memory, and compares that
 * with reading the records from the vault.
 */
export async function measure(): Promise<Measurement[]> {
  const { database } = await openTestVault();
  const db = database.getDatabase();
  const policy = db.prepare(
    `INSERT INTO vehicle_insurance_policies
       (display_name, insurer, premium_amount, premium_frequency, premium_due_date)
     VALUES (?, 'Sample General', 1500, 'monthly', ?)`,
  );
  // Months run from 1 to 9 and days from 10 to 27, so every date is valid and has two digits in
  // each place: number 20 gives 2005-03-12. From 2005-01-10 to the day above, a monthly premium
  // has fallen due 243 times after the first.
  db.transaction(() => {
    for (let number = 0; number < POLICIES; number++)
      policy.run(`Policy ${number}`, `2005-0${1 + (number % 9)}-${10 + (number % 18)}`);
  })();
  // Listed before the timing, so the first side doesn't pay for the reading.
  const policies = vehiclePolicyStore.list().map((entry) => entry.policy);
  try {
    const ratio = await compare(
      async () => void policies.map((each) => getEffectivePremiumDueDate(each, TODAY)),
      async () => void vehiclePolicyStore.list(),
    );
    return [
      { name: "next due dates of 5,000 policies 20 years old / listing them", ratio, aim: 1 },
    ];
  } finally {
    database.deleteDatabase();
  }
}
