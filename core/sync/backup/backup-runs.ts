/**
 * Carries out one backup run: makes the vault's image, decides what each drive needs of it, and
 * folds what the upload reports into one result per drive.
 */
import type { BackupSyncResult, StepStatus } from "../../../common/records/backup";
import { ConfigService } from "../../app/config";
import { codeOfKept } from "../../app/kept-failures";
import { logger } from "../../app/log";
import { isoNow } from "../../platform/now";
import { DatabaseService } from "../../store/database";
import { type EmailAccountRecord, EmailRepository } from "../../store/email-accounts";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { announceSyncEnd, announceSyncStart } from "../cloud/drive-events";
import { type BackupRun, BackupRunEnded } from "./backup-run";
import { BackupStatusRepository, type BackupStatusRow, BackupStatusService } from "./backup-status";
import { CloudBackupService, type EmailUploadPlan, type EmailUploadResult } from "./cloud-backup";
import {
  backupSentenceOf,
  type DatabaseBackupResult,
  DatabaseBackupService,
} from "./database-backup";
import { DocumentSyncService } from "./documents/document-sync";
import { listDocumentsToSend } from "./documents/document-upload";

export type BackupDrive = Pick<
  EmailAccountRecord,
  "id" | "email" | "provider" | "is_master_account"
>;

export interface BackupRequest {
  /** Every connected backup drive when left out or empty. */
  emailIds?: number[];
  /** Sends image and metadata whether the drive needs them or not. */
  force?: boolean;
  forceDocumentReupload?: boolean;
}

interface Needs extends Omit<BackupRequest, "emailIds"> {
  withoutNewDocuments?: boolean;
}

interface SyncOptions extends Needs {
  run: BackupRun;
  afterPasswordReset?: boolean;
}

/** New file ids change the vault a little, so that it has to be sent once more; then it settles. */
const MOST_RECOVERY_PASSES = 3;

export class BackupSyncOrchestrator {
  private static instance: BackupSyncOrchestrator | null = null;

  private readonly emails = new EmailRepository();
  private readonly rows = new BackupStatusRepository();
  private readonly status = BackupStatusService.getInstance();

  static getInstance(): BackupSyncOrchestrator {
    BackupSyncOrchestrator.instance ??= new BackupSyncOrchestrator();
    return BackupSyncOrchestrator.instance;
  }

  /** One that was asked for may have been taken out of service since, and must stay empty then. */
  getEmailsToProcess(emailIds: number[] = []): BackupDrive[] {
    const drives = this.emails.getAllEmailsWithBackupEnabled();
    if (emailIds.length === 0) return drives;
    return [...new Set(emailIds)].flatMap((id) => {
      const drive = drives.find((drive) => drive.id === id);
      if (!drive) logger.warn("BackupSyncOrchestrator: No drive in service with id", id);
      return drive ?? [];
    });
  }

  /** Never rejects. Answers nothing when the edit lock turns out to be lost. */
  async syncBackupToCloud(
    run: BackupRun,
    { emailIds, force = false, forceDocumentReupload = false }: BackupRequest,
  ): Promise<BackupSyncResult[]> {
    const drives = this.getEmailsToProcess(emailIds);
    const idsBefore = this.fileIdsOf(drives);
    const results = await this.sendToDrives(drives, {
      run,
      force: force || ConfigService.getInstance().needsPostUpdateMetadataSync(),
      forceDocumentReupload,
    });
    if (run.isOver()) return results;
    const hasNewIds =
      this.fileIdsOf(drives) !== idsBefore ||
      results.some(({ documentUploadSuccessCount = 0 }) => documentUploadSuccessCount > 0);
    if (!hasNewIds) return results;

    // The ids of new files belong to the vault's data, and the image that was sent lacks them.
    const isGood = ({ id }: BackupDrive) =>
      results.some(({ emailId, status }) => emailId === id && status !== "error");
    const again = await this.sendToDrives(drives.filter(isGood), {
      run,
      withoutNewDocuments: true,
    });
    const sentAgain = again.filter(({ status }) => status !== "up_to_date");
    return results.map((result) =>
      together(
        result,
        sentAgain.find(({ emailId }) => emailId === result.emailId),
      ),
    );
  }

  private async sendToDrives(
    drives: BackupDrive[],
    options: SyncOptions,
  ): Promise<BackupSyncResult[]> {
    const { run } = options;
    try {
      // Checking and copying a large vault takes long, so that comes only when a drive needs it.
      const version = DatabaseService.getInstance().getCurrentVersion();
      if (!drives.some((drive) => this.planFor(drive, version, options))) {
        return drives.map((drive) => this.upToDate(drive, version));
      }
      await this.checkLock(run);
      run.hasImage = false;
      const image = await DatabaseBackupService.getInstance().createDatabaseBackup("buffer", run);
      run.hasImage = true;
      if (run.isOver()) throw new BackupRunEnded();
      if (!isReady(image)) return this.showFailure(drives, (drive) => imageFailure(drive, image));
      return await this.performSyncForEmails(image, drives, options);
    } catch (error) {
      if (error instanceof BackupRunEnded) return [];
      logger.error("BackupSyncOrchestrator: Backup failed", error);
      return this.showFailure(drives, (drive) => unexpectedFailure(drive, error));
    }
  }

  /** Nothing reached any drive. An automatic run has nobody to answer to, so the drives themselves say so. */
  private showFailure(
    drives: BackupDrive[],
    resultOf: (drive: BackupDrive) => BackupSyncResult,
  ): BackupSyncResult[] {
    return drives.map((drive) => {
      const result = resultOf(drive);
      const error = result.error ?? result.message;
      if (!this.hasLapsedSignIn(drive)) this.recordFailure(drive.id, error);
      announceSyncEnd(drive, { success: false, error });
      return result;
    });
  }

  /** Then the window offers "Reconnect", and must go on doing so whatever else goes wrong. */
  private hasLapsedSignIn({ id }: BackupDrive): boolean {
    if (!DatabaseService.getInstance().isOpen()) return false;
    return codeOfKept(this.rows.getByEmailId(id)?.last_sync_error) === "signInLapsed";
  }

  private fileIdsOf(drives: BackupDrive[]): string {
    const rows = drives.map(({ id }) => this.rows.getByEmailId(id));
    const ids = rows.map((row) => [
      row?.db_cloud_file_id,
      row?.metadata_cloud_file_id,
      row?.sync_state_cloud_file_id,
    ]);
    return JSON.stringify(ids);
  }

  // --- after a password reset --------------------------------------------------------------------

  /** Shows the drives as syncing from now on; `endRecovery` ends it. */
  beginRecovery(drives: BackupDrive[]): void {
    for (const drive of drives) {
      this.status.markEmailSyncing(drive.id);
      announceSyncStart(drive);
    }
  }

  /** Sends everything to every drive, until the drives hold the vault as it is. Never rejects. */
  async syncBackupToCloudAfterPasswordReset(
    run: BackupRun,
    drives: BackupDrive[],
  ): Promise<BackupSyncResult[]> {
    let results: BackupSyncResult[] = [];
    try {
      for (let pass = 1; pass <= MOST_RECOVERY_PASSES; pass++) {
        await this.checkLock(run);
        const backups = DatabaseBackupService.getInstance();
        const image = await backups.createDatabaseBackupAfterPasswordReset("buffer");
        if (!isReady(image)) return drives.map((drive) => imageFailure(drive, image));
        results = await this.performSyncForEmails(image, drives, {
          run,
          force: true,
          afterPasswordReset: true,
        });
        const isSettled =
          DatabaseService.getInstance().getCurrentVersion() === image.databaseVersion;
        if (isSettled || results.some(({ status }) => status === "error")) return results;
      }
      const error = "The vault kept changing while it was sent. Please try again.";
      return results.map((result) => failure(result, `Upload failed: ${error}`, error));
    } catch (error) {
      logger.error("BackupSyncOrchestrator: Backup after the password reset failed", error);
      return drives.map((drive) => unexpectedFailure(drive, error));
    }
  }

  endRecovery(drives: BackupDrive[], results: BackupSyncResult[]): void {
    for (const drive of drives) {
      const result = results.find(({ emailId }) => emailId === drive.id);
      const success = result?.status === "success";
      const error = result?.error ?? "Unknown error";
      if (!success) this.recordFailure(drive.id, error);
      announceSyncEnd(
        drive,
        success ? { success, fileId: result.cloudFileId } : { success, error },
      );
      this.status.markEmailSyncComplete(drive.id);
    }
  }

  private recordFailure(emailId: number, error: string): void {
    try {
      this.rows.createOrUpdateStatus(emailId, {
        lastSyncAt: isoNow(),
        lastSyncStatus: "failure",
        lastSyncError: error,
      });
    } catch (cause) {
      logger.error("BackupSyncOrchestrator: Could not record the failure", cause);
    }
  }

  // --- what each drive needs ---------------------------------------------------------------------

  async performSyncForEmails(
    image: ReadyImage,
    drives: BackupDrive[],
    options: SyncOptions,
  ): Promise<BackupSyncResult[]> {
    const { run, afterPasswordReset = false } = options;
    const plans: EmailUploadPlan[] = [];
    const results = drives.map((drive): BackupSyncResult => {
      const plan = this.planFor(drive, image.databaseVersion, options);
      if (!plan) return this.upToDate(drive, image.databaseVersion);
      plans.push(plan);
      return { ...resultOf(drive), status: "error", message: "Uploading to cloud..." };
    });
    if (plans.length === 0) return results;
    const outcomes = await CloudBackupService.getInstance().uploadBackupToEmails(
      plans,
      image,
      image.databaseVersion,
      image.backupTimestamp ?? isoNow(),
      { run, afterPasswordReset },
    );
    return updateResultsWithUploadOutcomes(results, outcomes);
  }

  private upToDate(drive: BackupDrive, version: number): BackupSyncResult {
    const { id, is_master_account } = drive;
    if (!this.status.checkEmailCloudStatus(id, version).isAlreadyUpToDate) {
      // The primary drive may have it from another computer.
      const boardTime = is_master_account ? CloudKnowledge.getInstance().boardWrittenAt() : null;
      this.rows.createOrUpdateStatus(id, {
        latestBackupDbVersion: version,
        dbLastSyncedAt: boardTime ?? undefined,
        lastSyncStatus: "success",
        lastSyncError: null,
      });
      announceSyncEnd(drive, { success: true });
    }
    const cloudFileId = this.rows.getByEmailId(id)?.db_cloud_file_id ?? null;
    const message = "The cloud backup is already up to date.";
    return { ...resultOf(drive), status: "up_to_date", message, cloudFileId };
  }

  /** The drives that lack anything, and those that only have yet to be told that they lack nothing. */
  listDrivesBehind(): number[] {
    const version = DatabaseService.getInstance().getCurrentVersion();
    const isSettled = (drive: BackupDrive) =>
      !this.planFor(drive, version, {}) &&
      this.status.checkEmailCloudStatus(drive.id, version).isAlreadyUpToDate;
    return this.getEmailsToProcess().flatMap((drive) => (isSettled(drive) ? [] : drive.id));
  }

  /** Null when the drive has everything. */
  private planFor(
    drive: BackupDrive,
    version: number,
    { force = false, forceDocumentReupload = false, withoutNewDocuments = false }: Needs,
  ): EmailUploadPlan | null {
    const row = this.rows.getByEmailId(drive.id);
    const needsImage =
      force ||
      // A bundle may still name an image that is gone, and then the backup opens nothing.
      row?.metadata_sync_status !== "success" ||
      !this.hasVersion(drive, version, row);
    const { id, email, provider, is_master_account } = drive;
    const plan: EmailUploadPlan = {
      id,
      email,
      provider,
      is_master_account,
      needsDbUpload: needsImage,
      needsMetadataUpload: needsImage,
      needsSyncStateUpload: is_master_account && (needsImage || !row?.sync_state_cloud_file_id),
      needsDocumentUpload:
        !withoutNewDocuments && listDocumentsToSend(id, forceDocumentReupload).length > 0,
      needsDocumentDelete: hasRemovedDocuments(id),
      forceDocumentReupload,
    };
    const isNeeded =
      plan.needsDbUpload ||
      plan.needsSyncStateUpload ||
      plan.needsDocumentUpload ||
      plan.needsDocumentDelete;
    return isNeeded ? plan : null;
  }

  private hasVersion(
    { is_master_account }: BackupDrive,
    version: number,
    row: BackupStatusRow,
  ): boolean {
    const isRecorded = row.latest_backup_db_version === version;
    if (is_master_account) {
      if (!CloudKnowledge.getInstance().primaryHasVersion(version)) return false;
      // The data came from there, and its row tells of the time before it was sent.
      if (!isRecorded) return true;
    }
    // Whatever failed since, only a backup that works clears it.
    return isRecorded && (row.last_sync_status !== "failure" || onlyDocumentsFailed(row));
  }

  /** A lock that can't be read stops the primary drive only, and that later, at its first write. */
  private checkLock(run: BackupRun): Promise<void> {
    return run.beforeWrite({ is_master_account: false });
  }
}

/** They are tried again without the vault, which got there. */
function onlyDocumentsFailed(row: BackupStatusRow): boolean {
  return (
    row.document_sync_status === "failure" &&
    row.document_last_synced_at === row.last_sync_at &&
    row.db_sync_status === "success"
  );
}

function hasRemovedDocuments(emailId: number): boolean {
  return DocumentSyncService.getInstance()
    .getPendingSyncs(emailId)
    .some((item) => item.documentStatus === "deleted" && item.cloudFileId);
}

// --- results -------------------------------------------------------------------------------------

type ReadyImage = DatabaseBackupResult & { databasePath: string; databaseVersion: number };

function isReady(image: DatabaseBackupResult): image is ReadyImage {
  return image.success && image.databasePath !== null && image.databaseVersion !== null;
}

function updateResultsWithUploadOutcomes(
  results: BackupSyncResult[],
  outcomes: EmailUploadResult[],
): BackupSyncResult[] {
  return results.map((result) => {
    if (result.status === "up_to_date") return result;
    const outcome = outcomes.find(({ emailId }) => emailId === result.emailId);
    if (!outcome) {
      logger.error("BackupSyncOrchestrator: No upload result for", result.email);
      return failure(
        result,
        "Upload result not found - upload may have failed unexpectedly",
        "Upload result not found",
      );
    }
    const {
      success,
      error = "Unknown error",
      ended: _,
      dbSuccess,
      metadataSuccess,
      documentUploadSuccess,
      documentDeleteSuccess,
      ...details
    } = outcome;
    const steps = {
      ...details,
      cloudFileId: outcome.dbFileId ?? null,
      dbStatus: stepStatus(dbSuccess),
      metadataStatus: stepStatus(metadataSuccess),
      documentUploadStatus: stepStatus(documentUploadSuccess),
      documentDeleteStatus: stepStatus(documentDeleteSuccess),
    };
    if (success) {
      const message = "Backup uploaded to cloud successfully.";
      return { ...result, ...steps, status: "success", message };
    }
    return failure({ ...result, ...steps }, `Upload failed: ${error}`, error);
  });
}

/** Of a run's two passes the second leaves most steps out; those went as the first one says. */
function together(first: BackupSyncResult, second?: BackupSyncResult): BackupSyncResult {
  const done = Object.entries(second ?? {}).filter(
    ([, value]) => value !== "not_attempted" && value !== null,
  );
  return { ...first, ...Object.fromEntries(done) };
}

function stepStatus(success: boolean | undefined): StepStatus {
  if (success === undefined) return "not_attempted";
  return success ? "success" : "error";
}

/** With the image's sentence for the user: its `error` may name a place on the disk. */
function imageFailure(
  drive: BackupDrive,
  { statusMessage }: DatabaseBackupResult,
): BackupSyncResult {
  return failure(resultOf(drive), `Database backup failed: ${statusMessage}`, statusMessage);
}

function unexpectedFailure(drive: BackupDrive, cause: unknown): BackupSyncResult {
  const error = backupSentenceOf(cause);
  return failure(resultOf(drive), `Unexpected error: ${error}`, error);
}

function resultOf({ id: emailId, email, provider }: BackupDrive) {
  return { emailId, email, provider };
}

function failure(
  result: Omit<BackupSyncResult, "status" | "message">,
  message: string,
  error: string,
): BackupSyncResult {
  return { ...result, status: "error", message, error };
}
