/** The rows of the vault's documents. None is ever deleted: a removed document's row and file wait for its return. */
import type { EntityTableName, VaultDocument } from "../../../common/records/documents";
import { BaseRepository } from "../../store/base-repository";

export interface DocumentRow {
  id: number;
  /** The public id. */
  doc_uuid: string;
  local_path: string;
  original_filename: string;
  file_size_bytes: number;
  mime_type: string;
  content_hash: string;
  status: "active" | "deleted";
  /** Null for the vault's root, and for a removed document. */
  folder_id: number | null;
  created_at: string;
  updated_at: string;
}

const AS_SEEN = `
  SELECT documents.doc_uuid AS id, documents.original_filename AS originalFilename,
         documents.mime_type AS mimeType, documents.file_size_bytes AS fileSize,
         documents.created_at AS createdAt
  FROM documents`;

export class DocumentRepository extends BaseRepository {
  /** Into the root. Answers the row id. */
  create(
    document: Omit<DocumentRow, "id" | "status" | "folder_id" | "created_at" | "updated_at">,
  ): number {
    const { lastInsertRowid } = this.run(
      `INSERT INTO documents
         (doc_uuid, local_path, original_filename, file_size_bytes, mime_type, content_hash)
       VALUES
         (@doc_uuid, @local_path, @original_filename, @file_size_bytes, @mime_type, @content_hash)`,
      document,
    );
    return Number(lastInsertRowid);
  }

  getByContentHash(hash: string): DocumentRow | undefined {
    return this.get("SELECT * FROM documents WHERE content_hash = ?", [hash]);
  }

  getByUuid(documentId: string): DocumentRow | undefined {
    return this.get("SELECT * FROM documents WHERE doc_uuid = ?", [documentId]);
  }

  /** One that comes back is as old as a new one. */
  updateStatus(id: number, status: DocumentRow["status"]): void {
    this.run(
      `UPDATE documents SET status = @status, updated_at = CURRENT_TIMESTAMP,
         created_at = CASE WHEN @status = 'active' THEN CURRENT_TIMESTAMP ELSE created_at END,
         folder_id = CASE WHEN @status = 'deleted' THEN NULL ELSE folder_id END
       WHERE id = @id`,
      { id, status },
    );
  }

  updateFolderId(id: number, folderId: number | null): void {
    this.run("UPDATE documents SET folder_id = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?", [
      folderId,
      id,
    ]);
  }

  /** Times have whole seconds, so the newest of several is told by its row id. */
  listActiveIn(folderId: number | null): VaultDocument[] {
    return this.all(
      `${AS_SEEN} WHERE folder_id IS ? AND status = 'active' ORDER BY documents.updated_at DESC, documents.id DESC`,
      [folderId],
    );
  }

  countActive(): number {
    const counted = this.get<{ count: number }>(
      "SELECT COUNT(*) AS count FROM documents WHERE status = 'active'",
    );
    return counted?.count ?? 0;
  }

  listAttachedTo(entityTable: EntityTableName, entityId: number): VaultDocument[] {
    return this.all(
      `${AS_SEEN} JOIN document_links AS link ON link.doc_id = documents.id
       WHERE link.entity_table = ? AND link.entity_id = ? AND documents.status = 'active'
       ORDER BY link.display_order, link.created_at, link.id`,
      [entityTable, entityId],
    );
  }
}
