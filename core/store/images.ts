/**
 * Images of the database: a sealed one in memory, which goes to the cloud, and a file under the
 * backup key. And the way back, from a plain image to a database file under the database key.
 */
import {
  accessSync,
  constants,
  existsSync,
  renameSync,
  statSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { logger } from "../app/log";
import { platform } from "../platform/platform";
import {
  type Connection,
  configureEncryption,
  deleteDatabaseFiles,
  keyLiteral,
  openFile,
  openImage,
  textLiteral,
} from "./connection";
import { EncryptionService } from "./encryption";

export interface BackupFileResult {
  success: boolean;
  /** The data version that the image holds; 0 on failure. */
  backupVersion: number;
  /** Empty on failure. */
  path: string;
  error?: string;
}

export interface BackupBufferResult {
  success: boolean;
  backupVersion: number;
  /** Empty on failure. */
  buffer: Buffer;
  error?: string;
}

export interface MaterializeResult {
  success: boolean;
  /** The data version that the image holds; absent when it has none. */
  dataVersion?: number;
  error?: string;
}

const SMALLEST_DATABASE = 1024;
const OPEN_ATTEMPTS = 3;
const PAUSE_BETWEEN_ATTEMPTS_MS = 100;

const KEY_STILL_OPENS =
  "Security validation failed: Original key (DEK) was able to open backup database. " +
  "Backup may not have been properly re-encrypted.";

// --- images of the open database -------------------------------------------------------------------

export async function createBackupDatabaseFile(
  live: Connection | null,
  targetPath: string,
  backupKey: Uint8Array,
  databaseKey: Uint8Array,
): Promise<BackupFileResult> {
  const failed = (error: string) => ({ success: false, backupVersion: 0, path: "", error });
  const version = readDataVersion(live);
  if ("error" in version) return failed(version.error);

  const temporaryPath = `${targetPath}.tmp-${platform().clock.now()}`;
  let copy: Connection | null = null;
  try {
    deleteDatabaseFiles(targetPath);
    version.live.exec(`VACUUM INTO ${textLiteral(temporaryPath)}`);
    copy = openFile(temporaryPath, { mustExist: true });
    configureEncryption(copy, databaseKey);
    // The key can't be changed while the write-ahead log is on.
    copy.pragma("journal_mode = DELETE");
    copy.pragma(`rekey = "${keyLiteral(backupKey)}"`);
    copy.pragma("journal_mode = WAL");
    copy.close();
    renameSync(temporaryPath, targetPath);
    await validateBackupDatabase(targetPath, backupKey);
    await validateBackupKeySecurity(targetPath, databaseKey);
    return { success: true, backupVersion: version.dataVersion, path: targetPath };
  } catch (error) {
    logger.error("Failed to create backup database:", error);
    await cleanupBackupOnError(targetPath, temporaryPath, copy);
    return failed(messageOf(error, "Unknown error"));
  }
}

export function createBackupDatabaseBuffer(
  live: Connection | null,
  backupKey: Uint8Array,
): BackupBufferResult {
  const failed = (error: string) => ({
    success: false,
    backupVersion: 0,
    buffer: Buffer.alloc(0),
    error,
  });
  const version = readDataVersion(live);
  if ("error" in version) return failed(version.error);

  let plain: Buffer | null = null;
  try {
    plain = version.live.serialize();
    markAsComplete(plain);
    const buffer = EncryptionService.getInstance().encryptBufferData(plain, backupKey);
    return { success: true, backupVersion: version.dataVersion, buffer };
  } catch (error) {
    logger.error("❌ Failed to create backup database buffer:", error);
    return failed(messageOf(error, "Unknown error"));
  } finally {
    plain?.fill(0);
  }
}

/** The version is read right before the image is taken; no write can fall between the two. */
function readDataVersion(
  live: Connection | null,
): { live: Connection; dataVersion: number } | { error: string } {
  if (!live) return { error: "Database is not initialized" };
  try {
    const row = live.prepare("SELECT current_version FROM db_version WHERE id = 1").pluck().get();
    return { live, dataVersion: Number(row ?? 0) };
  } catch (error) {
    return { error: messageOf(error, "Error fetching database version") };
  }
}

/**
 * The image holds what stood in the write-ahead log, but its header still asks for one, and without
 * a log it could not be opened. The format's two version bytes say "none needed" as 1.
 */
function markAsComplete(image: Buffer): void {
  image[18] = 1;
  image[19] = 1;
}

// --- from a plain image to a database file -----------------------------------------------------------

export async function materializePlainSqliteBufferToDekFile(
  image: Buffer,
  databaseKey: Uint8Array,
  targetPath: string,
): Promise<MaterializeResult> {
  let memory: Connection | null = null;
  try {
    deleteDatabaseFiles(targetPath);
    memory = openImage(image);
    const version = readDataVersion(memory);
    writeOutUnderKey(memory, targetPath, databaseKey);
    memory.close();
    await validateBackupDatabase(targetPath, databaseKey);
    return { success: true, ...("dataVersion" in version && { dataVersion: version.dataVersion }) };
  } catch (error) {
    logger.error("Failed to materialize plaintext SQLite buffer to DEK file:", error);
    closeQuietly(memory, "Failed to close in-memory DB after materialize error");
    deleteDatabaseFiles(targetPath);
    return { success: false, error: messageOf(error, "Unknown materialize error") };
  }
}

function writeOutUnderKey(from: Connection, targetPath: string, key: Uint8Array): void {
  const address = `${pathToFileURL(targetPath)}?cipher=chacha20&key=${encodeURIComponent(keyLiteral(key))}`;
  try {
    from.exec(`VACUUM INTO ${textLiteral(address)}`);
  } catch (error) {
    // The engine's message may quote the address, and with it the key.
    throw new Error(messageOf(error, "").replaceAll(address, targetPath));
  }
}

// --- checks ----------------------------------------------------------------------------------------

/** Throws unless the file is a sound database under this key. */
export async function validateBackupDatabase(path: string, key: Uint8Array): Promise<void> {
  let connection: Connection | null = null;
  try {
    checkFile(path);
    connection = await openPatiently(path, key);
    if (!connection.prepare("SELECT sqlite_version()").get()) {
      throw new Error("Cannot read SQLite version from backup database");
    }
    if (connection.pragma("integrity_check", { simple: true }) !== "ok") {
      throw new Error("Backup database integrity check failed");
    }
    for (const statement of [
      "BEGIN TRANSACTION",
      "COMMIT",
      "CREATE TEMP TABLE validation_test (id INTEGER)",
      "DROP TABLE validation_test",
    ]) {
      connection.exec(statement);
    }
  } catch (error) {
    logger.error("❌ Backup database validation failed:", error);
    throw new Error(`Backup database validation failed: ${messageOf(error, "Unknown error")}`);
  } finally {
    connection?.close();
  }
}

function checkFile(path: string): void {
  try {
    accessSync(path, constants.R_OK);
    accessSync(dirname(path), constants.W_OK);
  } catch (error) {
    throw new Error(`File permission error: ${messageOf(error, "Unknown error")}`);
  }
  if (statSync(path).size < SMALLEST_DATABASE) {
    throw new Error("Backup database file is too small");
  }
}

/** A virus scanner may hold a fresh file for a moment. */
async function openPatiently(path: string, key: Uint8Array): Promise<Connection> {
  for (let attempt = 1; ; attempt++) {
    let connection: Connection | null = null;
    try {
      connection = openFile(path, { mustExist: true });
      configureEncryption(connection, key);
      return connection;
    } catch (error) {
      connection?.close();
      if (attempt === OPEN_ATTEMPTS) throw error;
      await platform().clock.sleep(PAUSE_BETWEEN_ATTEMPTS_MS);
    }
  }
}

/** Throws when the database key still opens an image that should be under the backup key. */
export async function validateBackupKeySecurity(
  path: string,
  databaseKey: Uint8Array,
): Promise<void> {
  let connection: Connection | null = null;
  let opened = false;
  try {
    connection = openFile(path, { mustExist: true });
    configureEncryption(connection, databaseKey);
    connection.prepare("SELECT name FROM sqlite_master LIMIT 1").get();
    opened = true;
  } catch (error) {
    if (!messageOf(error, "").includes("file is not a database")) {
      logger.warn("Security validation of the backup database was inconclusive:", error);
    }
  } finally {
    closeQuietly(connection, "Warning: Failed to close test database during security validation:");
  }
  if (opened) throw new Error(KEY_STILL_OPENS);
}

// --- after a failure ---------------------------------------------------------------------------------

export async function cleanupBackupOnError(
  targetPath: string,
  temporaryPath: string | null,
  connection: Connection | null,
): Promise<void> {
  closeQuietly(connection, "Error closing backup database during cleanup:");
  if (temporaryPath && existsSync(temporaryPath)) wipeAndDelete(temporaryPath);
  if (existsSync(targetPath)) deleteLogged(targetPath, "Error deleting incomplete backup file:");
}

function wipeAndDelete(path: string): void {
  try {
    // Without cutting it short first: the zeros must land where the content is.
    writeFileSync(path, Buffer.alloc(statSync(path).size), { flag: "r+" });
    unlinkSync(path);
  } catch (error) {
    logger.warn("Failed to securely wipe temporary file, falling back to regular deletion:", error);
    deleteLogged(path, "Error deleting temporary backup file:");
  }
}

function deleteLogged(path: string, complaint: string): void {
  try {
    unlinkSync(path);
  } catch (error) {
    logger.error(complaint, error);
  }
}

function closeQuietly(connection: Connection | null, complaint: string): void {
  try {
    connection?.close();
  } catch (error) {
    logger.warn(complaint, error);
  }
}

function messageOf(error: unknown, otherwise: string): string {
  return (error instanceof Error && error.message) || otherwise;
}
