/**
 * Every product's records by family account: one bucket for each member who holds some, and one for
 * those that nobody holds. The same identifiers everywhere, so one selection filters all products.
 */
import type { ChangingValue } from "../../../common/day-change";
import { byMember } from "../../../common/family-accounts";
import type {
  AccountSummaryBucket,
  EntityLink,
  EntityRole,
} from "../../../common/records/household";
import { byBaseLetters, byExactLetters } from "../../../common/text";
import { BaseRepository } from "../../store/base-repository";
import { ProfileRepository } from "./profiles";

/** A record, and the member whose account it belongs to. */
export interface HeldRecord {
  id: number;
  profileId: number | null | undefined;
}

/** Records of one kind, and what a bucket calls the list of their ids and their number. */
export interface HeldRecords {
  ids: string;
  count?: string;
  records: readonly HeldRecord[];
}

type Lists<Kind extends HeldRecords> = { [Name in Kind["ids"]]: number[] } & {
  [Name in Extract<Kind["count"], string>]: number;
};

export interface BucketOptions {
  /**
   * How member names are ordered: "letters" takes Émil for Emil and keeps the order in which their
   * records came, "exact" goes by case and accents too.
   */
  names: "letters" | "exact";
  /** Tells each member's primary PAN and first e-mail address too. */
  withContacts?: boolean;
}

const ORDERS = { letters: byBaseLetters, exact: byExactLetters };

/**
 *     accountBuckets(
 *       [
 *         { ids: "fdIds", count: "fdCount", records: fixedDeposits },
 *         { ids: "rdIds", count: "rdCount", records: recurringDeposits },
 *       ],
 *       { names: "letters" },
 *     );
 */
export function accountBuckets<const Kind extends HeldRecords>(
  kinds: readonly Kind[],
  { names, withContacts = false }: BucketOptions,
): AccountSummaryBucket<Lists<Kind>>[] {
  const found = new Map<number | null, Map<string, number[]>>();
  for (const { ids, records } of kinds)
    for (const { id, profileId = null } of records) {
      const lists = found.get(profileId) ?? new Map(kinds.map((kind) => [kind.ids, []]));
      found.set(profileId, lists);
      lists.get(ids)?.push(id);
    }
  const members = new Map(new ProfileRepository().listProfiles().map(({ id, name }) => [id, name]));
  const contacts = new ContactRepository();
  const buckets = [...found].map(([profileId, lists]) => {
    const bucket: AccountSummaryBucket =
      profileId === null
        ? { identifier: "NON_LINKED", type: "NON_LINKED", name: "Unlinked" }
        : {
            identifier: String(profileId),
            type: "ACCOUNT_PROFILE",
            name: members.get(profileId) ?? "Unknown",
            metadata: { profileId, ...(withContacts && contacts.of(profileId)) },
          };
    if (withContacts) bucket.metadata ??= {};
    const records = kinds.flatMap(({ ids, count }) => {
      const list = (lists.get(ids) ?? []).sort((a, b) => a - b);
      return count
        ? [
            [ids, list],
            [count, list.length],
          ]
        : [[ids, list]];
    });
    return Object.assign(bucket, Object.fromEntries(records) as Lists<Kind>);
  });
  return buckets.sort(byMember(ORDERS[names]));
}

/** What a product with prices is worth, for whoever adds up all that the family has. */
export interface ProductWorth<Bucket extends AccountSummaryBucket> {
  /** Whose the records are. */
  accounts: Bucket[];
  /** By the record's id. */
  values: Map<number, ChangingValue>;
}

/** The member whose link of this role comes first decides where a record belongs. */
export function decidingMember(links: readonly EntityLink[], role: EntityRole): number | undefined {
  const [first] = links
    .filter((link) => link.role === role)
    .sort((a, b) => a.display_order - b.display_order);
  return first?.profile_id;
}

class ContactRepository extends BaseRepository {
  of(profileId: number): { pan?: string; email?: string } {
    const pan = this.get<{ pan: string }>(
      `SELECT UPPER(TRIM(pan)) AS pan FROM profile_links JOIN pans ON pans.id = entity_id
       WHERE profile_id = ? AND entity_table = 'pans' AND is_primary = 1`,
      [profileId],
    );
    const email = this.get<{ email: string }>(
      `SELECT TRIM(email) AS email FROM profile_links JOIN emails ON emails.id = entity_id
       WHERE profile_id = ? AND entity_table = 'emails'
       ORDER BY display_order, profile_links.id LIMIT 1`,
      [profileId],
    );
    return { ...pan, ...email };
  }
}
