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
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { logger } from "../app/log";
import { PathManager } from "../app/paths";
import { platform } from "../platform/platform";
import { type Connection, companionsOf, withCompanions } from "./connection";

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
const LOCAL_IMAGES = ["zelvanti.enc", "zelvanti.db"];

const UNSENT_FILE = /^zelvanti\.unsent-\d+\.db/;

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
    const safetyPath = PathManager.getInstance().getVaultCloudLocalDbPath();
    deleteFiles(withCompanions(safetyPath));
    flush(stagingPath, "r+");

    const asidePath = holdsUnsentEdits ? unsentPathBeside(livePath) : safetyPath;
    const replacesOne = existsSync(livePath);
    if (replacesOne) keepAside(livePath, asidePath);
    moveIntoPlace(stagingPath, livePath, asidePath);
    logger.info("DatabaseService: Replaced local DB from cloud staging", {
      livePath,
      localSafetyPath: asidePath,
    });
    return replacesOne && holdsUnsentEdits ? { ok: true, unsentPath: asidePath } : { ok: true };
  } catch (error) {
    logger.error("DatabaseService: replaceLocalDbFromCloud failed", error);
    const message = error instanceof Error && error.message;
    return { ok: false, message: message || "Failed to replace local DB from cloud" };
  }
}

/** Brings every commit from the write-ahead log into the file, so that the file alone is the vault. */
function closeCompletely(connection: Connection): void {
  try {
    const [outcome] = connection.pragma("wal_checkpoint(TRUNCATE)") as { busy: number }[];
    if (outcome?.busy)
      throw new Error("The latest changes couldn't be written to the database file");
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
  for (const [log, copy] of pairs(companionsOf(livePath), companionsOf(asidePath))) {
    if (existsSync(log)) copyWhole(log, copy);
  }
}

function moveIntoPlace(stagingPath: string, livePath: string, asidePath: string): void {
  try {
    deleteFiles(companionsOf(livePath));
    deleteFiles(LOCAL_IMAGES.map((name) => join(PathManager.getInstance().getBackupsRoot(), name)));
    renameSync(stagingPath, livePath);
  } catch (error) {
    for (const [copy, log] of pairs(companionsOf(asidePath), companionsOf(livePath))) {
      if (existsSync(copy)) renameSync(copy, log);
    }
    deleteFiles([asidePath]);
    throw error;
  }
  flushFolder(dirname(livePath));
}

/** A crash right before the swap leaves the live file with a second name; nothing was replaced. */
export function forgetInterruptedSwap(livePath: string): void {
  const live = statSync(livePath, { bigint: true });
  if (live.nlink === 1n) return;
  const folder = dirname(livePath);
  for (const name of readdirSync(folder)) {
    if (!UNSENT_FILE.test(name)) continue;
    const path = join(folder, name);
    const other = statSync(path, { bigint: true });
    if (other.ino === live.ino && other.dev === live.dev) deleteFiles(withCompanions(path));
  }
}

function copyWhole(from: string, to: string): void {
  const temporary = `${to}.tmp`;
  copyFileSync(from, temporary);
  flush(temporary, "r+");
  renameSync(temporary, to);
}

function deleteFiles(paths: string[]): void {
  for (const path of paths) rmSync(path, { force: true });
}

function flush(path: string, access: "r" | "r+"): void {
  const descriptor = openSync(path, access);
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/** Makes the new names last; some systems can't do that for a folder. */
function flushFolder(folder: string): void {
  try {
    flush(folder, "r");
  } catch {}
}

function pairs(first: string[], second: string[]): [string, string][] {
  return first.map((path, index) => [path, second[index]!]);
}
