/** The documents of a computer in a story: filed, thrown away and opened as the vault's screens will do it. */
import { randomUUID } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { SessionManager } from "../../core/security/session";
import { DatabaseService } from "../../core/store/database";
import { EncryptionService } from "../../core/store/encryption";
import { AppModeService } from "../../core/sync/app-mode";
import { BackupStatusService } from "../../core/sync/backup/backup-status";
import { documentFilePath } from "../../core/sync/backup/document-files";
import { DocumentPrefetchService } from "../../core/sync/backup/document-prefetch";
import { DocumentSyncService } from "../../core/sync/backup/document-sync";

interface DocumentRow {
  id: number;
  doc_uuid: string;
  local_path: string;
  original_filename: string;
  status: "active" | "deleted";
}

const encryption = () => EncryptionService.getInstance();
const records = () => DocumentSyncService.getInstance();

/** Each answers whether the write guard let it through. */
export const documentCommands = {
  /** The content is the name, so that everybody can tell whether it is the right one. */
  fileDocument: (name: string) =>
    inVault(() => {
      const uuid = randomUUID();
      writeFileSync(
        pathOf(`${uuid}.enc`),
        encryption().encryptBufferData(Buffer.from(name), key()),
      );
      DatabaseService.getInstance()
        .getDatabase()
        .prepare(
          `INSERT INTO documents
             (doc_uuid, local_path, original_filename, file_size_bytes, mime_type, content_hash)
           VALUES (?, ?, ?, ?, 'application/pdf', ?)`,
        )
        .run(uuid, `${uuid}.enc`, name, name.length, uuid);
      records().createSyncRecordsForDocument(uuid);
    }),

  /** The oldest one. */
  throwDocumentAway: () =>
    inVault(() => {
      const [document] = listDocuments("active");
      if (!document) return;
      setStatus(document, "deleted");
      records().markSyncRecordsForDeletion(document.id);
    }),

  /** What was thrown away last is filed again. */
  fileDocumentAgain: () =>
    inVault(() => {
      const document = listDocuments("deleted").at(-1);
      if (!document) return;
      const content = Buffer.from(document.original_filename);
      writeFileSync(pathOf(document.local_path), encryption().encryptBufferData(content, key()));
      setStatus(document, "active");
      records().ensureSyncRecordsForReactivation(document.doc_uuid);
    }),

  /** Tries every document. `missing` is what the drive says that it lacks. */
  async openDocuments(): Promise<Record<"opened" | "closed" | "missing", string[]>> {
    const opened: string[] = [];
    const closed: string[] = [];
    for (const { doc_uuid, local_path, original_filename: name } of listDocuments("active")) {
      const { success } = await DocumentPrefetchService.getInstance().ensureLocal(doc_uuid);
      (success && holds(local_path, name) ? opened : closed).push(name);
    }
    const [drive] = BackupStatusService.getInstance().getOverallSyncStatus().emails;
    return { opened, closed, missing: drive?.missingDocuments ?? [] };
  },
};

function inVault(change: () => void): boolean {
  if (!AppModeService.getInstance().canWrite()) return false;
  DatabaseService.getInstance().getDatabase().transaction(change)();
  return true;
}

function listDocuments(status: DocumentRow["status"]): DocumentRow[] {
  return DatabaseService.getInstance()
    .getDatabase()
    .prepare("SELECT * FROM documents WHERE status = ? ORDER BY updated_at, id")
    .all(status) as DocumentRow[];
}

function setStatus({ id }: DocumentRow, status: DocumentRow["status"]): void {
  DatabaseService.getInstance()
    .getDatabase()
    .prepare("UPDATE documents SET status = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?")
    .run(status, id);
}

function holds(localPath: string, name: string): boolean {
  try {
    const content = encryption().decryptBufferData(readFileSync(pathOf(localPath)), key());
    return content.toString() === name;
  } catch {
    return false;
  }
}

const pathOf = (localPath: string) => documentFilePath(localPath) as string;

function key(): Buffer {
  return SessionManager.getInstance().getBackupKeys().bek as Buffer;
}
