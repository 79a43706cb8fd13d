/** The NAV of the published day before, for the day's change. */
import type { Connection } from "../../connection";
import { addColumnIfMissing } from "../columns";
import { RAISE_VERSION } from "../version-tracking";

export function addPreviousNav(db: Connection): void {
  const nav = addColumnIfMissing(db, "mutual_fund_schemes", "prev_nav", "REAL");
  const date = addColumnIfMissing(db, "mutual_fund_schemes", "prev_nav_date", "TEXT");
  if (nav || date) db.exec(`${RAISE_VERSION} WHERE id = 1`);
}
