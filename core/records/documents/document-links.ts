/** Which documents are attached to which records. */
import { ENTITY_TABLES, type EntityTableName } from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";

/** What people call these records; the others are called by their tables. */
const LABELS: { [Table in EntityTableName]?: string } = {
  pans: "PAN",
  aadhaars: "Aadhaar",
  driving_licenses: "Driving license",
  voter_ids: "Voter ID",
  passports: "Passport",
  life_insurance_policies: "Life insurance policy",
  health_insurance_policies: "Health insurance policy",
  vehicle_insurance_policies: "Vehicle insurance policy",
  loans: "Loan",
};

interface Place {
  table: EntityTableName;
  /** The member that an identity document belongs to. */
  profileId: number | null;
  profileName: string | null;
}

export class DocumentLinkRepository extends BaseRepository {
  /** Whether it wasn't attached there already. */
  createLink(docId: number, table: EntityTableName, entityId: number): boolean {
    const { changes } = this.run(
      `INSERT INTO document_links (doc_id, entity_table, entity_id) VALUES (?, ?, ?)
       ON CONFLICT DO NOTHING`,
      [docId, table, entityId],
    );
    return changes > 0;
  }

  /** Whether it was attached there. */
  removeLink(docId: number, table: EntityTableName, entityId: number): boolean {
    const { changes } = this.run(
      "DELETE FROM document_links WHERE doc_id = ? AND entity_table = ? AND entity_id = ?",
      [docId, table, entityId],
    );
    return changes > 0;
  }

  /**
   * Every record that shows the document, the oldest attachment first. Throws when nobody can tell:
   * taken for none, a paper that is still needed would be removed.
   */
  listPlaces(docId: number): Place[] {
    const places = this.prepare(
      `SELECT link.entity_table AS "table", holder.profile_id AS profileId,
              profiles.name AS profileName
       FROM document_links AS link
       LEFT JOIN profile_links AS holder
         ON holder.entity_table = link.entity_table AND holder.entity_id = link.entity_id
       LEFT JOIN profiles ON profiles.id = holder.profile_id
       WHERE link.doc_id = ? ORDER BY link.created_at, link.id`,
    );
    return places.all(docId) as Place[];
  }
}

export function checkEntityTable(table: EntityTableName): void {
  if (!ENTITY_TABLES.includes(table)) throw new Refusal("Invalid entity table");
}

/** Why a document that records still show stays in the vault. */
export function deleteBlockedMessage([first, ...others]: [Place, ...Place[]]): string {
  const more = counted(others.length, "other place");
  const where = others.length === 0 ? nameOf(first) : `${nameOf(first)} (and ${more})`;
  return `Can't delete this file — it's attached to ${where}. Remove the attachment and try again.`;
}

function nameOf({ table, profileId, profileName }: Place): string {
  const label = LABELS[table] ?? table.replaceAll("_", " ");
  if (profileId === null) return `a ${label} record`;
  return `${profileName?.trim() || "This profile"}'s ${label}`;
}
