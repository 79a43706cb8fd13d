/** Interest, tenure and payout of fixed deposits, from which the maturity amount is computed. */
import type { Connection } from "../../connection";
import { addColumnIfMissing } from "../columns";

export function addFixedDepositTerms(db: Connection): void {
  addColumnIfMissing(db, "fixed_deposits", "interest_rate", "REAL");
  addColumnIfMissing(db, "fixed_deposits", "tenure_years", "INTEGER");
  addColumnIfMissing(db, "fixed_deposits", "tenure_months", "INTEGER");
  addColumnIfMissing(db, "fixed_deposits", "tenure_days", "INTEGER");
  addColumnIfMissing(db, "fixed_deposits", "interest_payout", "TEXT");
  addColumnIfMissing(db, "fixed_deposits", "maturity_amount_source", "TEXT");
}
