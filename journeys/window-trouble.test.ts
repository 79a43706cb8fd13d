/** What goes wrong around the window: nobody may be kept out by it, and nobody let in. */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { launch, type RunningApp } from "./app";

let app: RunningApp;

beforeAll(async () => {
  app = await launch({ vault: "new" });
});
afterAll(() => app?.close());

/** The browser's own: it names the process. */
const lockOfProfile = () => join(app.dataFolder, "browser", "SingletonLock");
const unlockButton = () => app.page.getByRole("button", { name: "Unlock Zelvanti" });

test.each([
  [
    "a lock of the computer's earlier name",
    (profile: string) => symlinkSync("asha-old-laptop-4321", join(profile, "SingletonLock")),
  ],
  [
    "preferences that say nothing",
    (profile: string) => writeFileSync(join(profile, "Default", "Preferences"), "null"),
  ],
  [
    "preferences that can't be read",
    (profile: string) => {
      rmSync(join(profile, "Default", "Preferences"));
      mkdirSync(join(profile, "Default", "Preferences"));
    },
  ],
])("after a power cut the window opens in spite of %s", async (_name, damage) => {
  await app.kill();
  const profile = join(app.dataFolder, "browser");
  // Its browser still ends in good order, and writes down what it knows.
  await expect.poll(() => readdirSync(profile)).not.toContain("SingletonLock");
  damage(profile);
  await app.start();
  await unlockButton().waitFor();
});

test("a browser that no longer answers keeps the application from ending no more than itself", async () => {
  const [, browser] = /-(\d+)$/.exec(readlinkSync(lockOfProfile())) ?? [];
  process.kill(Number(browser), "SIGSTOP");
  expect(await app.quit()).toBe(0);
  await expect.poll(() => existsSync(`/proc/${browser}`)).toBe(false);
  await app.start();
});
