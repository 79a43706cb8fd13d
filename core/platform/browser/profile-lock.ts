/** A browser's own lock in its profile: a link to "asha-laptop-4321", which is nowhere. On Windows there is none. */
import { readlinkSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";

const lockIn = (profile: string) => join(profile, "SingletonLock");

/**
 * A browser refuses a profile that another computer seems to use, also when it only had another name
 * before a power cut. Whoever holds the data folder's lock knows that nobody else is here.
 */
export function removeForeignLock(profile: string): void {
  const holder = readLock(profile);
  if (holder && holder.replace(/-\d+$/, "") !== hostname())
    rmSync(lockIn(profile), { force: true });
}

/** The process that uses this profile, or did when it was killed; NaN for none. */
export function browserProcess(profile: string): number {
  return Number(/\d+$/.exec(readLock(profile))?.[0]);
}

export function isRunning(id: number): boolean {
  try {
    return process.kill(id, 0);
  } catch {
    return false;
  }
}

function readLock(profile: string): string {
  try {
    return readlinkSync(lockIn(profile));
  } catch {
    return "";
  }
}
