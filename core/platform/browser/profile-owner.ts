/**
 * Which browser made the profile that our window's browser uses. Another one, another channel or an older
 * version may not cope with what it finds there, so it begins with an empty one. Of the vault there is
 * nothing in it; what gets lost is how dark and how large somebody likes the pages.
 */
import { mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { systemClock } from "../clock";
import { browserProcess, isRunning, removeForeignLock } from "./profile-lock";

const markIn = (profile: string) => join(profile, "made-by.txt");

/** How long an earlier browser, left behind by a crash, may take to end. */
const PATIENCE_MS = 5000;

/** Only for whoever holds the data folder's lock. */
export async function takeProfile(profile: string, program: string): Promise<void> {
  removeForeignLock(profile);
  // One name can stand for the channel that is chosen at present.
  const browser = realpathSync(program);
  if (read(markIn(profile)) === browser) return;
  const earlier = browserProcess(profile);
  for (let waited = 0; isRunning(earlier) && waited < PATIENCE_MS; waited += 100)
    await systemClock.sleep(100);
  await deleteProfile(profile);
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  writeFileSync(markIn(profile), browser);
}

/**
 * Windows deletes nothing that is in use: there these repetitions are the wait. Those of `rm` itself begin
 * anew for each folder around the file, which takes hours.
 */
async function deleteProfile(profile: string): Promise<void> {
  for (let waited = 0; ; waited += 100) {
    try {
      return await rm(profile, { recursive: true, force: true });
    } catch (cause) {
      const reason = `what an earlier one left can't be deleted: ${profile}`;
      if (waited >= PATIENCE_MS) throw new Error(`The browser did not start: ${reason}`, { cause });
    }
    await systemClock.sleep(100);
  }
}

/** The next browser gets an empty one. */
export function disownProfile(profile: string): void {
  rmSync(markIn(profile), { force: true });
}

/** The main number of the version that used it last, which browsers write down there; NaN before the first. */
export function lastVersion(profile: string): number {
  return Number.parseInt(read(join(profile, "Last Version")), 10);
}

function read(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
