/** Which folios a selection of family accounts covers. */
import type { FundBucket } from "../../common/records/funds";

/** Each once, in the order of the accounts and not of their selection. */
export function resolveAnalyticsFolioIds(
  accounts: readonly FundBucket[],
  selected: readonly string[],
): number[] {
  const chosen = accounts.filter(({ identifier }) => selected.includes(identifier));
  return [...new Set(chosen.flatMap(({ folioIds }) => folioIds))];
}
