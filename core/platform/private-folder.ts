import { chmodSync, statSync } from "node:fs";

/**
 * Logs and the like are readable by themselves, so the data folder may let nobody else in, also one that
 * was there before. Windows has no such bits: there the user's own folders are closed already, and who
 * may enter any other one is up to whoever chose it.
 */
export function closeToOthers(folder: string): void {
  if (process.platform === "win32") return;
  try {
    chmodSync(folder, statSync(folder).mode & 0o700);
  } catch {} // Somebody else's folder, or a disk without such bits.
}
