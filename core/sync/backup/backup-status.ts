/**
 * How the backup of each drive stands: the stored outcome of its last uploads, which drives are
 * being worked on right now, and the summary that the window shows.
 */
import {
  type AddDriveResult,
  DATABASE_DAMAGED,
  type DriveStatus,
  type DriveSyncEntry,
  overallStatus,
  type SyncStatus,
} from "../../../common/records/backup";
import { StorageProviderRegistry } from "../../../common/sign-in";
import { logger } from "../../app/log";
import { messageOf } from "../../app/refusal";
import { askingWindow, BLOCKED, type Blocked } from "../../app/requests";
import { OSKeystoreService } from "../../keys/key-ring-store";
import { staySignedInDuring } from "../../keys/stay-signed-in";
import { AppModeService, checkWriteAllowed } from "../../notices/app-mode";
import { BaseRepository } from "../../store/base-repository";
import type { Connection } from "../../store/connection";
import { DatabaseService } from "../../store/database";
import { type EmailAccountRecord, EmailRepository } from "../../store/email-accounts";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { EmailSignInService } from "../google/email-sign-in";
import { DocumentSyncRepository } from "./documents/document-sync";

type Outcome = "success" | "failure";

export interface BackupStatusRow {
  email_id: number;
  latest_backup_db_version: number | null;
  latest_backup_db_path: string | null;
  latest_backup_db_at: string | null;
  db_cloud_file_id: string | null;
  db_sync_status: Outcome | null;
  db_sync_error: string | null;
  db_last_synced_at: string | null;
  metadata_path: string | null;
  metadata_cloud_file_id: string | null;
  metadata_sync_status: Outcome | null;
  metadata_sync_error: string | null;
  metadata_last_synced_at: string | null;
  sync_state_cloud_file_id: string | null;
  sync_lock_cloud_file_id: string | null;
  document_sync_status: Outcome | null;
  document_sync_error: string | null;
  document_last_synced_at: string | null;
  last_sync_at: string | null;
  last_sync_status: Outcome | null;
  last_sync_error: string | null;
  updated_at: string;
}

const COLUMNS = {
  latestBackupDbVersion: "latest_backup_db_version",
  latestBackupDbPath: "latest_backup_db_path",
  latestBackupDbAt: "latest_backup_db_at",
  dbCloudFileId: "db_cloud_file_id",
  dbSyncStatus: "db_sync_status",
  dbSyncError: "db_sync_error",
  dbLastSyncedAt: "db_last_synced_at",
  metadataPath: "metadata_path",
  metadataCloudFileId: "metadata_cloud_file_id",
  metadataSyncStatus: "metadata_sync_status",
  metadataSyncError: "metadata_sync_error",
  metadataLastSyncedAt: "metadata_last_synced_at",
  syncStateCloudFileId: "sync_state_cloud_file_id",
  syncLockCloudFileId: "sync_lock_cloud_file_id",
  documentSyncStatus: "document_sync_status",
  documentSyncError: "document_sync_error",
  documentLastSyncedAt: "document_last_synced_at",
  lastSyncAt: "last_sync_at",
  lastSyncStatus: "last_sync_status",
  lastSyncError: "last_sync_error",
} as const satisfies Record<string, keyof BackupStatusRow>;

type Field = keyof typeof COLUMNS;

/** What a writer knows; null clears a column, an absent field keeps it. */
export type BackupStatusFields = {
  [Name in Field]?: BackupStatusRow[(typeof COLUMNS)[Name]];
};

export class BackupStatusRepository extends BaseRepository {
  getByEmailId(emailId: number): BackupStatusRow | undefined {
    return this.get("SELECT * FROM backup_status WHERE email_id = ?", [emailId]);
  }

  createOrUpdateStatus(emailId: number, fields: BackupStatusFields): void {
    const given = (Object.keys(COLUMNS) as Field[]).filter((name) => fields[name] !== undefined);
    if (given.length === 0) return;
    const columns = given.map((name) => COLUMNS[name]);
    this.run(
      `INSERT INTO backup_status (email_id, ${columns.join(", ")})
       VALUES (?${", ?".repeat(columns.length)})
       ON CONFLICT (email_id) DO UPDATE SET updated_at = CURRENT_TIMESTAMP,
         ${columns.map((column) => `${column} = excluded.${column}`).join(", ")}`,
      [emailId, ...given.map((name) => fields[name] ?? null)],
    );
  }

  deleteByEmailId(emailId: number): void {
    this.run("DELETE FROM backup_status WHERE email_id = ?", [emailId]);
  }
}

export class BackupStatusService {
  private static instance: BackupStatusService | null = null;
  private readonly rows = new BackupStatusRepository();
  private readonly emails = new EmailRepository();
  private readonly documents = new DocumentSyncRepository();
  /** How many pieces of work are going on for a drive. */
  private readonly syncingEmails = new Map<number, number>();
  private damagedDatabase: Connection | null = null;

  static getInstance(): BackupStatusService {
    BackupStatusService.instance ??= new BackupStatusService();
    return BackupStatusService.instance;
  }

  /** Marks are counted: each needs a `markEmailSyncComplete` of its own. */
  markEmailSyncing(emailId: number): void {
    this.syncingEmails.set(emailId, (this.syncingEmails.get(emailId) ?? 0) + 1);
  }

  markEmailSyncComplete(emailId: number): void {
    const left = (this.syncingEmails.get(emailId) ?? 0) - 1;
    if (left > 0) this.syncingEmails.set(emailId, left);
    else this.syncingEmails.delete(emailId);
  }

  clearAllSyncingEmails(): void {
    this.syncingEmails.clear();
  }

  /** However well it was backed up before, the open database can't be any more. */
  markDatabaseDamaged(): void {
    this.damagedDatabase = DatabaseService.getInstance().getDatabase();
  }

  /** Does the drive hold the image of this data version, and under which id? */
  checkEmailCloudStatus(
    emailId: number,
    version: number,
  ): { isAlreadyUpToDate: boolean; existingCloudFileId: string | null } {
    const row = this.rows.getByEmailId(emailId);
    return {
      isAlreadyUpToDate:
        row?.last_sync_status === "success" && row.latest_backup_db_version === version,
      existingCloudFileId: row?.db_cloud_file_id ?? null,
    };
  }

  getStatus(emailId: number, currentVersion: number): DriveSyncEntry | null {
    const drive = this.emails.getEmailById(emailId);
    return drive ? this.describe(drive, currentVersion) : null;
  }

  getOverallSyncStatus(): SyncStatus {
    const drives = this.emails.getAllEmailsWithBackupEnabled();
    const version = drives.length > 0 ? DatabaseService.getInstance().getCurrentVersion() : 0;
    const emails = drives.map((drive) => this.describe(drive, version));
    const count = (status: DriveStatus) => emails.filter((entry) => entry.status === status).length;
    return {
      status: overallStatus(emails),
      emails,
      syncedCount: count("synced"),
      outOfSyncCount: count("out_of_sync"),
      syncingCount: count("syncing"),
      errorCount: count("error"),
      neverSyncedCount: count("never_synced"),
    };
  }

  /** What keeps every backup from being tried is the drive's own trouble, though none could tell of it. */
  private rowOf({ id, is_master_account }: EmailAccountRecord): BackupStatusRow | undefined {
    const row = this.rows.getByEmailId(id);
    const { syncLock } = AppModeService.getInstance().getSnapshot().gates;
    const isDamaged = this.damagedDatabase === DatabaseService.getInstance().getDatabase();
    const trouble = isDamaged ? DATABASE_DAMAGED : is_master_account && syncLock?.refusal;
    if (!trouble) return row;
    return { ...row, last_sync_status: "failure", last_sync_error: trouble } as BackupStatusRow;
  }

  private describe(drive: EmailAccountRecord, currentVersion: number): DriveSyncEntry {
    const row = this.rowOf(drive);
    const missingDocuments = this.documents.listNamesMissingOnDrive(drive.id);
    const hasAllDocuments = missingDocuments.length === 0;
    return {
      emailId: drive.id,
      email: drive.email,
      provider: drive.provider,
      providerDisplayName:
        StorageProviderRegistry.getProviderInfo(drive.provider)?.displayName ?? drive.provider,
      isPrimary: drive.is_master_account,
      status: this.syncingEmails.has(drive.id)
        ? "syncing"
        : statusOf(drive, row, currentVersion, hasAllDocuments),
      // The image itself may be older, when nothing was typed since.
      lastBackupAt: row?.db_last_synced_at ?? row?.latest_backup_db_at ?? null,
      lastSyncAt: row?.last_sync_at ?? null,
      lastSyncStatus: row?.last_sync_status ?? null,
      syncError: row?.last_sync_error ?? null,
      missingDocuments,
    };
  }

  /** Signs a further account in and makes it a backup drive; its first upload comes with the next run. */
  async addBackupDrive({
    provider: given,
    cancellationId,
  }: {
    provider?: string;
    cancellationId?: string;
  } = {}): Promise<AddDriveResult | Blocked> {
    const provider = given?.trim().toLowerCase();
    if (!provider) return refusal("Please choose a provider to continue.");
    if (!StorageProviderRegistry.isProviderSupported(provider)) {
      return refusal("Provider is not supported for backup.");
    }
    try {
      const signIn = await staySignedInDuring(() =>
        EmailSignInService.getInstance().registerEmail(provider, "identity_drive", cancellationId),
      );
      if (!signIn.success) {
        return refusal(signIn.error || "Failed to connect the email provider. Please try again.");
      }
      const address = signIn.email.trim().toLowerCase();
      const known = this.emails.getEmail(address);
      // Another computer may have taken over since; its data would be lost.
      if (!checkWriteAllowed(askingWindow())) {
        if (!known?.provider_connected)
          await OSKeystoreService.getInstance().deleteEncryptedOAuthData(address);
        return BLOCKED;
      }
      if (known) this.emails.updateProviderConnection(known.id, provider, true, true);
      else this.emails.createOrUpdateEmail(address, signIn.name, provider, true, true);
      return { status: "success", message: `${address} successfully added.`, email: address };
    } catch (error) {
      logger.error("BackupStatusService: Failed to add the drive", error);
      return refusal(messageOf(error, "Failed to add the drive. Please try again."));
    }
  }
}

function statusOf(
  drive: EmailAccountRecord,
  row: BackupStatusRow | undefined,
  currentVersion: number,
  hasAllDocuments: boolean,
): DriveStatus {
  if (!row) return "never_synced";
  if (row.last_sync_status === "failure") return "error";
  // The primary drive has the data only when its board says so: that is what other computers go by.
  const hasLatest = drive.is_master_account
    ? CloudKnowledge.getInstance().primaryHasVersion(currentVersion)
    : (row.latest_backup_db_version ?? 0) >= currentVersion;
  return hasLatest && hasAllDocuments ? "synced" : "out_of_sync";
}

function refusal(message: string): AddDriveResult {
  return { status: "error", message };
}
