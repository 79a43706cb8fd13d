/** Carries the vault's documents to one drive, and takes the removed ones off it. */
import { readFile } from "node:fs/promises";
import type { OpenDrive } from "../../cloud/cloud-vault";
import type { WriteOptions } from "../../google/drive-store";
import { type BackupRun, BackupRunEnded } from "../backup-run";
import { backupSentenceOf } from "../database-backup";
import { documentFilePath, hasDocumentFile, isWholeDocument } from "./document-files";
import {
  type DocumentSyncItem,
  DocumentSyncRepository,
  DocumentSyncService,
} from "./document-sync";
import { addressOfUpload, keepUpload } from "./unfinished-uploads";

/** A drive, open for one run. */
export interface RunDrive extends OpenDrive {
  emailId: number;
  run: BackupRun;
  writing: WriteOptions;
}

export interface DocumentStep {
  doneCount: number;
  failedCount: number;
  /** The sentence of the first failure; null when there was none. */
  error: string | null;
}

// --- what there is to send -----------------------------------------------------------------------

/**
 * A document whose file is not on this computer is no failure of it: the record stays pending until
 * the file has been fetched, or the computer that has it sends it.
 */
export function listDocumentsToSend(emailId: number, everyOne = false): DocumentSyncItem[] {
  const records = DocumentSyncService.getInstance();
  const pending = records.getPendingSyncs(emailId);
  // There may not be time for all of them.
  const others = everyOne
    ? records.getActiveDocumentSyncs(emailId).filter(({ status }) => status === "success")
    : [];
  return [...pending, ...others].filter(
    ({ documentStatus, localPath }) => documentStatus === "active" && hasDocumentFile(localPath),
  );
}

// --- sending -------------------------------------------------------------------------------------

/** One after the other; one that fails doesn't keep back the next. */
export async function uploadDocumentsToEmail(
  drive: RunDrive,
  items: DocumentSyncItem[],
): Promise<DocumentStep> {
  drive.run.documentTime.begin();
  return forEachDocument(drive, items, isActive, async (item) => {
    const { localPath, documentUuid } = item;
    const path = documentFilePath(localPath);
    if (!path || !hasDocumentFile(localPath))
      throw new Error(`Document file not found: ${localPath}`);
    const content = await readFile(path);
    // It must neither pass for a backup nor take the place of a sound one.
    if (!isWholeDocument(content))
      throw new Error(`"${item.originalFilename || localPath}" is damaged on this computer`);
    const fileId = await sendWhileThereIsTime(drive, item, content);
    if (!fileId) return null;
    return () =>
      DocumentSyncService.getInstance().updateUploadSyncSuccess(
        documentUuid,
        drive.emailId,
        fileId,
      );
  });
}

/** Null when the time is up. */
async function sendWhileThereIsTime(
  drive: RunDrive,
  item: DocumentSyncItem,
  content: Buffer,
): Promise<string | null> {
  const { isUp, signal } = drive.run.documentTime;
  if (signal.aborted) return null;
  const { storage, email, clients, writing } = drive;
  const { cloudFileId, originalFilename, localPath } = item;
  const upload = [email, cloudFileId, sealOf(content)].join(" ");
  const begun = addressOfUpload(upload);
  const progress = { address: begun };
  const beforeEachTry = async () => {
    await writing.beforeEachTry?.();
    signal.throwIfAborted();
  };
  const name = documentObjectName(originalFilename, localPath ?? "");
  const options = { beforeEachTry, signal, progress };
  const sending = storage.uploadBackup(email, content, cloudFileId, name, clients, options);
  // It may be waiting for its next try, or for an answer that never comes.
  const sent = await Promise.race([sending, isUp]);
  const isBrokenOff = !sent || (!sent.success && sent.status === undefined);
  keepUpload(upload, isBrokenOff ? progress.address : null);
  if (!sent) return null;
  if (!sent.success) {
    if (signal.aborted) return null;
    throw new Error(sent.error || "Document upload failed");
  }
  // One that had come to its end before it was broken off may have been deleted since.
  const file = begun ? await storage.getFileInfo(email, sent.fileId, clients) : { exists: true };
  return file.exists ? sent.fileId : sendWhileThereIsTime(drive, item, content);
}

/** The nonce and the tag: no two sealed files have the same. */
function sealOf(sealed: Buffer): string {
  return Buffer.concat([sealed.subarray(0, 12), sealed.subarray(-16)]).toString("base64");
}

// --- deleting ------------------------------------------------------------------------------------

export async function deleteDocumentsFromEmail(
  drive: RunDrive,
  items: DocumentSyncItem[],
): Promise<DocumentStep> {
  // The user may have added one again while the run was busy with the files before.
  const isStillRemoved = (item: DocumentSyncItem) => !isActive(item);
  return forEachDocument(drive, items, isStillRemoved, async ({ documentUuid, cloudFileId }) => {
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
  });
}

// --- both ----------------------------------------------------------------------------------------

function isActive({ documentId }: DocumentSyncItem): boolean {
  return new DocumentSyncRepository().isDocumentActive(documentId);
}

/** `work` answers what is to be recorded, which comes too late once the run is over; null ends the step. */
async function forEachDocument(
  drive: RunDrive,
  items: DocumentSyncItem[],
  isWanted: (item: DocumentSyncItem) => boolean,
  work: (item: DocumentSyncItem) => Promise<(() => void) | null>,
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
      if (!record) break;
      record();
      step.doneCount++;
    } catch (error) {
      stopWhenOver();
      const message = backupSentenceOf(error);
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
