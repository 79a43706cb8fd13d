/**
 * Puts a database that came from the cloud in the live one's place. Whenever the power goes, either
 * the old or the new one is there, whole, and edits that were never uploaded are kept beside it.
 */
import {
  closeSync,
  copyFileSync,
  existsSync,
  fsyncSync,
  linkSync,
  openSync,
  readdirSync,
  statSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { LOCAL_BUFFER_FILENAME, LOCAL_DB_FILENAME } from "../../common/cloud-objects";
import { flushFolder } from "../app/atomic-write";
import { logger } from "../app/log";
import { PathManager } from "../app/paths";
import { messageOf } from "../app/refusal";
import { platform } from "../platform/platform";
import { deleteFile, rename } from "../platform/rename.mjs";
import { COMPANIONS, type Connection, withCompanions } from "./connection";

export interface SwapOptions {
  /**
   * False only when the caller knows that everything in the live database has been uploaded. Else
   * it stays beside the new one as "zelvanti.unsent-<ms>.db", and nothing deletes it by itself.
   */
  holdsUnsentEdits?: boolean;
}

export interface ReplaceResult {
  ok: boolean;
  message?: string;
  /** Where a replaced database with edits that were never uploaded lies now. */
  unsentPath?: string;
}

/** Local images of the replaced database: they must never be uploaded under the new one's version. */
const LOCAL_IMAGES = [LOCAL_BUFFER_FILENAME, LOCAL_DB_FILENAME];

/** Databases that were kept aside with unsent edits. */
export const UNSENT_FILE = /^zelvanti\.unsent-\d+\.db$/;

export function replaceLiveDatabase(
  connection: Connection | null,
  livePath: string,
  stagingPath: string | null,
  { holdsUnsentEdits = true }: SwapOptions,
): ReplaceResult {
  try {
    if (connection) closeCompletely(connection);
    if (!stagingPath || !existsSync(stagingPath)) {
      return { ok: false, message: "Cloud staging database file is missing" };
    }
    undoInterruptedSwap(livePath);
    const safetyPath = PathManager.getInstance().getVaultCloudLocalDbPath();
    deleteFiles(withCompanions(safetyPath));

    const asidePath = holdsUnsentEdits ? unsentPathBeside(livePath) : safetyPath;
    const replacesOne = existsSync(livePath);
    try {
      if (replacesOne) keepAside(livePath, asidePath);
      moveIntoPlace(stagingPath, livePath);
    } catch (error) {
      putBack(livePath, asidePath);
      throw error;
    }
    logger.info("DatabaseService: Replaced local DB from cloud staging", {
      livePath,
      localSafetyPath: asidePath,
    });
    return replacesOne && holdsUnsentEdits ? { ok: true, unsentPath: asidePath } : { ok: true };
  } catch (error) {
    logger.error("DatabaseService: replaceLocalDbFromCloud failed", error);
    return { ok: false, message: messageOf(error, "Failed to replace local DB from cloud") };
  }
}

/**
 * Brings every commit from the write-ahead log into the file, so that the file alone is the vault.
 * That needs the vault for itself: what another program wrote to it from now on would be lost.
 */
function closeCompletely(connection: Connection): void {
  try {
    connection.pragma("locking_mode = EXCLUSIVE");
    connection.exec("BEGIN IMMEDIATE; COMMIT");
    connection.pragma("wal_checkpoint(TRUNCATE)");
  } catch (cause) {
    throw new Error("The latest changes couldn't be written to the database file", { cause });
  } finally {
    connection.close();
  }
}

function unsentPathBeside(livePath: string): string {
  let time = platform().clock.now();
  const path = () => join(dirname(livePath), `zelvanti.unsent-${time}.db`);
  while (existsSync(path())) time++;
  return path();
}

/**
 * Gives the live file a second name, or a copy where the file system has no second names. A log left
 * by a crash goes along: without the key nobody can write it back.
 */
function keepAside(livePath: string, asidePath: string): void {
  try {
    linkSync(livePath, asidePath);
  } catch {
    copyWhole(livePath, asidePath);
  }
  for (const suffix of COMPANIONS) {
    if (existsSync(livePath + suffix)) copyWhole(livePath + suffix, asidePath + suffix);
  }
}

/** The live file is never missing: the last step replaces it in one go. */
function moveIntoPlace(stagingPath: string, livePath: string): void {
  const backups = PathManager.getInstance().getBackupsRoot();
  flush(stagingPath);
  deleteFiles(LOCAL_IMAGES.map((name) => join(backups, name)));
  deleteFiles(COMPANIONS.map((suffix) => livePath + suffix));
  // What belonged to the old database must be gone for good before the new one has its name.
  flushFolder(backups);
  flushFolder(dirname(livePath));
  rename(stagingPath, livePath);
  flushFolder(dirname(livePath));
}

/** Nothing was replaced: the live database gets back its log, and the name or copy aside goes. */
function putBack(livePath: string, asidePath: string): void {
  for (const suffix of COMPANIONS) {
    const isMissing = existsSync(asidePath + suffix) && !existsSync(livePath + suffix);
    if (isMissing) rename(asidePath + suffix, livePath + suffix);
  }
  deleteFiles(withCompanions(asidePath));
}

/** A crash right before the last step of a swap leaves the live file with a second name. */
export function undoInterruptedSwap(livePath: string): void {
  const live = statSync(livePath, { bigint: true, throwIfNoEntry: false });
  if (!live || live.nlink === 1n) return;
  const folder = dirname(livePath);
  const unsent = readdirSync(folder).filter((name) => UNSENT_FILE.test(name));
  const asides = unsent.map((name) => join(folder, name));
  asides.push(PathManager.getInstance().getVaultCloudLocalDbPath());
  for (const path of asides) {
    const aside = statSync(path, { bigint: true, throwIfNoEntry: false });
    if (aside?.ino === live.ino && aside.dev === live.dev) putBack(livePath, path);
  }
}

function copyWhole(from: string, to: string): void {
  const temporary = `${to}.tmp`;
  try {
    copyFileSync(from, temporary);
    flush(temporary);
    rename(temporary, to);
  } catch (error) {
    deleteFiles([temporary]);
    throw error;
  }
}

function deleteFiles(paths: string[]): void {
  for (const path of paths) deleteFile(path);
}

function flush(path: string): void {
  const descriptor = openSync(path, "r+");
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}
