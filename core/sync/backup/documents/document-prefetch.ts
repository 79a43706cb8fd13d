/**
 * Brings documents to this computer whose files are only in the family's drives: all of them in the
 * background once the vault can be changed, and a single one when the user opens it. The primary
 * account's Drive comes first, another one helps out with what it lacks.
 */
import { logger } from "../../../app/log";
import { messageOf } from "../../../app/refusal";
import { DatabaseService } from "../../../store/database";
import { type EmailAccountRecord, EmailRepository } from "../../../store/email-accounts";
import type { OpenDrive } from "../../cloud/cloud-vault";
import { closeDrive, openDrive } from "../../cloud/primary-drive";
import {
  documentFilePath,
  hasDocumentFile,
  hasWholeDocument,
  isDocument,
  storeDocumentFile,
} from "./document-files";
import { DocumentSyncRepository, type FetchableDocument } from "./document-sync";

export type FetchResult = { success: true } | { success: false; error: string };

const NOT_FOUND: FetchResult = { success: false, error: "File not found" };

export class DocumentPrefetchService {
  private static instance: DocumentPrefetchService | null = null;
  private readonly documents = new DocumentSyncRepository();
  /** Raised by each start and stop; a pass ends when it is no longer the one it began under. */
  private generation = 0;

  static getInstance(): DocumentPrefetchService {
    DocumentPrefetchService.instance ??= new DocumentPrefetchService();
    return DocumentPrefetchService.instance;
  }

  start(): void {
    const generation = ++this.generation;
    this.run(generation).catch((error) =>
      logger.error("DocumentPrefetchService: Background fill failed", error),
    );
  }

  /** A download that is under way is still finished. */
  stop(): void {
    this.generation++;
  }

  /** Fetches one document whose file is missing or damaged here. */
  async ensureLocal(docUuid: string): Promise<FetchResult> {
    if (hasWholeDocument(`${docUuid}.enc`)) return { success: true };
    if (!databaseIsOpen()) return NOT_FOUND;
    let answer = NOT_FOUND;
    try {
      for (const account of listDrives()) {
        const document = this.documents
          .listActiveDocumentsOnDrive(account.id)
          .find((candidate) => candidate.docUuid === docUuid);
        if (!document || !documentFilePath(document.localPath)) continue;
        if (hasWholeDocument(document.localPath)) return { success: true };
        const fetched = await this.fetchFrom(account, [document]);
        if (fetched.success) return fetched;
        if (answer === NOT_FOUND) answer = fetched;
      }
      return answer;
    } catch (error) {
      logger.error("DocumentPrefetchService: Failed to fetch a document", docUuid, error);
      return NOT_FOUND;
    }
  }

  private async run(generation: number): Promise<void> {
    const isWanted = () => generation === this.generation && databaseIsOpen();
    for (const account of isWanted() ? listDrives() : []) {
      if (!isWanted()) return;
      const missing = this.listMissingLocalFiles(account);
      if (missing.length > 0) await this.fetchFrom(account, missing, isWanted);
    }
  }

  /** Answers how the last one went. */
  private async fetchFrom(
    account: EmailAccountRecord,
    documents: FetchableDocument[],
    isWanted = () => true,
  ): Promise<FetchResult> {
    let answer = NOT_FOUND;
    const drive = await connectDrive(account);
    if (!drive) return answer;
    try {
      for (const document of documents) {
        if (!isWanted()) break;
        answer = await writeCloudFileToLocalPath(document, drive);
        if (answer.success) continue;
        logger.warn(
          "DocumentPrefetchService: A document was not fetched",
          document.docUuid,
          answer.error,
        );
      }
    } finally {
      closeDrive(drive);
    }
    return answer;
  }

  private listMissingLocalFiles({ id }: EmailAccountRecord): FetchableDocument[] {
    try {
      return this.documents
        .listActiveDocumentsOnDrive(id)
        .filter(({ localPath }) => documentFilePath(localPath) && !hasDocumentFile(localPath));
    } catch (error) {
      logger.error("DocumentPrefetchService: Failed to list missing documents", error);
      return [];
    }
  }
}

function databaseIsOpen(): boolean {
  return DatabaseService.getInstance().isOpen();
}

/** The primary account's drive first. */
function listDrives(): EmailAccountRecord[] {
  const emails = new EmailRepository();
  const primary = emails.getMasterAccountEmail();
  const others = emails.getAllEmailsWithBackupEnabled().filter(({ id }) => id !== primary?.id);
  return primary ? [primary, ...others] : others;
}

/** Null when the drive can't be reached. The caller cleans up. */
async function connectDrive(account: EmailAccountRecord): Promise<OpenDrive | null> {
  try {
    return await openDrive(account);
  } catch (error) {
    logger.error("DocumentPrefetchService: A drive is unavailable", account.email, error);
    return null;
  }
}

async function writeCloudFileToLocalPath(
  document: FetchableDocument,
  { storage, email, clients }: OpenDrive,
): Promise<FetchResult> {
  const path = documentFilePath(document.localPath);
  if (!path) return { success: false, error: "Document local path is not a vault file name" };
  if (hasWholeDocument(document.localPath)) return { success: true };

  const downloaded = await storage.downloadBackup(email, document.cloudFileId, clients);
  const failure = "Document download failed";
  if (!downloaded.success) return { success: false, error: downloaded.error || failure };
  // A damaged or exchanged one would stand in the way of every later try.
  if (!isDocument(downloaded.data, document)) return { success: false, error: failure };
  try {
    storeDocumentFile(path, downloaded.data);
    return { success: true };
  } catch (error) {
    logger.error("DocumentPrefetchService: Failed to store a document", error);
    return { success: false, error: messageOf(error, failure) };
  }
}
