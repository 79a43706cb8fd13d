/**
 * Removes members, and what they leave behind unless somebody or something still needs it. Every
 * table that can name a member, a document or a contact is asked here, whoever keeps it.
 */
import type { EntityTableName } from "../../../common/records/documents";
import { BaseRepository, inTransaction } from "../../store/base-repository";
import { EmailRepository } from "../../store/email-accounts";
import { documentCleanupForEntity } from "../documents/document-cleanup";
import { HOLDINGS } from "../holdings";
import { type LinkedTable, ProfileLinkRepository } from "./profile-links";
import { ProfileRepository } from "./profiles";

/** What keeps a document or contact, besides other members. */
const NEEDED_BY: { [Table in LinkedTable]?: string[] } = {
  pans: ["mutual_fund_folio_pans WHERE pan_id = ?"],
  emails: [
    "mutual_fund_folio_emails WHERE email_id = ?",
    "demat_account_holders WHERE email_id = ?",
  ],
  phones: [
    "mutual_fund_folio_phones WHERE phone_id = ?",
    "demat_account_holders WHERE phone_id = ?",
  ],
};

const links = new ProfileLinkRepository();

export class MemberRemoval extends BaseRepository {
  /** What the user calls the first record that still names the member. */
  getBlockedProfileLinkDisplayName(profileId: number): string | undefined {
    const questions = Object.values(HOLDINGS).flatMap(({ ofMember }) => ofMember ?? []);
    for (const question of questions) {
      const label = this.ask<{ label: string | null }>(question, profileId)?.label?.trim();
      if (label) return label;
    }
    return undefined;
  }

  /** The member with all documents and contacts, or nothing of it. */
  removeMember(profileId: number): void {
    inTransaction(() => {
      for (const { entity_table, entity_id } of links.getLinksByProfile(profileId))
        this.removeLinked(profileId, entity_table, entity_id);
      new ProfileRepository().deleteProfile(profileId);
    });
  }

  /** Takes a document with its attachments, or a contact, from the member. */
  removeLinked(profileId: number, table: LinkedTable, entityId: number): void {
    inTransaction(() => {
      documentCleanupForEntity(table as EntityTableName, entityId);
      links.removeLink(profileId, table, entityId);
      if (!this.isEntityRetained(table, entityId)) this.deleteEntityRow(table, entityId);
    });
  }

  private isEntityRetained(table: LinkedTable, entityId: number): boolean {
    if (links.getLinkByEntity(table, entityId)) return true;
    const places = NEEDED_BY[table] ?? [];
    return places.some((place) => this.ask(`SELECT 1 FROM ${place} LIMIT 1`, entityId));
  }

  /** Unlike `get` it fails when it can't tell: taken for "nobody", that would cost a record. */
  private ask<Row>(query: string, id: number): Row | undefined {
    return this.prepare(query).get(id) as Row | undefined;
  }

  private deleteEntityRow(table: LinkedTable, entityId: number): void {
    // This one spares the accounts that keep backups.
    if (table === "emails") new EmailRepository().deleteById(entityId);
    else this.run(`DELETE FROM ${table} WHERE id = ?`, [entityId]);
  }
}
