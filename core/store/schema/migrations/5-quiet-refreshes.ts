/**
 * Price refreshes that bring nothing new no longer count as changes of the household's data. The
 * scheme trigger that only fires on new values takes the dropped one's place right afterwards.
 */
import type { Connection } from "../../connection";

export function quietenRefreshes(db: Connection): void {
  for (const trigger of [
    "equity_prices_insert",
    "equity_prices_update",
    "equity_prices_delete",
    "mutual_fund_schemes_update",
  ]) {
    db.exec(`DROP TRIGGER IF EXISTS increment_version_${trigger}`);
  }
}
