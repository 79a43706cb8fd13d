/**
 * Writes what an import read to temporary files, so that a developer can see why a statement was
 * refused. They hold PANs and holdings in the clear, so they are written only when a setting asks for
 * them, never by an installed application, and only this user can read them.
 */
import { writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { logger } from "../../app/log";
import { systemClock } from "../../platform/clock";
import { platform } from "../../platform/platform";
import { setting } from "../../platform/settings";

let isSwitchedOn: boolean | null = null;

/** For a thread beside the core, which has no platform to ask. */
export function switchDebugDumps(on: boolean): void {
  isSwitchedOn = on;
}

export function debugDumpsEnabled(): boolean {
  if (isSwitchedOn !== null) return isSwitchedOn;
  return !platform().application.isPackaged && setting("ZELVANTI_STATEMENT_DUMPS") === "1";
}

/** Answers the file's path, and logs it after `announcement` if there is one. */
export function writeDebugJsonToTemp(value: unknown, prefix: string, announcement?: string) {
  return dump(() => JSON.stringify(value, null, 2), prefix, "json", announcement);
}

export function writeDebugLinesToTemp(lines: string[], prefix: string, announcement?: string) {
  return dump(() => lines.join("\n"), prefix, "txt", announcement);
}

function dump(content: () => string, prefix: string, ending: string, announcement?: string) {
  if (!debugDumpsEnabled()) return null;
  try {
    const path = writeNewFile(content(), join(tmpdir(), prefix), ending);
    if (announcement) logger.debug(announcement, path);
    return path;
  } catch (error) {
    // A full disk must not stop the import that is being looked at.
    logger.debug("Debug dump failed:", error);
    return null;
  }
}

/** Two dumps of the same millisecond get different names; a file that is there stays untouched. */
function writeNewFile(text: string, start: string, ending: string): string {
  for (let time = systemClock.now(); ; time++) {
    const path = `${start}${time}.${ending}`;
    try {
      writeFileSync(path, text, { flag: "wx", mode: 0o600 });
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}
