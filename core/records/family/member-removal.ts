/**
 * Removes members, and what they leave behind unless somebody or something still needs it. Every
 * table that can name a member, a document or a contact is asked here, whoever keeps it.
 */
import type { EntityTableName } from "../../../common/records/documents";
import { BaseRepository } from "../../store/base-repository";
import { EmailRepository } from "../../store/email-accounts";
import { documentCleanupForEntity } from "../documents/document-cleanup";
import { type LinkedTable, ProfileLinkRepository } from "./profile-links";
import { ProfileRepository } from "./profiles";

/** What keeps a member, in the order in which it is named to the user. */
const HOLDINGS = [
  named("life_insurance_policies", "life_insurance_policy_profiles", "policy_id"),
  named("health_insurance_policies", "health_insurance_policy_profiles", "policy_id"),
  named("loans", "loan_profiles", "loan_id"),
  named("savings_accounts", "savings_account_profiles", "savings_account_id"),
  named("fixed_deposits", "fixed_deposit_profiles", "fixed_deposit_id"),
  named("recurring_deposits", "recurring_deposit_profiles", "recurring_deposit_id"),
  numbered("ppf", "institution_name", "account_number"),
  anyOf("epf_account_profiles", "EPF accounts"),
  numbered("nps", "pension_fund_manager", "pran"),
  named("real_estate_properties", "real_estate_property_profiles", "property_id"),
  named("gold_silver_assets", "gold_silver_asset_profiles", "asset_id"),
  named("vehicles", "vehicle_profiles", "vehicle_id"),
  named("misc_assets", "misc_asset_profiles", "asset_id"),
  anyOf("mutual_fund_folio_profiles", "mutual fund folios"),
  anyOf("demat_dp_profiles", "demat accounts"),
];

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
    for (const query of HOLDINGS) {
      const label = this.ask<{ label: string | null }>(query, profileId)?.label?.trim();
      if (label) return label;
    }
    return undefined;
  }

  /** The member with all documents and contacts, or nothing of it. */
  removeMember(profileId: number): void {
    this.transaction(() => {
      for (const { entity_table, entity_id } of links.getLinksByProfile(profileId))
        this.removeLinked(profileId, entity_table, entity_id);
      new ProfileRepository().deleteProfile(profileId);
    });
  }

  /** Takes a document with its attachments, or a contact, from the member. */
  removeLinked(profileId: number, table: LinkedTable, entityId: number): void {
    this.transaction(() => {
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

function named(records: string, owners: string, column: string): string {
  return `SELECT display_name AS label FROM ${owners} JOIN ${records} ON ${records}.id = ${column}
    WHERE profile_id = ? ORDER BY display_name COLLATE NOCASE, ${records}.id LIMIT 1`;
}

/** Called by the institution, or by its number when that isn't known. */
function numbered(kind: "ppf" | "nps", institution: string, number: string): string {
  const accounts = `${kind}_accounts`;
  const byNumber = `'${kind.toUpperCase()} account ' || TRIM(${number})`;
  return `SELECT COALESCE(NULLIF(TRIM(${institution}), ''), ${byNumber}) AS label
    FROM ${kind}_account_profiles JOIN ${accounts} ON ${accounts}.id = ${kind}_account_id
    WHERE profile_id = ? ORDER BY ${institution} COLLATE NOCASE, ${number}, ${accounts}.id LIMIT 1`;
}

function anyOf(owners: string, label: string): string {
  return `SELECT '${label}' AS label FROM ${owners} WHERE profile_id = ? LIMIT 1`;
}
