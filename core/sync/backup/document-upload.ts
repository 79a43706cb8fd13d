/** Carries the vault's documents to one drive, and takes the removed ones off it. */
import { readFile } from "node:fs/promises";
import { SecureWipeService } from "../../security/secure-memory";
import { SessionManager } from "../../security/session";
import { EncryptionService } from "../../store/encryption";
import { type BackupRun, BackupRunEnded } from "../backup-run";
import type { OpenDrive } from "../cloud-vault";
import type { WriteOptions } from "../google/drive-store";
import { documentFilePath, hasDocumentFile } from "./document-files";
import {
  type DocumentSyncItem,
  DocumentSyncRepository,
  DocumentSyncService,
} from "./document-sync";
import { sentenceOf } from "./failure-sentence";

/** A drive, open for one run. */
export interface RunDrive extends OpenDrive {
  emailId: number;
  run: BackupRun;
  writing: WriteOptions;
}

export interface DocumentStep {
  doneCount: number;
  failedCount: number;
  /** The sentence of the first failure; null when every document is done. */
  error: string | null;
}

/** One after the other; one that fails doesn't keep back the next. */
export async function uploadDocumentsToEmail(
  drive: RunDrive,
  items: DocumentSyncItem[],
): Promise<DocumentStep> {
  return forEachDocument(drive, items, async (item) => {
    const { localPath, documentUuid } = item;
    if (!localPath) throw new Error("Document local path not available");
    const path = documentFilePath(localPath);
    if (!path || !hasDocumentFile(localPath))
      throw new Error(`Document file not found: ${localPath}`);
    const content = await readFile(path);
    if (!isWhole(content))
      throw new Error(`"${item.originalFilename || localPath}" is damaged on this computer`);
    const sent = await drive.storage.uploadBackup(
      drive.email,
      content,
      item.cloudFileId,
      documentObjectName(item.originalFilename, localPath),
      drive.clients,
      drive.writing,
    );
    if (!sent.success) throw new Error(sent.error || "Document upload failed");
    return () =>
      DocumentSyncService.getInstance().updateUploadSyncSuccess(
        documentUuid,
        drive.emailId,
        sent.fileId,
      );
  });
}

/**
 * A damaged file must neither pass for a backup nor take the place of a sound one. After a password
 * reset nobody is signed in yet, and there is no key to tell by.
 */
function isWhole(sealed: Buffer): boolean {
  const { bek, ebk } = SessionManager.getInstance().getBackupKeys();
  try {
    if (bek) EncryptionService.getInstance().decryptBufferData(sealed, bek).fill(0);
    return true;
  } catch {
    return false;
  } finally {
    SecureWipeService.getInstance().wipeMultiple(bek, ebk);
  }
}

export async function deleteDocumentsFromEmail(
  drive: RunDrive,
  items: DocumentSyncItem[],
): Promise<DocumentStep> {
  const documents = new DocumentSyncRepository();
  // The user may have added one again while the run was busy with the files before.
  const isStillRemoved = (item: DocumentSyncItem) => !documents.isDocumentActive(item.documentId);
  return forEachDocument(
    drive,
    items,
    async ({ documentUuid, cloudFileId }) => {
      if (!cloudFileId) throw new Error("Cloud file ID not available for deletion");
      const deleted = await drive.storage.deleteBackup(
        drive.email,
        cloudFileId,
        drive.clients,
        drive.writing,
      );
      if (!deleted.success) throw new Error(deleted.error || "Document deletion failed");
      return () =>
        DocumentSyncService.getInstance().updateDeletionSyncSuccess(documentUuid, drive.emailId);
    },
    isStillRemoved,
  );
}

/** `work` answers what is to be recorded; once the run is over, nothing is. */
async function forEachDocument(
  drive: RunDrive,
  items: DocumentSyncItem[],
  work: (item: DocumentSyncItem) => Promise<() => void>,
  isWanted: (item: DocumentSyncItem) => boolean = () => true,
): Promise<DocumentStep> {
  const step: DocumentStep = { doneCount: 0, failedCount: 0, error: null };
  const stopWhenOver = () => {
    if (drive.run.isOver()) throw new BackupRunEnded();
  };
  for (const item of items) {
    stopWhenOver();
    if (!isWanted(item)) continue;
    try {
      const record = await work(item);
      stopWhenOver();
      record();
      step.doneCount++;
    } catch (error) {
      stopWhenOver();
      const message = sentenceOf(error);
      DocumentSyncService.getInstance().updateSyncFailure(
        item.documentUuid,
        drive.emailId,
        message,
      );
      step.failedCount++;
      step.error ??= message;
    }
  }
  return step;
}

/** Names need not be unique: the records hold each object's id. */
function documentObjectName(originalFilename: string | null, localPath: string): string {
  return (originalFilename || localPath).replace(/[\\/:*?"<>|]/g, "_") || localPath;
}
