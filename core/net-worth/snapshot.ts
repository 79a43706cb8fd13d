/** The household's balance, made anew for each request. */
import { byMember } from "../../common/family-accounts";
import { formatRupeesShort } from "../../common/money";
import { getNoteBodySearchText } from "../../common/note-bodies";
import type { NetWorthBucket, NetWorthSnapshot } from "../../common/records/net-worth";
import { byExactLetters } from "../../common/text";
import { logger } from "../app/log";
import { isoNow } from "../platform/now";
import { getPinned } from "../records/notes/note-service";
import { getPageSummary } from "../records/vault-summary";
import { type Amount, readSources, type Share } from "./sources";
import { computeNetWorthTotals } from "./totals";

/** Of the selected family accounts, or of all. They are listed whatever is selected. */
export function buildNetWorthSnapshot(selection?: readonly string[]): {
  buckets: NetWorthBucket[];
  snapshot: NetWorthSnapshot;
} {
  const { shares, lastUpdated } = readSources();
  const accounts = accountsOf(shares);
  const selected = accounts.filter(({ bucket }) => selection?.includes(bucket.identifier) ?? true);
  const { totals, breakdown } = computeNetWorthTotals(selected.flatMap(({ amounts }) => amounts));
  return {
    buckets: accounts.map(({ bucket }) => bucket),
    snapshot: {
      version: 1,
      meta: { computedAt: isoNow(), lastUpdated },
      totals,
      breakdown: { ...breakdown, vault: countPapers() },
      pinnedNote: readPinnedNote(),
    },
  };
}

interface FamilyAccount {
  bucket: NetWorthBucket;
  amounts: Amount[];
}

const inOrder = byMember(byExactLetters);

/** Over all products. The first one in which an account has something also says whose it is. */
function accountsOf(shares: readonly Share[]): FamilyAccount[] {
  const accounts = new Map<string, Share>();
  for (const { account, amounts } of shares) {
    const before = accounts.get(account.identifier) ?? { account, amounts: [] };
    const all = [...before.amounts, ...amounts];
    accounts.set(account.identifier, { account: before.account, amounts: all });
  }
  return [...accounts.values()]
    .sort((one, other) => inOrder(one.account, other.account))
    .map(({ account, amounts }) => {
      const { identifier, type, name, metadata, secondaryIdentifier } = account;
      const secondaryLabel = formatRupeesShort(computeNetWorthTotals(amounts).totals.netWorth);
      return {
        bucket: { identifier, type, name, metadata, secondaryIdentifier, secondaryLabel },
        amounts,
      };
    });
}

/** Of the whole household. The balance is worth showing without it. */
function countPapers(): NetWorthSnapshot["breakdown"]["vault"] {
  const answer = getPageSummary();
  if (!answer.success) logger.error("Net worth snapshot: vault summary failed", answer.error);
  const { notesCount, documentsCount, passwordsCount } = answer.success
    ? answer.summary
    : { notesCount: 0, documentsCount: 0, passwordsCount: 0 };
  return {
    notes: { count: notesCount },
    documents: { count: documentsCount },
    passwords: { count: passwordsCount },
  };
}

function readPinnedNote(): NetWorthSnapshot["pinnedNote"] {
  const note = getPinned();
  if (!note) return null;
  const { id, title, body, updated_at } = note;
  return { id, title, text: extractNoteText(body), updatedAt: updated_at };
}

/** All of it on one line. */
function extractNoteText(body: string | null): string {
  return getNoteBodySearchText(body).replace(/\s+/g, " ").trim();
}
