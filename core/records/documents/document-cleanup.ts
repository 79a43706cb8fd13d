/** What belongs to the deletion of every record that can have papers. */
import type { EntityTableName } from "../../../common/records/documents";
import { DatabaseService } from "../../store/database";

/**
 * Removes the record's attachments; the documents stay in the vault. Record and attachments go
 * together or not at all, so it works only inside the transaction that deletes the record.
 */
export function documentCleanupForEntity(entityTable: EntityTableName, entityId: number): void {
  const db = DatabaseService.getInstance().getDatabase();
  if (!db.inTransaction) throw new Error("Attachments are removed only together with their record");
  db.prepare("DELETE FROM document_links WHERE entity_table = ? AND entity_id = ?").run(
    entityTable,
    entityId,
  );
}
