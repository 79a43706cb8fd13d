/**
 * What of the vault's documents is on which drive: one record per document and backup drive, which
 * is the work list of the next upload or deletion.
 */
import { logger } from "../../../app/log";
import { BaseRepository } from "../../../store/base-repository";
import { EmailRepository } from "../../../store/email-accounts";
import type { DocumentContent } from "./document-files";

export interface DocumentSyncRow {
  id: number;
  doc_id: number;
  email_id: number;
  sync_status: "pending" | "success" | "failure";
  cloud_file_id: string | null;
  sync_error: string | null;
  last_synced_at: string | null;
  created_at: string;
  updated_at: string;
}

/** A record with what the documents table says about its document. */
interface DocumentSyncRowWithDocument extends DocumentSyncRow {
  doc_uuid: string | null;
  local_path: string | null;
  original_filename: string | null;
  status: "active" | "deleted" | null;
}

/** Where a drive keeps a document. */
export interface DocumentOnDrive {
  docUuid: string;
  localPath: string;
  cloudFileId: string;
}

/** What comes from there has to be the same document. */
export type FetchableDocument = DocumentOnDrive & DocumentContent;

const WITH_DOCUMENT = `
  SELECT document_sync.*, documents.doc_uuid, documents.local_path,
         documents.original_filename, documents.status
  FROM document_sync LEFT JOIN documents ON documents.id = document_sync.doc_id`;

const PLACE = `
  SELECT documents.doc_uuid AS docUuid, documents.local_path AS localPath,
         document_sync.cloud_file_id AS cloudFileId`;

const ON_DRIVE = `
  FROM documents
  JOIN document_sync ON document_sync.doc_id = documents.id
  JOIN emails ON emails.id = document_sync.email_id
  WHERE documents.status = 'active' AND document_sync.cloud_file_id <> ''`;

const OLDEST_FIRST = "ORDER BY document_sync.created_at, document_sync.id";

export class DocumentSyncRepository extends BaseRepository {
  /** The row id of the document with this public id. */
  findDocumentId(docUuid: string): number | null {
    return (
      this.get<{ id: number }>("SELECT id FROM documents WHERE doc_uuid = ?", [docUuid])?.id ?? null
    );
  }

  isDocumentActive(documentId: number): boolean {
    const found = this.get("SELECT 1 FROM documents WHERE id = ? AND status = 'active'", [
      documentId,
    ]);
    return found !== undefined;
  }

  create(documentId: number, emailId: number, status: DocumentSyncRow["sync_status"]): void {
    this.run("INSERT INTO document_sync (doc_id, email_id, sync_status) VALUES (?, ?, ?)", [
      documentId,
      emailId,
      status,
    ]);
  }

  /** A document removed while it was on its way up is left to be deleted from the drive. */
  updateUploadSuccess(documentId: number, emailId: number, cloudFileId: string): void {
    this.run(
      `UPDATE document_sync SET cloud_file_id = ?, sync_error = NULL,
         sync_status = CASE WHEN (SELECT status FROM documents WHERE id = doc_id) = 'deleted'
           THEN 'pending' ELSE 'success' END,
         last_synced_at = CURRENT_TIMESTAMP, updated_at = CURRENT_TIMESTAMP
       WHERE doc_id = ? AND email_id = ?`,
      [cloudFileId, documentId, emailId],
    );
  }

  /** A document added again while its object was being deleted is left to be uploaded. */
  updateDeletionSuccess(documentId: number, emailId: number): void {
    this.run(
      `UPDATE document_sync SET cloud_file_id = NULL, sync_error = NULL,
         sync_status = CASE WHEN (SELECT status FROM documents WHERE id = doc_id) = 'active'
           THEN 'pending' ELSE 'success' END,
         last_synced_at = CURRENT_TIMESTAMP, updated_at = CURRENT_TIMESTAMP
       WHERE doc_id = ? AND email_id = ?`,
      [documentId, emailId],
    );
  }

  /** The known object stays known: a later upload overwrites it. */
  updateFailure(documentId: number, emailId: number, message: string): void {
    this.run(
      `UPDATE document_sync SET sync_status = 'failure', sync_error = ?,
         last_synced_at = CURRENT_TIMESTAMP, updated_at = CURRENT_TIMESTAMP
       WHERE doc_id = ? AND email_id = ?`,
      [message, documentId, emailId],
    );
  }

  /** A look at the drive has shown it, and no upload has replaced the object since. */
  objectIsGone({ id, cloud_file_id }: DocumentSyncRow): void {
    this.run(
      `UPDATE document_sync SET cloud_file_id = NULL, sync_status = 'pending', sync_error = NULL,
         updated_at = CURRENT_TIMESTAMP
       WHERE id = ? AND cloud_file_id = ?`,
      [id, cloud_file_id],
    );
  }

  /** A document never changes, so an object that is there holds all of it. */
  objectIsThere({ id, cloud_file_id }: DocumentSyncRow): void {
    this.run(
      `UPDATE document_sync SET sync_status = 'success', sync_error = NULL,
         updated_at = CURRENT_TIMESTAMP
       WHERE id = ? AND cloud_file_id = ?
         AND EXISTS (SELECT 1 FROM documents WHERE documents.id = doc_id AND status = 'active')`,
      [id, cloud_file_id],
    );
  }

  getPendingSyncs(emailId: number): DocumentSyncRowWithDocument[] {
    return this.all(
      `${WITH_DOCUMENT} WHERE document_sync.email_id = ?
         AND document_sync.sync_status IN ('pending', 'failure') ${OLDEST_FIRST}`,
      [emailId],
    );
  }

  /** Gives a drive that was connected later its record for every active document. */
  ensureSyncRecordsExistForEmail(emailId: number): number {
    const { changes } = this.run(
      `INSERT INTO document_sync (doc_id, email_id, sync_status)
       SELECT documents.id, ?, 'pending' FROM documents
       WHERE documents.status = 'active' AND NOT EXISTS (
         SELECT 1 FROM document_sync WHERE doc_id = documents.id AND email_id = ?)
       ORDER BY documents.id`,
      [emailId, emailId],
    );
    return changes;
  }

  getSyncRecordsForActiveDocumentsEnriched(emailId: number): DocumentSyncRowWithDocument[] {
    return this.all(
      `${WITH_DOCUMENT} WHERE document_sync.email_id = ? AND documents.status = 'active'
       ${OLDEST_FIRST}`,
      [emailId],
    );
  }

  listActiveDocumentsForPrimaryDrive(): DocumentOnDrive[] {
    return this.all(`${PLACE} ${ON_DRIVE} AND emails.is_master_account = 1 ORDER BY documents.id`);
  }

  listActiveDocumentsOnDrive(emailId: number): FetchableDocument[] {
    return this.all(
      `${PLACE}, documents.original_filename AS originalFilename,
         documents.content_hash AS contentHash
       ${ON_DRIVE} AND emails.id = ? ORDER BY documents.id`,
      [emailId],
    );
  }

  listActiveLocalPaths(): string[] {
    return this.all<{ local_path: string }>(
      "SELECT local_path FROM documents WHERE status = 'active'",
    ).map((row) => row.local_path);
  }

  /** The names of the active documents that the drive lacks, or has in an unknown state. */
  listNamesMissingOnDrive(emailId: number): string[] {
    return this.all<{ name: string }>(
      `SELECT documents.original_filename AS name FROM documents
       WHERE documents.status = 'active' AND NOT EXISTS (
         SELECT 1 FROM document_sync
         WHERE doc_id = documents.id AND email_id = ? AND sync_status = 'success')
       ORDER BY documents.id`,
      [emailId],
    ).map(({ name }) => name);
  }

  getByDocAndEmail(documentId: number, emailId: number): DocumentSyncRow | undefined {
    return this.get("SELECT * FROM document_sync WHERE doc_id = ? AND email_id = ?", [
      documentId,
      emailId,
    ]);
  }

  getRecordsByDocId(documentId: number): DocumentSyncRow[] {
    return this.all("SELECT * FROM document_sync WHERE doc_id = ? ORDER BY id", [documentId]);
  }

  updateSyncStatusToPending(documentId: number): number {
    return this.run(
      `UPDATE document_sync SET sync_status = 'pending', updated_at = CURRENT_TIMESTAMP
       WHERE doc_id = ?`,
      [documentId],
    ).changes;
  }

  updateSyncStatusToPendingForEmail(documentId: number, emailId: number): number {
    return this.run(
      `UPDATE document_sync SET sync_status = 'pending', updated_at = CURRENT_TIMESTAMP
       WHERE doc_id = ? AND email_id = ?`,
      [documentId, emailId],
    ).changes;
  }

  /** Whatever the drive had of these documents, the next run sends or deletes it again. */
  updateSyncStatusToPendingForDrive(emailId: number): void {
    this.run(
      `UPDATE document_sync SET sync_status = 'pending', updated_at = CURRENT_TIMESTAMP
       WHERE email_id = ? AND cloud_file_id IS NOT NULL`,
      [emailId],
    );
  }

  getCloudFileIdsByEmail(emailId: number): string[] {
    return this.all<{ cloud_file_id: string }>(
      "SELECT cloud_file_id FROM document_sync WHERE email_id = ? AND cloud_file_id IS NOT NULL",
      [emailId],
    ).map((row) => row.cloud_file_id);
  }

  deleteByEmailId(emailId: number): void {
    this.run("DELETE FROM document_sync WHERE email_id = ?", [emailId]);
  }
}

/** A record as the upload works with it. */
export interface DocumentSyncItem {
  documentId: number;
  /** Empty when the document itself is gone. */
  documentUuid: string;
  emailId: number;
  status: DocumentSyncRow["sync_status"];
  errorMessage: string | null;
  localPath: string | null;
  originalFilename: string | null;
  documentStatus: "active" | "deleted" | null;
  cloudFileId: string | null;
}

export interface DocumentSyncStatus {
  status: "synced" | "failed" | "pending";
  cloudFileId: string | null;
  lastSyncedAt: string | null;
  errorMessage: string | null;
}

type Counted<Counts extends string> =
  | ({ success: true } & Record<Counts, number>)
  | ({ success: false; error: string } & Record<Counts, number>);

const DOCUMENT_NOT_FOUND = "Document not found";

/** The records by a document's public id. Answers failures as records, so that callers can roll back. */
export class DocumentSyncService {
  private static instance: DocumentSyncService | null = null;
  private readonly records = new DocumentSyncRepository();
  private readonly emails = new EmailRepository();

  static getInstance(): DocumentSyncService {
    DocumentSyncService.instance ??= new DocumentSyncService();
    return DocumentSyncService.instance;
  }

  /** For an active document that is added or attached to a record. */
  ensureSyncRecordsExist(docUuid: string): Counted<"recordsCreated"> {
    return this.forDocument(
      docUuid,
      "Failed to ensure sync records exist",
      { recordsCreated: 0 },
      (documentId) => {
        const missing = this.backupDriveIds().filter(
          (emailId) => !this.records.getByDocAndEmail(documentId, emailId),
        );
        for (const emailId of missing) this.records.create(documentId, emailId, "pending");
        return { recordsCreated: missing.length };
      },
    );
  }

  /** For a removed document that is added again: its objects may be gone from the drives. */
  ensureSyncRecordsForReactivation(docUuid: string): Counted<"recordsCreated" | "recordsUpdated"> {
    return this.forDocument(
      docUuid,
      "Failed to ensure sync records for reactivation",
      { recordsUpdated: 0, recordsCreated: 0 },
      (documentId) => {
        const counts = { recordsUpdated: 0, recordsCreated: 0 };
        for (const emailId of this.backupDriveIds()) {
          if (this.records.updateSyncStatusToPendingForEmail(documentId, emailId) > 0) {
            counts.recordsUpdated++;
          } else {
            this.records.create(documentId, emailId, "pending");
            counts.recordsCreated++;
          }
        }
        return counts;
      },
    );
  }

  updateUploadSyncSuccess(docUuid: string, emailId: number, cloudFileId: string): Counted<never> {
    return this.update(docUuid, (documentId) =>
      this.records.updateUploadSuccess(documentId, emailId, cloudFileId),
    );
  }

  updateDeletionSyncSuccess(docUuid: string, emailId: number): Counted<never> {
    return this.update(docUuid, (documentId) =>
      this.records.updateDeletionSuccess(documentId, emailId),
    );
  }

  updateSyncFailure(docUuid: string, emailId: number, message: string): Counted<never> {
    return this.update(docUuid, (documentId) =>
      this.records.updateFailure(documentId, emailId, message),
    );
  }

  /** What the drive still needs, the oldest first. */
  getPendingSyncs(emailId: number): DocumentSyncItem[] {
    return this.listFor(emailId, () => this.records.getPendingSyncs(emailId));
  }

  /** Every active document, whatever its state. */
  getActiveDocumentSyncs(emailId: number): DocumentSyncItem[] {
    return this.listFor(emailId, () =>
      this.records.getSyncRecordsForActiveDocumentsEnriched(emailId),
    );
  }

  getSyncStatus(docUuid: string, emailId: number): DocumentSyncStatus | null {
    try {
      const documentId = this.records.findDocumentId(docUuid);
      const row = documentId !== null && this.records.getByDocAndEmail(documentId, emailId);
      if (!row) return null;
      const words = { success: "synced", failure: "failed", pending: "pending" } as const;
      return {
        status: words[row.sync_status] ?? "pending",
        cloudFileId: row.cloud_file_id,
        lastSyncedAt: row.last_synced_at,
        errorMessage: row.sync_error,
      };
    } catch (error) {
      logger.error("DocumentSyncService: Failed to read the sync status", error);
      return null;
    }
  }

  /** For a removed document, by its row id: each drive's next run deletes its object. */
  markSyncRecordsForDeletion(documentId: number): Counted<"recordsReset"> {
    try {
      return { success: true, recordsReset: this.records.updateSyncStatusToPending(documentId) };
    } catch (error) {
      const failure = "Failed to mark sync records for deletion";
      logger.error(`DocumentSyncService: ${failure}`, error);
      return { success: false, error: failure, recordsReset: 0 };
    }
  }

  private backupDriveIds(): number[] {
    return this.emails.getAllEmailsWithBackupEnabled().map(({ id }) => id);
  }

  private update(docUuid: string, write: (documentId: number) => void): Counted<never> {
    return this.forDocument<never>(docUuid, "Failed to update sync status", {}, (documentId) => {
      write(documentId);
      return {};
    });
  }

  private forDocument<Counts extends string>(
    docUuid: string,
    failure: string,
    nothing: Record<Counts, number>,
    work: (documentId: number) => Record<Counts, number>,
  ): Counted<Counts> {
    try {
      const documentId = this.records.findDocumentId(docUuid);
      if (documentId === null) return { success: false, error: DOCUMENT_NOT_FOUND, ...nothing };
      return { success: true as const, ...work(documentId) };
    } catch (error) {
      logger.error(`DocumentSyncService: ${failure}`, error);
      return { success: false, error: failure, ...nothing };
    }
  }

  private listFor(emailId: number, read: () => DocumentSyncRowWithDocument[]): DocumentSyncItem[] {
    try {
      this.records.ensureSyncRecordsExistForEmail(emailId);
      return read().map(itemFrom);
    } catch (error) {
      logger.error("DocumentSyncService: Failed to list sync records", error);
      return [];
    }
  }
}

function itemFrom(row: DocumentSyncRowWithDocument): DocumentSyncItem {
  return {
    documentId: row.doc_id,
    documentUuid: row.doc_uuid ?? "",
    emailId: row.email_id,
    status: row.sync_status,
    errorMessage: row.sync_error,
    localPath: row.local_path,
    originalFilename: row.original_filename,
    documentStatus: row.status,
    cloudFileId: row.cloud_file_id,
  };
}
