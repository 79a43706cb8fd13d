/*
 * Takes a profile for one program, then again for the same or another, and sees whether its
 * contents survive. Before each test the profile belongs to "chrome" and holds a Preferences file,
 * whose presence later tells kept from emptied. The platform-bound tests add a live process that
 * takeProfile has to wait for.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { freshFolder } from "../test-platform";
import { disownProfile, takeProfile } from "./profile-owner";

let folder: string;
let profile: string;
const browser = (name: string) => join(folder, name);
const isKept = () => existsSync(join(profile, "Preferences"));

beforeEach(async () => {
  folder = freshFolder();
  profile = join(folder, "browser");
  // Empty files will do, but they must exist: takeProfile resolves the program's real path, which
  // throws for a missing one.
  for (const name of ["chrome", "edge"]) writeFileSync(browser(name), "");
  await takeProfile(profile, browser("chrome"));
  writeFileSync(join(profile, "Preferences"), "{}");
});

test("a browser keeps its own profile, and begins anew in any other", async () => {
  await takeProfile(profile, browser("chrome"));
  expect(isKept()).toBe(true);
  await takeProfile(profile, browser("edge"));
  expect(isKept()).toBe(false);
  writeFileSync(join(profile, "Preferences"), "{}");
  // With the mark gone even "edge", which made this profile, counts as another browser.
  disownProfile(profile);
  await takeProfile(profile, browser("edge"));
  expect(isKept()).toBe(false);
});

// On Windows nobody can delete what is in use.
test.skipIf(process.platform === "win32")(
  "an earlier browser ends before its profile goes",
  async () => {
    const earlier = spawn("cat");
    // The link must name this computer, or takeProfile would remove it and find no process to wait
    // for.
    symlinkSync(`${hostname()}-${earlier.pid}`, join(profile, "SingletonLock"));
    const keptUntilItsEnd = new Promise((resolve) => earlier.once("exit", () => resolve(isKept())));
    const taken = takeProfile(profile, browser("edge"));
    earlier.stdin.end();
    expect(await keptUntilItsEnd).toBe(true);
    await taken;
    expect(isKept()).toBe(false);
  },
);

test.runIf(process.platform === "win32")(
  "a profile that stays in use holds a start up for seconds, however deep the file lies",
  async () => {
    const cwd = join(profile, "Default", "Cache", "Cache_Data");
    mkdirSync(cwd, { recursive: true });
    const other = spawn(process.execPath, ["-e", "process.stdin.resume()"], { cwd });
    onTestFinished(() => void other.kill());
    await once(other, "spawn");
    // No lock names a process here, so the whole wait is deletion: tries at 0, 100 and so on to
    // 5000 ms, 51 in all.
    const taken = takeProfile(profile, browser("edge"));
    await expect(taken).rejects.toThrow("what an earlier one left can't be deleted");
  },
);
