/** The backups in the family's drives: their state, their files, and what changing them answers. */
import type { EmailSignInRequest } from "./onboarding";
import type { CommandResult, Failure, Success } from "./results";

export type DriveStatus = "synced" | "syncing" | "error" | "out_of_sync" | "never_synced";

/** Why no drive gets another backup, for as long as it is so. */
export const DATABASE_DAMAGED = "Database appears to be corrupted. Please contact support.";

export interface DriveSyncEntry {
  emailId: number;
  email: string;
  provider: string;
  providerDisplayName: string;
  isPrimary: boolean;
  status: DriveStatus;
  lastBackupAt: string | null;
  lastSyncAt: string | null;
  lastSyncStatus: "success" | "failure" | null;
  syncError: string | null;
  /** Names of documents that this drive doesn't hold, or not as far as anybody knows. */
  missingDocuments?: string[];
}

/** The state of all is the first of these that any drive is in. */
const GRAVEST_FIRST: DriveStatus[] = ["syncing", "error", "out_of_sync", "never_synced"];

export function overallStatus(drives: Pick<DriveSyncEntry, "status">[]): DriveStatus {
  if (drives.length === 0) return "never_synced";
  return GRAVEST_FIRST.find((one) => drives.some(({ status }) => status === one)) ?? "synced";
}

export interface SyncStatus {
  status: DriveStatus;
  emails: DriveSyncEntry[];
  syncedCount: number;
  outOfSyncCount: number;
  syncingCount: number;
  errorCount: number;
  neverSyncedCount: number;
}

export type ReconnectResult = Success<{ email: string }> | Failure;

export type AddDriveResult =
  { status: "success"; message: string; email: string } | { status: "error"; message: string };

export type StepStatus = "success" | "error" | "not_attempted";

/** What one backup run did for one drive. */
export interface BackupSyncResult {
  emailId: number;
  email: string;
  provider: string;
  status: "success" | "error" | "up_to_date";
  message: string;
  cloudFileId?: string | null;
  error?: string;
  /** The steps of an upload; absent when there was none. */
  dbStatus?: StepStatus;
  dbFileId?: string | null;
  dbError?: string;
  metadataStatus?: StepStatus;
  metadataFileId?: string | null;
  metadataError?: string;
  documentUploadStatus?: StepStatus;
  documentUploadSuccessCount?: number;
  documentUploadFailedCount?: number;
  documentUploadError?: string;
  documentDeleteStatus?: StepStatus;
  documentDeleteSuccessCount?: number;
  documentDeleteFailedCount?: number;
  documentDeleteError?: string;
}

export interface DriveFile {
  id: string;
  name: string;
  /** Bytes, as a decimal text. */
  size: string | null;
  mimeType: string;
  createdTime: string;
  modifiedTime: string;
  md5Checksum: string | null;
  trashed: boolean;
}

/** Bytes, as decimal texts. */
export interface StorageQuota {
  limit: string | null;
  usage: string | null;
  usageInDrive: string | null;
  usageInDriveTrash: string | null;
}

/** One drive's files, those that the vault knows apart from those left behind by others. */
export interface DriveMetadata {
  email: string;
  provider: string;
  storageQuota: StorageQuota | null;
  folderPath: string;
  files: DriveFile[];
  databaseFiles: DriveFile[];
  documentFiles: DriveFile[];
  totalFiles: number;
  totalSize: number;
  orphanedFilesCount: number;
}

export interface OrphanCleanupResult {
  success: boolean;
  emailId: number;
  email: string;
  deletedCount: number;
  trackedCount: number;
  deletedFiles: { name: string; size: string }[];
  error?: string;
}

export interface BackupRequests {
  getSyncStatus(): SyncStatus;
  /** Every drive when no ids are given. */
  triggerSync(emailIds?: number[], force?: boolean): BackupSyncResult[];
  reconnectEmail(emailId: number): ReconnectResult;
  removeDrive(emailId: number): CommandResult;
  addDrive(request: EmailSignInRequest): AddDriveResult;
  getDriveMetadata(email: string): DriveMetadata;
  cleanupOrphanedFiles(emailId: number): OrphanCleanupResult;
}
