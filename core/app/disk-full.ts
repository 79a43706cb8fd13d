/** Tells a full disk from everything else that can go wrong, for nothing works until there is room. */
import { statfsSync } from "node:fs";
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

/** For a gate of the application's mode: no connection and no support can help then. */
export function refusalOfDisk(error: unknown): { refusal?: string } {
  return isDiskFull(error) || hasNoRoom() ? { refusal: DISK_FULL } : {};
}
