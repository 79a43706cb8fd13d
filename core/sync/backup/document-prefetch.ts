/**
 * Brings documents to this computer whose files are only in the primary account's Drive: all of
 * them in the background after sign-in, and a single one when the user opens it.
 */
import { logger } from "../../app/log";
import { DatabaseService } from "../../store/database";
import type { OpenDrive } from "../cloud-vault";
import { EmailRepository } from "../google/email-accounts";
import { closeDrive, openDrive } from "../primary-drive";
import { documentFilePath, hasDocumentFile, storeDocumentFile } from "./document-files";
import { DocumentSyncRepository, type PrimaryDriveDocument } from "./document-sync";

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

  /** Fetches one document whose file is missing here. */
  async ensureLocal(docUuid: string): Promise<FetchResult> {
    if (hasDocumentFile(`${docUuid}.enc`)) return { success: true };
    if (!databaseIsOpen()) return NOT_FOUND;
    let drive: OpenDrive | null = null;
    try {
      const document = this.documents
        .listActiveDocumentsForPrimaryDrive()
        .find((candidate) => candidate.docUuid === docUuid);
      if (!document || !documentFilePath(document.localPath)) return NOT_FOUND;
      if (hasDocumentFile(document.localPath)) return { success: true };
      drive = await connectPrimaryDrive();
      return drive ? await writeCloudFileToLocalPath(document, drive) : NOT_FOUND;
    } catch (error) {
      logger.error("DocumentPrefetchService: Failed to fetch a document", docUuid, error);
      return NOT_FOUND;
    } finally {
      if (drive) closeDrive(drive);
    }
  }

  private async run(generation: number): Promise<void> {
    const isWanted = () => generation === this.generation && databaseIsOpen();
    const missing = isWanted() ? this.listMissingLocalFiles() : [];
    if (missing.length === 0) return;
    const drive = await connectPrimaryDrive();
    if (!drive) {
      logger.debug("DocumentPrefetchService: No primary account — skipping fill");
      return;
    }
    try {
      for (const document of missing) {
        if (!isWanted()) return;
        const fetched = await writeCloudFileToLocalPath(document, drive);
        if (!fetched.success) {
          logger.warn(
            "DocumentPrefetchService: A document was not fetched",
            document.docUuid,
            fetched.error,
          );
        }
      }
    } catch (error) {
      logger.error("DocumentPrefetchService: Primary drive fill failed", error);
    } finally {
      closeDrive(drive);
    }
  }

  private listMissingLocalFiles(): PrimaryDriveDocument[] {
    try {
      return this.documents
        .listActiveDocumentsForPrimaryDrive()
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

/** Null when there is no primary account or its Drive can't be reached. The caller cleans up. */
async function connectPrimaryDrive(): Promise<OpenDrive | null> {
  try {
    const account = new EmailRepository().getMasterAccountEmail();
    const email = account?.email.trim();
    const provider = account?.provider.trim();
    return email && provider ? await openDrive({ email, provider }) : null;
  } catch (error) {
    logger.error("DocumentPrefetchService: Primary drive provider unavailable", error);
    return null;
  }
}

async function writeCloudFileToLocalPath(
  document: PrimaryDriveDocument,
  { storage, email, clients }: OpenDrive,
): Promise<FetchResult> {
  const cloudFileId = document.cloudFileId.trim();
  if (!document.localPath.trim() || !cloudFileId) {
    return { success: false, error: "Document download is missing a path, file id, or email" };
  }
  const path = documentFilePath(document.localPath);
  if (!path) return { success: false, error: "Document local path is not a vault file name" };
  if (hasDocumentFile(document.localPath)) return { success: true };

  const downloaded = await storage.downloadBackup(email, cloudFileId, clients);
  const failure = "Document download failed";
  if (!downloaded.success) return { success: false, error: downloaded.error || failure };
  if (downloaded.data.length === 0) return { success: false, error: failure };
  try {
    storeDocumentFile(path, downloaded.data);
    return { success: true };
  } catch (error) {
    logger.error("DocumentPrefetchService: Failed to store a document", error);
    return { success: false, error: (error instanceof Error && error.message) || failure };
  }
}
