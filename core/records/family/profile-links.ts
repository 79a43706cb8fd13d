/** Which identity documents, e-mail addresses and phone numbers belong to which members. */

import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";
import { isUniqueViolation } from "../../store/violations";
import type { IdentityTable } from "./identity-documents";

/** What can be linked, by the table it is in, with the column that lists are ordered by. */
const LINKED: Record<LinkedTable, { value: string; isExclusive: boolean }> = {
  pans: { value: "pan", isExclusive: true },
  aadhaars: { value: "identifier", isExclusive: true },
  driving_licenses: { value: "identifier", isExclusive: true },
  voter_ids: { value: "identifier", isExclusive: true },
  passports: { value: "identifier", isExclusive: true },
  emails: { value: "email", isExclusive: false },
  phones: { value: "phone", isExclusive: false },
};

/**
 * These are the names of the tables themselves: they are stored in the links and also written into
 * queries.
 */
export type LinkedTable = IdentityTable | "emails" | "phones";

/**
 * `entity_id` means something only together with `entity_table`, as a PAN and a phone can have the
 * same id.
 */
export interface ProfileLinkRow {
  id: number;
  profile_id: number;
  entity_table: LinkedTable;
  entity_id: number;
  is_primary: 0 | 1;
  /**
   * New links get 0 here, so among them the time of creation decides, then the id.
   */
  display_order: number;
  created_at: string;
}

export class ProfileLinkRepository extends BaseRepository {
  /**
   * The earliest link, whoever has it. For a shared contact that tells that somebody has it, not
   * who all do.
   */
  getLinkByEntity(
    table: LinkedTable,
    entityId: number,
  ): Pick<ProfileLinkRow, "profile_id" | "is_primary"> | undefined {
    return this.get(
      `SELECT profile_id, is_primary FROM profile_links
       WHERE entity_table = ? AND entity_id = ? ORDER BY id LIMIT 1`,
      [table, entityId],
    );
  }

  getLinksByProfile(profileId: number): ProfileLinkRow[] {
    return this.all(
      `SELECT * FROM profile_links WHERE profile_id = ?
       ORDER BY entity_table, display_order, created_at, id`,
      [profileId],
    );
  }

  /**
   * The primary link has to come first: callers that want one document take the first row.
   */
  getLinksByProfileAndType(
    profileId: number,
    table: LinkedTable,
  ): Pick<ProfileLinkRow, "entity_id" | "is_primary">[] {
    return this.all(
      `SELECT entity_id, is_primary FROM profile_links WHERE profile_id = ? AND entity_table = ?
       ORDER BY is_primary DESC, display_order, created_at, id`,
      [profileId, table],
    );
  }

  /** An identity document has one holder, and is his primary one of its kind unless said otherwise. */
  createLink(profileId: number, table: LinkedTable, entityId: number, isPrimary?: boolean): void {
    const { isExclusive } = kindOf(table);
    const links = this.getLinksByProfileAndType(profileId, table);
    // Has to come before the next check, which would find the member's own link and call it
    // another's.
    if (links.some((link) => link.entity_id === entityId)) throw new Refusal("Already linked.");
    if (isExclusive && this.getLinkByEntity(table, entityId))
      throw new Refusal("This entity is already linked to another profile.");
    try {
      // An explicit `false` is kept, and only a missing value takes the rule of the kind: 1 for a
      // PAN, 0 for a phone. It is bound as a number because SQLite has no booleans.
      this.run(
        `INSERT INTO profile_links (profile_id, entity_table, entity_id, is_primary, display_order)
         VALUES (?, ?, ?, ?, 0)`,
        [profileId, table, entityId, Number(isPrimary ?? isExclusive)],
      );
    } catch (error) {
      // The checks above don't look for another primary link; the table itself refuses it. Any
      // other failure goes on unchanged.
      if (isUniqueViolation(error)) throw new Refusal("Primary link already set for this type.");
      throw error;
    }
  }

  removeLink(profileId: number, table: LinkedTable, entityId: number): void {
    const { changes } = this.run(
      "DELETE FROM profile_links WHERE profile_id = ? AND entity_table = ? AND entity_id = ?",
      [profileId, table, entityId],
    );
    // No row deleted means that the member didn't have it, which the caller has to hear.
    if (!changes) throw new Refusal("Link not found.");
  }

  /** What nobody has, ordered by value. */
  getUnlinked<Row>(table: LinkedTable): Row[] {
    // Table and column can't be bound as parameters and become part of the query text, so the
    // table must have passed `kindOf` first.
    const { value } = kindOf(table);
    return this.all(
      `SELECT * FROM ${table} WHERE NOT EXISTS (
         SELECT 1 FROM profile_links WHERE entity_table = ? AND entity_id = ${table}.id)
       ORDER BY ${value}`,
      [table],
    );
  }
}

function kindOf(table: LinkedTable) {
  // Own keys only: a plain lookup of "toString" would find the inherited function and let the name
  // through.
  if (!Object.hasOwn(LINKED, table)) throw new Refusal("Invalid entity table.");
  return LINKED[table];
}
