/**
 * Tells a full disk, and files that may not be changed, from everything else that can go wrong: nothing
 * works until somebody has seen to that.
 */
import { statfsSync } from "node:fs";
import { FILES_LOCKED } from "../../common/records/app-mode";
import { PathManager } from "./paths";

export const DISK_FULL = "Your disk is full. Free up some space and try again.";

/** The system's words for it, the one for a user's share of a disk, and the database engine's. */
const CODES = ["ENOSPC", "EDQUOT", "SQLITE_FULL"];

/** Less than the database engine needs to open a file. */
const NO_ROOM_BYTES = 65_536;

export function isDiskFull(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { code = "", cause } = error as NodeJS.ErrnoException;
  // Of most failures on the way the engine only says that reading or writing failed.
  return (
    CODES.includes(code) || (code.startsWith("SQLITE_IOERR") && hasNoRoom()) || isDiskFull(cause)
  );
}

export function hasNoRoom(): boolean {
  try {
    const { bavail, bsize } = statfsSync(PathManager.getInstance().getUserDataPath());
    return bavail * bsize < NO_ROOM_BYTES;
  } catch {
    return false;
  }
}

/** There are others of the kind: one is for a file that was moved away. */
const LOCKED_CODES = ["SQLITE_READONLY", "SQLITE_READONLY_DIRECTORY"];

/** As after a copy from a disc, or when another user has made them. */
export function areFilesLocked(error: unknown): boolean {
  return LOCKED_CODES.includes((Object(error) as NodeJS.ErrnoException).code ?? "");
}

/** For a gate of the application's mode: no connection and no support can help then. */
export function refusalOfDisk(error: unknown): { refusal?: string } {
  if (areFilesLocked(error)) return { refusal: FILES_LOCKED };
  return isDiskFull(error) || hasNoRoom() ? { refusal: DISK_FULL } : {};
}
