/** All that a household of eight family accounts has, against the summary of its funds alone. */
import { getPortfolioSummary } from "../../core/funds/portfolio/portfolio";
import { buildNetWorthSnapshot } from "../../core/net-worth/snapshot";
import { createProfile } from "../../core/records/family/household-people";
import { openTestVault } from "../../core/store/test-vault";
import { compare, type Measurement } from "../measurement";
import { FOLIOS, fillWithFunds } from "./portfolio";

/**
 * With the account of what belongs to nobody they make eight.
 */
const MEMBERS = 7;

/**
 * Spreads the funds over the members, then compares the snapshot of everything with the summary of
 * the funds for the same accounts.
 */
export async function measure(): Promise<Measurement[]> {
  const { database } = await openTestVault();
  const db = database.getDatabase();
  fillWithFunds(db);
  const members = Array.from({ length: MEMBERS }, (_, at) => createProfile({ name: `M${at}` }));
  const link = db.prepare(
    "INSERT INTO mutual_fund_folio_profiles (folio_id, profile_id, source) VALUES (?, ?, 'manual')",
  );
  // The eighth account has what belongs to nobody.
  for (let folio = 1; folio <= FOLIOS; folio++) {
    // The remainder runs from 0 to 7, but the members end at 6. Folios 7, 15, 23 and so on up to
    // 295 find nobody and stay without a link, 37 of the 300.
    const member = members[folio % (MEMBERS + 1)];
    if (member) link.run(folio, member);
  }
  // Taken from a snapshot before the timing, so that both sides cover the same accounts.
  const accounts = buildNetWorthSnapshot().buckets.map(({ identifier }) => identifier);
  const ratio = await compare(
    async () => void buildNetWorthSnapshot(),
    async () => void getPortfolioSummary(accounts),
  );
  database.deleteDatabase();
  return [{ name: "net worth of eight accounts / summary of their funds", ratio, aim: 0.1 }];
}
