/**
 * Images of the database: a sealed one, which goes to the cloud, and a file under the backup key. And
 * the way back, from a sealed image to a database file under the database key. All of this takes long
 * with a large vault and runs in a thread of its own (`image-thread-program.ts`).
 */
import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  statSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { flushFolder } from "../app/atomic-write";
import { isDiskFull } from "../app/disk-full";
import { logger } from "../app/log";
import { CodedFailure, codeOf, type FailureCode, messageOf } from "../app/refusal";
import { goOn } from "../app/thread-program";
import { systemClock } from "../platform/clock";
import { rename } from "../platform/rename.mjs";
import {
  type Connection,
  configureEncryption,
  deleteDatabaseFiles,
  keyLiteral,
  openFile,
  openImage,
  textLiteral,
} from "./connection";
import { programSchemaVersion, readSchemaVersion } from "./schema/migrations";
import { removeStrangeParts } from "./schema/strange-parts";
import { openInPlace, sealOf, sealOfFile, sealToFile } from "./sealed-bytes";

export interface BackupFileResult {
  success: boolean;
  /** The data version that the image holds; 0 on failure. */
  backupVersion: number;
  /** Empty on failure. */
  path: string;
  error?: string;
  /** The system's own word for the failure, such as "ENOSPC". */
  code?: string;
  failureCode?: FailureCode;
}

export type MaterializeResult =
  | { success: true /** The one that the image holds. */; dataVersion: number }
  | {
      success: false;
      error: string;
      isDiskFull?: true;
      /** The key doesn't open the image: it is damaged, another vault's, or no image at all. */
      staysSealed?: true;
      /** A later version of the application has written it. */
      isFromLaterVersion?: true;
    };

const SMALLEST_DATABASE = 1024;
const OPEN_ATTEMPTS = 3;
const PAUSE_BETWEEN_ATTEMPTS_MS = 100;

const KEY_STILL_OPENS =
  "Security validation failed: Original key (DEK) was able to open backup database. " +
  "Backup may not have been properly re-encrypted.";

// --- images of the live database -------------------------------------------------------------------

export async function createBackupDatabaseFile(
  livePath: string,
  databaseKey: Uint8Array,
  backupKey: Uint8Array,
  targetPath: string,
): Promise<BackupFileResult> {
  const temporaryPath = `${targetPath}.tmp-${systemClock.now()}`;
  let live: Connection | null = null;
  let copy: Connection | null = null;
  try {
    deleteDatabaseFiles(targetPath);
    live = openLive(livePath, databaseKey);
    live.exec(`VACUUM INTO ${textLiteral(temporaryPath)}`);
    live.close();
    goOn();
    copy = openFile(temporaryPath, { mustExist: true });
    configureEncryption(copy, databaseKey);
    // Not the live database's: that may have moved on since.
    const backupVersion = readDataVersion(copy);
    // The key can't be changed while the write-ahead log is on.
    copy.pragma("journal_mode = DELETE");
    copy.pragma(`rekey = "${keyLiteral(backupKey)}"`);
    copy.pragma("journal_mode = WAL");
    copy.close();
    rename(temporaryPath, targetPath);
    await validateBackupDatabase(targetPath, backupKey);
    await validateBackupKeySecurity(targetPath, databaseKey);
    return { success: true, backupVersion, path: targetPath };
  } catch (error) {
    logger.error("Failed to create backup database:", error);
    live?.close();
    await cleanupBackupOnError(targetPath, temporaryPath, copy);
    return failedImage(error);
  }
}

/** Plain SQLite, sealed with the backup key. */
export function createBackupDatabaseBuffer(
  livePath: string,
  databaseKey: Uint8Array,
  backupKey: Uint8Array,
  targetPath: string,
): BackupFileResult {
  let plain: Buffer | null = null;
  try {
    const live = openLive(livePath, databaseKey);
    let backupVersion: number;
    try {
      // From its first read on, a transaction sees the data of that moment, whatever is written then.
      live.exec("BEGIN");
      backupVersion = readDataVersion(live);
      if (!isIntact(live)) {
        throw new CodedFailure("vaultUnreadable", "Database integrity check failed");
      }
      plain = live.serialize();
    } finally {
      live.close();
    }
    markAsComplete(plain);
    const temporaryPath = `${targetPath}.tmp`;
    sealToFile(temporaryPath, plain, backupKey);
    rename(temporaryPath, targetPath);
    flushFolder(dirname(targetPath));
    return { success: true, backupVersion, path: targetPath };
  } catch (error) {
    logger.error("❌ Failed to create database backup buffer:", error);
    return failedImage(error);
  } finally {
    plain?.fill(0);
  }
}

export function isLiveDatabaseIntact(livePath: string, databaseKey: Uint8Array): boolean {
  const live = openLive(livePath, databaseKey);
  try {
    return isIntact(live);
  } finally {
    live.close();
  }
}

/** A second connection, beside the one that the core goes on working with. */
function openLive(path: string, key: Uint8Array): Connection {
  const live = openFile(path, { readonly: true, mustExist: true });
  try {
    configureEncryption(live, key, { readonly: true });
    return live;
  } catch (error) {
    live.close();
    throw error;
  }
}

function readDataVersion(connection: Connection): number {
  const version = connection.prepare("SELECT current_version FROM db_version WHERE id = 1");
  return Number(version.pluck().get() ?? 0);
}

function isIntact(connection: Connection): boolean {
  const found = connection.pragma("integrity_check", { simple: true });
  goOn();
  return found === "ok";
}

function failedImage(error: unknown): BackupFileResult {
  const { code } = error as NodeJS.ErrnoException;
  const failureCode = codeOf(error);
  return {
    success: false,
    backupVersion: 0,
    path: "",
    error: messageOf(error, "Unknown error"),
    ...(code && { code }),
    ...(failureCode && { failureCode }),
  };
}

/**
 * The image holds what stood in the write-ahead log, but its header still asks for one, and without
 * a log it could not be opened. The format's two version bytes say "none needed" as 1.
 */
function markAsComplete(image: Buffer): void {
  image[18] = 1;
  image[19] = 1;
}

// --- from a sealed image to a database file ----------------------------------------------------------

/** The image's memory holds nothing afterwards. */
export async function materializeSealedImageToDekFile(
  sealed: ArrayBuffer,
  backupKey: Uint8Array,
  databaseKey: Uint8Array,
  targetPath: string,
  papersFolder: string,
): Promise<MaterializeResult> {
  const image = Buffer.from(sealed);
  if (isPaper(image, papersFolder))
    return { success: false, error: "The image is one of the vault's papers", staysSealed: true };
  let memory: Connection | null = null;
  let plain: Buffer | null = null;
  try {
    plain = openInPlace(image, backupKey);
    deleteDatabaseFiles(targetPath);
    memory = openImage(plain);
    image.fill(0);
    // Before anything else: what would be strange in this version's vaults may belong in a later one's.
    if (readSchemaVersion(memory) > programSchemaVersion()) {
      memory.close();
      const error = "A later version of the application has written the image";
      return { success: false, error, isFromLaterVersion: true };
    }
    removeStrangeParts(memory);
    const dataVersion = readDataVersion(memory);
    goOn();
    writeOutUnderKey(memory, targetPath, databaseKey);
    memory.close();
    await validateBackupDatabase(targetPath, databaseKey);
    return { success: true, dataVersion };
  } catch (error) {
    logger.error("Failed to materialize plaintext SQLite buffer to DEK file:", error);
    image.fill(0);
    closeQuietly(memory, "Failed to close in-memory DB after materialize error");
    deleteDatabaseFiles(targetPath);
    return {
      success: false,
      error: messageOf(error, "Unknown materialize error"),
      ...(isDiskFull(error) && { isDiskFull: true }),
      ...(!plain && { staysSealed: true }),
    };
  }
}

/**
 * Papers are sealed with the same key, and one of them may be a database that somebody else has made.
 * Whoever has the Google account, but no password, can put it in the image's place.
 */
function isPaper(image: Buffer, folder: string): boolean {
  const seal = sealOf(image);
  const hasSameSize = (path: string) => {
    const found = statSync(path, { throwIfNoEntry: false });
    return found?.isFile() && found.size === image.length;
  };
  return (
    existsSync(folder) &&
    readdirSync(folder)
      .map((name) => join(folder, name))
      .some((path) => hasSameSize(path) && sealOfFile(path) === seal)
  );
}

function writeOutUnderKey(from: Connection, targetPath: string, key: Uint8Array): void {
  const address = `${pathToFileURL(targetPath)}?cipher=chacha20&key=${encodeURIComponent(keyLiteral(key))}`;
  try {
    from.exec(`VACUUM INTO ${textLiteral(address)}`);
  } catch (error) {
    // The engine's message may quote the address, and with it the key.
    const { code } = error as NodeJS.ErrnoException;
    throw Object.assign(new Error(messageOf(error, "").replaceAll(address, targetPath)), { code });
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
    if (!isIntact(connection)) throw new Error("Backup database integrity check failed");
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
    const reason = messageOf(error, "Unknown error");
    throw new Error(`Backup database validation failed: ${reason}`, { cause: error });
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
    goOn();
    let connection: Connection | null = null;
    try {
      connection = openFile(path, { mustExist: true });
      configureEncryption(connection, key);
      return connection;
    } catch (error) {
      connection?.close();
      if (attempt === OPEN_ATTEMPTS) throw error;
      await systemClock.sleep(PAUSE_BETWEEN_ATTEMPTS_MS);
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
    if ((error as NodeJS.ErrnoException).code !== "SQLITE_NOTADB") {
      logger.warn("Security validation of the backup database was inconclusive:", error);
    }
  } finally {
    closeQuietly(connection, "Warning: Failed to close test database during security validation:");
  }
  if (opened) throw new Error(KEY_STILL_OPENS);
}

// --- after a failure ---------------------------------------------------------------------------------

async function cleanupBackupOnError(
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
