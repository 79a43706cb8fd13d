/**
 * Makes what a backup run sends: the encrypted image of the vault, kept until the data changes, and
 * the metadata bundle that goes with it on each drive.
 */
import { rmSync } from "node:fs";
import {
  CLOUD_DATABASE_FILENAME,
  METADATA_BUNDLE_VERSION,
  METADATA_DATABASE_TYPE,
} from "../../../common/cloud-objects";
import { DATABASE_DAMAGED } from "../../../common/records/backup";
import { ConfigService } from "../../app/config";
import { NO_ROOM_FOR_BACKUP } from "../../app/kept-failures";
import { logger } from "../../app/log";
import { codeOf, messageOf } from "../../app/refusal";
import type { RecoveryKeys } from "../../keys/recovery-session";
import { SecureWipeService } from "../../keys/secure-memory";
import { SessionManager } from "../../keys/session";
import { isoNow } from "../../platform/now";
import { platform } from "../../platform/platform";
import { rename } from "../../platform/rename.mjs";
import { DatabaseService } from "../../store/database";
import { EncryptionService } from "../../store/encryption";
import type { BackupFileResult } from "../../store/images";
import {
  type BundleContent,
  bundleChecksum,
  type CloudMetadataBundle,
} from "../cloud/metadata-bundle";
import { GoogleError } from "../google/google-request";
import { BackupFileManager } from "./backup-files";

/** "buffer" is what drives hold; "db" is a database file under the backup key, for this computer. */
export type ImageType = "buffer" | "db";

export interface DatabaseBackupResult {
  success: boolean;
  databasePath: string | null;
  databaseType: ImageType;
  /** The data version that the image holds. */
  databaseVersion: number | null;
  error: string | null;
  /** A sentence for the user, also on success. */
  statusMessage: string;
  backupTimestamp: string | null;
}

export type MetadataBundleResult =
  | { success: true; bundle: CloudMetadataBundle; checksum: string; error: null }
  | { success: false; bundle: null; checksum: null; error: string };

/** How the data stands to the last image. */
interface Versions {
  current: number | null;
  lastBackup: number | null;
  lastBackupAt: string | null;
}

export interface SessionOptions {
  /** The last run before sign-out: the session may have timed out, but its keys are still there. */
  evenIfTimedOut?: boolean;
}

const TRY_AGAIN = "Error creating backup. Please try again.";
const DATABASE_KEY_NEEDED = "Database key is required to create a file backup.";

export class DatabaseBackupService {
  private static instance: DatabaseBackupService | null = null;
  private readonly files = BackupFileManager.getInstance();
  private readonly wiper = SecureWipeService.getInstance();
  private recoveryKeys: () => RecoveryKeys | null = () => null;

  static getInstance(): DatabaseBackupService {
    DatabaseBackupService.instance ??= new DatabaseBackupService();
    return DatabaseBackupService.instance;
  }

  /** The password reset tells here where its keys are. */
  useRecoverySession(keys: () => RecoveryKeys | null): void {
    this.recoveryKeys = keys;
  }

  // --- the image ---------------------------------------------------------------------------------

  async createDatabaseBackup(
    type: ImageType = "buffer",
    { evenIfTimedOut = false }: SessionOptions = {},
  ): Promise<DatabaseBackupResult> {
    const session = SessionManager.getInstance();
    if (!evenIfTimedOut && !session.isSessionActive()) {
      return failure(type, "User not authenticated", "Please log in to create a backup.");
    }
    const databaseKey = session.getDatabaseKey();
    const { bek, ebk } = session.getBackupKeys();
    try {
      if (!databaseKey || !bek) {
        return failure(
          type,
          "Encryption keys not found",
          "Encryption keys not found in session. Please log in again.",
        );
      }
      return await this.performDatabaseBackup(type, bek, databaseKey);
    } finally {
      this.wiper.wipeMultiple(databaseKey, bek, ebk);
    }
  }

  async createDatabaseBackupAfterPasswordReset(
    type: ImageType = "buffer",
  ): Promise<DatabaseBackupResult> {
    const keys = this.recoveryKeys();
    try {
      if (!keys?.bek) return failure(type, "Recovery session keys not available", TRY_AGAIN);
      return await this.performDatabaseBackup(type, keys.bek, keys.dek);
    } finally {
      this.wiper.wipeMultiple(keys?.dek, keys?.bek, keys?.ebk);
    }
  }

  /** Works with the given keys; the caller wipes them. */
  async performDatabaseBackup(
    type: ImageType,
    backupKey: Uint8Array,
    databaseKey: Uint8Array | null,
  ): Promise<DatabaseBackupResult> {
    try {
      const database = DatabaseService.getInstance();
      if (!database.isOpen()) {
        const sentence = "Database not initialized. Please restart the application.";
        return failure(type, "Database not initialized", sentence);
      }
      const [versions] = await database.executeQuery<Versions>(
        `SELECT current_version AS current, last_backup_version AS lastBackup,
         strftime('%Y-%m-%dT%H:%M:%SZ', last_backup_at) AS lastBackupAt FROM db_version`,
      );
      if (typeof versions?.current !== "number" || typeof versions.lastBackup !== "number") {
        const sentence = "Database version error. Please restart the application.";
        return failure(type, "Database version is invalid", sentence);
      }
      const existing = await this.reuseImage(type, backupKey, versions);
      if (existing) return existing;
      if (type === "buffer") return await this.makeBufferImage(backupKey);
      if (!databaseKey) return failure(type, DATABASE_KEY_NEEDED, DATABASE_KEY_NEEDED);
      return await this.makeFileImage(backupKey, databaseKey);
    } catch (error) {
      logger.error("DatabaseBackupService: Backup failed", error);
      const message = messageOf(error, "Unknown backup error");
      return failure(type, message, this.getUserFriendlyMessage(error));
    }
  }

  /** The image on the disk, as long as it is whole and the data hasn't moved since. */
  private async reuseImage(
    type: ImageType,
    backupKey: Uint8Array,
    { current, lastBackup, lastBackupAt }: Versions,
  ): Promise<DatabaseBackupResult | null> {
    if (current !== lastBackup) return null;
    const isThere =
      type === "buffer" ? await this.opensImage(backupKey) : this.files.dbBackupExists();
    if (!isThere || !lastBackupAt) {
      logger.warn("DatabaseBackupService: There is no image to use again; making a new one");
      return null;
    }
    return {
      success: true,
      databasePath: this.imagePath(type),
      databaseType: type,
      databaseVersion: lastBackup,
      error: null,
      statusMessage: "Using existing backup file. Database is up to date.",
      backupTimestamp: lastBackupAt,
    };
  }

  /** One that was damaged on this disk must not take the place of the sound ones in the drives. */
  private async opensImage(backupKey: Uint8Array): Promise<boolean> {
    if (!this.files.bufferBackupExists()) return false;
    try {
      const path = this.files.getBufferBackupPath();
      await DatabaseService.getInstance().checkSealedImage(path, backupKey);
      return true;
    } catch (error) {
      logger.error("DatabaseBackupService: The existing image can't be used", error);
      return false;
    }
  }

  private async makeBufferImage(backupKey: Uint8Array): Promise<DatabaseBackupResult> {
    const path = this.imagePath("buffer");
    const image = await DatabaseService.getInstance().createBackupDatabaseBuffer(path, backupKey);
    return image.success
      ? this.recordImage("buffer", image.backupVersion)
      : this.imageFailure("buffer", image);
  }

  private async makeFileImage(
    backupKey: Uint8Array,
    databaseKey: Uint8Array,
  ): Promise<DatabaseBackupResult> {
    const temporary = this.files.getDbBackupTempPath();
    const image = await DatabaseService.getInstance().createBackupDatabaseFile(
      temporary,
      backupKey,
      databaseKey,
    );
    if (!image.success) return this.imageFailure("db", image);
    rename(image.path, this.imagePath("db"));
    return this.recordImage("db", image.backupVersion);
  }

  private imageFailure(type: ImageType, image: BackupFileResult): DatabaseBackupResult {
    // A thread that was broken off clears nothing away.
    this.files.cleanupBackupsDirectory();
    const message = image.error || "Failed to create database backup";
    return failure(type, message, this.getUserFriendlyMessage({ ...image, message }));
  }

  /** An image whose version isn't on record must not stay: it would pass for another one's. */
  private async recordImage(type: ImageType, version: number): Promise<DatabaseBackupResult> {
    const path = this.imagePath(type);
    try {
      await DatabaseService.getInstance().updateLastBackupVersion(version);
    } catch (error) {
      logger.error("DatabaseBackupService: Could not record the image's version", error);
      try {
        rmSync(path, { force: true });
      } catch (deletionError) {
        logger.error("DatabaseBackupService: Could not delete the image", deletionError);
      }
      return failure(type, TRY_AGAIN, TRY_AGAIN);
    }
    return {
      success: true,
      databasePath: path,
      databaseType: type,
      databaseVersion: version,
      error: null,
      statusMessage: "Database backup created successfully.",
      backupTimestamp: isoNow(),
    };
  }

  private imagePath(type: ImageType): string {
    return type === "buffer" ? this.files.getBufferBackupPath() : this.files.getDbBackupPath();
  }

  getUserFriendlyMessage(error: unknown): string {
    if (codeOf(error) === "vaultUnreadable") return DATABASE_DAMAGED;
    const { code, message, cause } = (error ?? {}) as NodeJS.ErrnoException;
    const systemCode = code ?? (cause as NodeJS.ErrnoException | undefined)?.code;
    return (
      SYSTEM_FAILURES[systemCode ?? ""] ??
      MESSAGE_FAILURES.find(([part]) => message?.includes(part))?.[1] ??
      "An unexpected error occurred during backup. Please try again."
    );
  }

  // --- the bundle --------------------------------------------------------------------------------

  createMetadataBundleInMemory(
    databaseFileId: string,
    createdBy: string,
    { evenIfTimedOut = false }: SessionOptions = {},
  ): MetadataBundleResult {
    return this.withoutRaising(() => {
      const session = SessionManager.getInstance();
      if (!evenIfTimedOut && !session.isSessionActive()) throw new Error("User not authenticated");
      const { bek, ebk } = session.getBackupKeys();
      try {
        if (!ebk) throw new Error("Encryption keys not found in session");
        const salt = ConfigService.getInstance().getSalt();
        if (!salt) throw new Error("Salt not found in configuration");
        return this.buildBundle(databaseFileId, createdBy, ebk, salt);
      } finally {
        this.wiper.wipeMultiple(bek, ebk);
      }
    });
  }

  createMetadataBundleInMemoryAfterPasswordReset(
    databaseFileId: string,
    createdBy: string,
  ): MetadataBundleResult {
    return this.withoutRaising(() => {
      const keys = this.recoveryKeys();
      try {
        if (!keys?.ebk) throw new Error("Recovery session keys not available");
        if (!keys.newSalt) throw new Error("New salt not found in recovery session");
        return this.buildBundle(databaseFileId, createdBy, keys.ebk, keys.newSalt);
      } finally {
        this.wiper.wipeMultiple(keys?.dek, keys?.bek, keys?.ebk);
      }
    });
  }

  private withoutRaising(build: () => CloudMetadataBundle): MetadataBundleResult {
    try {
      const bundle = build();
      return { success: true, bundle, checksum: bundle.checksum, error: null };
    } catch (error) {
      const message = messageOf(error, "Unknown error");
      return { success: false, bundle: null, checksum: null, error: message };
    }
  }

  private buildBundle(
    databaseFileId: string,
    createdBy: string,
    wrappedBackupKey: Buffer,
    salt: string,
  ): CloudMetadataBundle {
    const { osName, architecture } = platform().application;
    const content: BundleContent = {
      version: METADATA_BUNDLE_VERSION,
      appVersion: readAppVersion(),
      platform: osName,
      arch: architecture,
      createdBy,
      timestamp: isoNow(),
      metadataId: EncryptionService.getInstance().generateUUID(),
      databaseFileId,
      databaseFilename: CLOUD_DATABASE_FILENAME,
      databaseType: METADATA_DATABASE_TYPE,
      payload: { salt, key: wrappedBackupKey.toString("base64") },
    };
    const schema = this.resolveDbSchemaVersionForMetadata();
    if ("error" in schema) throw new Error(schema.error);
    return { ...content, checksum: bundleChecksum(content), ...schema };
  }

  resolveDbSchemaVersionForMetadata(): { dbSchemaVersion: number } | { error: string } {
    const dbSchemaVersion = DatabaseService.getInstance().getDbSchemaVersion();
    return dbSchemaVersion === null
      ? { error: "Database schema version not available" }
      : { dbSchemaVersion };
  }
}

/** What the user reads of a failure: the system's own words would name places on the disk. */
export function backupSentenceOf(error: unknown): string {
  if (isFromSystem(error)) return DatabaseBackupService.getInstance().getUserFriendlyMessage(error);
  return messageOf(error, "Unknown error");
}

function isFromSystem(error: unknown): boolean {
  if (!(error instanceof Error) || error instanceof GoogleError) return false;
  const { code, cause } = error as NodeJS.ErrnoException;
  return Boolean(code ?? (cause as NodeJS.ErrnoException | undefined)?.code);
}

const SYSTEM_FAILURES: Record<string, string> = {
  ENOENT: "Database file not found. Please ensure the application is properly installed.",
  ENOSPC: NO_ROOM_FOR_BACKUP,
  EACCES: "Permission denied. Please check your file system permissions.",
};

const MESSAGE_FAILURES: [part: string, sentence: string][] = [
  ["database is locked", "Database is currently in use. Please try again in a moment."],
  ["invalid password", "Authentication failed. Please log in again."],
];

function failure(type: ImageType, error: string, statusMessage: string): DatabaseBackupResult {
  return {
    success: false,
    databasePath: null,
    databaseType: type,
    databaseVersion: null,
    error,
    statusMessage,
    backupTimestamp: null,
  };
}

function readAppVersion(): string {
  let version: string;
  try {
    version = ConfigService.getInstance().getAppVersion();
  } catch {
    throw new Error("Failed to retrieve app version");
  }
  if (!version) throw new Error("App version not found in configuration");
  return version;
}
