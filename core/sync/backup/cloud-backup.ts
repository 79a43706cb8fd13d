/**
 * Carries one backup run to the drives. All drives are served at once, each in a fixed order: the
 * image, its metadata bundle, the device board, the documents, and last the removed documents.
 */
import { CLOUD_METADATA_FILENAME } from "../../../common/cloud-objects";
import { ConfigService } from "../../app/config";
import { logger } from "../../app/log";
import { isoNow } from "../../platform/now";
import { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";
import { sealOfFile } from "../../store/sealed-bytes";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { type CloudVault, findCloudVault, replaceFile } from "../cloud/cloud-vault";
import { announceSyncEnd, announceSyncStart } from "../cloud/drive-events";
import { type CloudMetadataBundle, withImage } from "../cloud/metadata-bundle";
import { closeDrive, openDrive } from "../cloud/primary-drive";
import { type BackupRun, BackupRunEnded } from "./backup-run";
import {
  type BackupStatusFields,
  BackupStatusRepository,
  type BackupStatusRow,
  BackupStatusService,
} from "./backup-status";
import {
  backupSentenceOf,
  type DatabaseBackupResult,
  DatabaseBackupService,
} from "./database-backup";
import { type BoardContent, readBoardContent, uploadSyncStateFile } from "./device-board";
import { type DocumentSyncItem, DocumentSyncService } from "./documents/document-sync";
import {
  type DocumentStep,
  deleteDocumentsFromEmail,
  listDocumentsToSend,
  type RunDrive,
  uploadDocumentsToEmail,
} from "./documents/document-upload";
import { ImageUpload } from "./image-upload";

/** What one drive needs of a run. */
export interface EmailUploadPlan {
  id: number;
  email: string;
  provider: string;
  is_master_account: boolean;
  needsDbUpload: boolean;
  needsMetadataUpload: boolean;
  needsDocumentUpload: boolean;
  needsDocumentDelete: boolean;
  /** Only the primary account's drive has the device board. */
  needsSyncStateUpload: boolean;
  /** Every active document, not only the pending ones. */
  forceDocumentReupload: boolean;
}

/** A step's fields are there when it was asked for; a step that wasn't reached counts as failed. */
export interface EmailUploadResult {
  emailId: number;
  email: string;
  provider: string;
  success: boolean;
  error?: string;
  /** The run had to stop: the edit lock or the session was lost. */
  ended?: true;
  dbSuccess?: boolean;
  dbFileId?: string | null;
  dbError?: string;
  metadataSuccess?: boolean;
  metadataFileId?: string | null;
  metadataError?: string;
  documentUploadSuccess?: boolean;
  documentUploadSuccessCount?: number;
  documentUploadFailedCount?: number;
  documentUploadError?: string;
  documentDeleteSuccess?: boolean;
  documentDeleteSuccessCount?: number;
  documentDeleteFailedCount?: number;
  documentDeleteError?: string;
}

export interface UploadOptions {
  run: BackupRun;
  /** The keys are those of the recovery session. */
  afterPasswordReset?: boolean;
}

interface ImageToSend {
  path: string;
  version: number;
  time: string;
}

export class CloudBackupService {
  private static instance: CloudBackupService | null = null;

  static getInstance(): CloudBackupService {
    CloudBackupService.instance ??= new CloudBackupService();
    return CloudBackupService.instance;
  }

  /** Answers one result per plan, in their order. */
  async uploadBackupToEmails(
    plans: EmailUploadPlan[],
    backup: DatabaseBackupResult,
    version: number,
    time: string,
    options: UploadOptions,
  ): Promise<EmailUploadResult[]> {
    const path = backup.databasePath;
    if (!path) throw new Error("Database backup file path is required for cloud upload");
    const image = { path, version, time };
    const upload = (plan: EmailUploadPlan, primaryDone?: Promise<unknown>) =>
      new DriveUpload(plan, image, options, primaryDone).carryOut();
    const primary = plans.find((plan) => plan.is_master_account);
    const primaryDone = primary && upload(primary);
    const results = await Promise.all(
      plans.map((plan) => (plan === primary && primaryDone) || upload(plan, primaryDone)),
    );
    if (!options.run.isOver()) finishPostUpdateRefresh(results);
    return results;
  }
}

/**
 * After an application update every drive gets a new bundle, in one run that reaches them all. A run
 * for a single drive doesn't count.
 */
function finishPostUpdateRefresh(results: EmailUploadResult[]): void {
  const config = ConfigService.getInstance();
  if (!config.needsPostUpdateMetadataSync()) return;
  const refreshed = new Set(
    results.filter(({ metadataSuccess }) => metadataSuccess).map(({ emailId }) => emailId),
  );
  const missing = new EmailRepository()
    .getAllEmailsWithBackupEnabled()
    .filter(({ id }) => !refreshed.has(id));
  if (missing.length === 0) {
    config.setMetadataSyncCompleted(true);
    return;
  }
  const drives = missing.map(({ email }) => email);
  logger.warn("CloudBackupService: Drives still without this version's metadata", drives);
}

/** What the vault and the session have to say while one drive is written to. */
interface PreparedRest {
  row: BackupStatusRow | undefined;
  /** It still names no image. */
  bundle: CloudMetadataBundle;
  board: BoardContent;
}

/** The work on one drive in one run. */
class DriveUpload {
  private readonly status = BackupStatusService.getInstance();
  private readonly rows = new BackupStatusRepository();
  private readonly knowledge = CloudKnowledge.getInstance();
  private readonly startedAt = isoNow();
  private readonly result: EmailUploadResult;
  /** What the drive held before this run. */
  private vault: CloudVault | null = null;
  /** There once the session has ended; until then everything is read when its turn comes. */
  private prepared: PreparedRest | null = null;
  private imageUpload: ImageUpload | null = null;
  /**
   * What is to be recorded of the vault once all of it is there. The ids of new files raise the data
   * version, and what is still on its way would be outdated.
   */
  private steps: BackupStatusFields | null = null;

  constructor(
    private readonly plan: EmailUploadPlan,
    private readonly image: ImageToSend,
    private readonly options: UploadOptions,
    /** The same run's work on the primary drive, where this is another one. */
    private readonly primaryDone?: Promise<unknown>,
  ) {
    const { id, email, provider } = plan;
    this.result = {
      emailId: id,
      email,
      provider,
      success: false,
      ...(plan.needsDocumentUpload && documentFields("Upload", NOTHING_DONE)),
      ...(plan.needsDocumentDelete && documentFields("Delete", NOTHING_DONE)),
    };
  }

  /** Never rejects. */
  async carryOut(): Promise<EmailUploadResult> {
    this.emitSyncStart();
    try {
      if (this.asksForNothing()) {
        logger.warn("CloudBackupService: Nothing to do for", this.plan.email);
        this.result.success = true;
      } else {
        await this.work();
      }
    } catch (error) {
      // Whatever it was, without a session or the lock it is no fault of the drive.
      const hasEnded = this.options.run.isOver();
      this.result.error = backupSentenceOf(hasEnded ? new BackupRunEnded() : error);
      if (hasEnded) this.result.ended = true;
      logger.error("CloudBackupService: Backup failed for", this.plan.email, error);
    }
    this.emitSyncComplete();
    return this.result;
  }

  private asksForNothing(): boolean {
    const { plan } = this;
    return !(
      plan.needsDbUpload ||
      plan.needsMetadataUpload ||
      plan.needsDocumentUpload ||
      plan.needsDocumentDelete ||
      plan.needsSyncStateUpload
    );
  }

  private async work(): Promise<void> {
    const removed = this.plan.needsDocumentDelete ? this.listRemovedDocuments() : [];
    const drive = await this.openDrive();
    try {
      // The documents can take minutes, and what was typed must not wait for them. Besides, the
      // bundle tells others who use this drive whose files these are.
      await this.uploadVault(drive);
      // The rest needs the vault open: the session may have ended meanwhile.
      if (this.prepared) {
        this.result.success = true;
        return;
      }
      const documentError = await this.uploadDocuments(drive);
      await this.deleteRemovedDocuments(drive, removed);
      if (documentError) throw this.documentFailure(documentError);
      this.result.success = true;
      this.result.dbFileId ??= null;
      this.result.metadataFileId ??= null;
    } finally {
      closeDrive(drive);
    }
  }

  private async openDrive(): Promise<RunDrive> {
    const { plan } = this;
    const { run } = this.options;
    try {
      const writing = { beforeEachTry: () => run.beforeWrite(plan) };
      return { ...(await openDrive(plan)), emailId: plan.id, run, writing };
    } catch (error) {
      if (plan.needsDbUpload) Object.assign(this.result, { dbSuccess: false, dbFileId: null });
      if (plan.needsMetadataUpload) {
        Object.assign(this.result, { metadataSuccess: false, metadataFileId: null });
      }
      this.record({ ...this.lastSync(backupSentenceOf(error)) });
      throw error;
    }
  }

  // --- documents ---------------------------------------------------------------------------------

  /**
   * Those whose removal is part of the image that is being sent. One removed later is still in the
   * cloud's copy of the vault, and waits for the next run.
   */
  private listRemovedDocuments(): DocumentSyncItem[] {
    if (DatabaseService.getInstance().getCurrentVersion() > this.image.version) return [];
    return DocumentSyncService.getInstance()
      .getPendingSyncs(this.plan.id)
      .filter((item) => item.documentStatus === "deleted" && item.cloudFileId)
      .filter(hasDocument);
  }

  /** Answers the first failure. One document that fails doesn't keep the rest of the work back. */
  private async uploadDocuments(drive: RunDrive): Promise<string | null> {
    if (!this.plan.needsDocumentUpload) return null;
    const { id, forceDocumentReupload } = this.plan;
    const items = listDocumentsToSend(id, forceDocumentReupload);
    const step = await uploadDocumentsToEmail(drive, items);
    Object.assign(this.result, documentFields("Upload", step));
    this.recordDocumentStep(step.error);
    return step.error;
  }

  /**
   * Only when the board tells of the removal: until then another computer may go on with the vault
   * as it was before, and count on these objects, whatever drive they are on.
   */
  private async deleteRemovedDocuments(drive: RunDrive, items: DocumentSyncItem[]): Promise<void> {
    if (!this.plan.needsDocumentDelete) return;
    await this.primaryDone;
    if (!this.knowledge.primaryHasVersion(this.image.version)) return;
    const step = await deleteDocumentsFromEmail(drive, items);
    Object.assign(this.result, documentFields("Delete", step));
    this.recordDocumentStep(step.error);
    if (step.error) throw new Error(step.error);
  }

  private recordDocumentStep(error: string | null): void {
    this.record({
      documentSyncStatus: error ? "failure" : "success",
      documentSyncError: error,
      documentLastSyncedAt: this.startedAt,
      ...this.lastSync(error),
    });
  }

  /** The steps after it have written their success over it. */
  private documentFailure(message: string): Error {
    this.recordDocumentStep(message);
    return new Error(message);
  }

  // --- the image and its bundle ------------------------------------------------------------------

  private async uploadVault(drive: RunDrive): Promise<void> {
    const { plan, image, options } = this;
    const { run, afterPasswordReset } = options;
    const owner = new EmailRepository().getMasterAccountEmail()?.email ?? plan.email;
    if (plan.is_master_account && plan.needsSyncStateUpload && !afterPasswordReset) {
      const prepareRest = () => this.prepareRest(drive, owner);
      run.vaultOnItsWay = { version: image.version, prepareRest };
    }
    this.steps = {};
    try {
      await this.uploadImageAndMetadata(drive, owner);
      await this.uploadBoard(drive);
    } finally {
      if (plan.is_master_account) run.vaultOnItsWay = null;
      const { steps } = this;
      this.steps = null;
      this.record(steps);
    }
  }

  private prepareRest(drive: RunDrive, owner: string): void {
    this.prepared ??= {
      row: this.readRow(),
      bundle: this.makeBundle("", owner),
      board: readBoardContent(),
    };
    // The application may end before it is there.
    this.imageUpload?.keepProgress();
    // Nobody will note what comes of it, and the next session would show an earlier failure.
    this.write({ lastSyncStatus: null, lastSyncError: null });
    drive.clients.leaveSession();
  }

  private readRow(): BackupStatusRow | undefined {
    return this.prepared ? this.prepared.row : this.rows.getByEmailId(this.plan.id);
  }

  private async uploadImageAndMetadata(drive: RunDrive, owner: string): Promise<void> {
    const { plan } = this;
    if (!plan.needsDbUpload && !plan.needsMetadataUpload) return;
    if (plan.needsDbUpload) {
      await this.step("db", async () => {
        this.vault = await findCloudVault(drive, owner);
        return this.uploadDatabaseFile(drive);
      });
    }
    const imageId = this.result.dbFileId ?? null;
    // A bundle that names another image would bring an old vault back on the next computer.
    if (plan.needsMetadataUpload || imageId !== this.vault?.imageFileId) {
      await this.step("metadata", () => this.uploadMetadataFile(drive, imageId, owner));
    }
  }

  private async uploadDatabaseFile(drive: RunDrive): Promise<string> {
    const named = this.vault?.imageFileId ?? null;
    await this.refuseOthersImage(named);
    const existing = this.knowledge.imageToOverwrite(drive.email, named);
    this.knowledge.imageIsBeingSent(sealOfFile(this.image.path));
    this.imageUpload = new ImageUpload(drive, this.image.path, existing);
    const signal = this.options.run.transferTo(this.plan);
    const sent = await this.imageUpload.send({ ...drive.writing, signal });
    if (!sent.success) throw new Error(sent.error || "Database upload failed");
    this.stopWhenOver();
    this.knowledge.imageSent(drive.email, sent.fileId);
    return sent.fileId;
  }

  /** Whoever takes the lock over sends a new image, so one that isn't known here is newer. */
  private async refuseOthersImage(named: string | null): Promise<void> {
    const { run } = this.options;
    await run.beforeWrite(this.plan);
    const own = this.readRow()?.db_cloud_file_id;
    if (run.isLockUnknown && named && named !== own) {
      throw new Error("Couldn't check which device is editing");
    }
  }

  private async uploadMetadataFile(
    drive: RunDrive,
    imageFileId: string | null,
    owner: string,
  ): Promise<string> {
    if (!imageFileId) {
      throw new Error("Database must be uploaded before metadata (missing DB fileId)");
    }
    const bundle = this.makeBundle(imageFileId, owner);
    // A bundle whose image is gone is overwritten too, and not left beside the new one.
    const existing = this.vault?.bundleFileId ?? this.readRow()?.metadata_cloud_file_id;
    const content = Buffer.from(JSON.stringify(bundle, null, 2), "utf8");
    const name = CLOUD_METADATA_FILENAME;
    const { storage, email, clients, writing } = drive;
    const isReplaced = this.knowledge.replacesBundle(email);
    const sent = isReplaced
      ? await replaceFile(drive, name, content, existing, writing)
      : await storage.uploadBackup(email, content, existing, name, clients, writing);
    if (!sent.success) throw new Error(sent.error || "Metadata upload failed");
    this.stopWhenOver();
    this.knowledge.bundleSent(drive.email);
    if (isReplaced) await this.deleteReplacedImage(drive, imageFileId);
    return sent.fileId;
  }

  private makeBundle(imageFileId: string, owner: string): CloudMetadataBundle {
    if (this.prepared) return withImage(this.prepared.bundle, imageFileId);
    const { afterPasswordReset, run } = this.options;
    const backups = DatabaseBackupService.getInstance();
    const made = afterPasswordReset
      ? backups.createMetadataBundleInMemoryAfterPasswordReset(imageFileId, owner)
      : backups.createMetadataBundleInMemory(imageFileId, owner, run);
    if (made.success) return made.bundle;
    throw new Error(made.error || "Failed to generate metadata bundle in memory");
  }

  /** Each take-over would leave one behind, until the account is full. */
  private async deleteReplacedImage(drive: RunDrive, newImageId: string): Promise<void> {
    const old = this.vault?.imageFileId;
    if (!old || old === newImageId) return;
    const { storage, email, clients, writing } = drive;
    const deleted = await storage.deleteBackup(email, old, clients, writing);
    if (!deleted.success) logger.warn("CloudBackupService: An old image stays", deleted.error);
  }

  /** Runs one of the two uploads, and keeps how it went in the result and in the drive's row. */
  private async step(name: "db" | "metadata", upload: () => Promise<string>): Promise<void> {
    try {
      const fileId = await upload();
      Object.assign(this.result, { [`${name}Success`]: true, [`${name}FileId`]: fileId });
      this.record({
        ...(name === "db" ? this.sentImage(fileId) : this.sentMetadata(fileId)),
        ...this.lastSync(null),
      });
    } catch (error) {
      this.stopWhenOver();
      const message = backupSentenceOf(error);
      Object.assign(this.result, {
        [`${name}Success`]: false,
        [`${name}FileId`]: null,
        [`${name}Error`]: message,
      });
      this.record({
        [`${name}SyncStatus`]: "failure",
        [`${name}SyncError`]: message,
        ...this.lastSync(message),
      });
      throw error;
    }
  }

  private sentImage(fileId: string): BackupStatusFields {
    return {
      latestBackupDbVersion: this.image.version,
      latestBackupDbPath: this.image.path,
      latestBackupDbAt: this.image.time,
      dbCloudFileId: fileId,
      dbSyncStatus: "success",
      dbSyncError: null,
      dbLastSyncedAt: this.startedAt,
    };
  }

  private sentMetadata(fileId: string): BackupStatusFields {
    return {
      metadataCloudFileId: fileId,
      metadataSyncStatus: "success",
      metadataSyncError: null,
      metadataLastSyncedAt: this.startedAt,
    };
  }

  // --- the device board --------------------------------------------------------------------------

  /** A failure doesn't spoil the backup: the next run writes the board again. */
  private async uploadBoard(drive: RunDrive): Promise<void> {
    if (!this.plan.needsSyncStateUpload) return;
    try {
      const fileId = await uploadSyncStateFile(drive, this.image.version, {
        writing: drive.writing,
        readContent: () => this.prepared?.board ?? readBoardContent(),
        confirm: () => this.options.run.confirm(),
      });
      this.stopWhenOver();
      this.record({ syncStateCloudFileId: fileId });
    } catch (error) {
      this.stopWhenOver();
      logger.warn("CloudBackupService: The device board was not written", error);
    }
  }

  // --- bookkeeping -------------------------------------------------------------------------------

  private stopWhenOver(): void {
    if (this.options.run.isOverFor(this.plan)) throw new BackupRunEnded();
  }

  private lastSync(error: string | null): BackupStatusFields {
    return {
      lastSyncAt: this.startedAt,
      lastSyncStatus: error ? "failure" : "success",
      lastSyncError: error,
    };
  }

  private record(fields: BackupStatusFields): void {
    if (this.options.run.isOver()) return;
    if (this.steps) Object.assign(this.steps, fields);
    else this.write(fields);
  }

  private write(fields: BackupStatusFields): void {
    try {
      this.rows.createOrUpdateStatus(this.plan.id, fields);
    } catch (error) {
      logger.error("CloudBackupService: Could not write the status row", this.plan.id, error);
    }
  }

  private emitSyncStart(): void {
    this.status.markEmailSyncing(this.plan.id);
    announceSyncStart(this.plan, this.startedAt);
  }

  private emitSyncComplete(): void {
    const { success, error = "Unknown error", dbFileId = null } = this.result;
    const outcome = success ? { success, fileId: dbFileId } : { success, error };
    announceSyncEnd(this.plan, outcome, this.startedAt);
    this.status.markEmailSyncComplete(this.plan.id);
  }
}

const NOTHING_DONE: DocumentStep & { notReached: true } = {
  doneCount: 0,
  failedCount: 0,
  error: null,
  notReached: true,
};

function documentFields(
  kind: "Upload" | "Delete",
  step: DocumentStep & { notReached?: true },
): Partial<EmailUploadResult> {
  return {
    [`document${kind}Success`]: !step.error && !step.notReached,
    [`document${kind}SuccessCount`]: step.doneCount,
    [`document${kind}FailedCount`]: step.failedCount,
    ...(step.error && { [`document${kind}Error`]: step.error }),
  };
}

function hasDocument(item: DocumentSyncItem): boolean {
  if (item.documentUuid) return true;
  logger.warn("CloudBackupService: A sync record without its document", item.documentId);
  return false;
}
