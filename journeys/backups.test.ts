/** What people see of the backups in the family's drives, and do about one that fails. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { SyncStatus } from "../common/records/backup";
import { launch, type RunningApp } from "./app";

const RELATIVE = "ravi@example.com";
let app: RunningApp;
let page: Page;

beforeAll(async () => {
  app = await launch({ vault: "new" });
  page = app.page;
});
/** The relative's drive takes nothing, and whoever looks knows it. */
beforeEach(async () => {
  const { emails } = await app.call<SyncStatus>("backup.getSyncStatus");
  if (emails.some(({ email }) => email === RELATIVE)) return;
  await app.open("/");
  const everything = { operation: "write", email: RELATIVE, status: 400, times: "always" } as const;
  app.world.google.trouble(everything);
  const added = app.call("backup.addDrive", { provider: "gmail" });
  await app.consent({ email: RELATIVE });
  expect(await added).toMatchObject({ status: "success" });
  await failure().waitFor();
  await page.keyboard.press("Escape");
  await failure().waitFor({ state: "detached" });
});
afterAll(() => app?.close());

const failure = () => page.getByRole("dialog", { name: /not synced to every Drive/ });
const sharing = () => page.getByRole("dialog", { name: "Family Sharing" });
const openSharing = () => page.getByRole("button", { name: /^Sync failed/ }).click();

const focused = () =>
  page.evaluate("document.activeElement.ariaLabel ?? document.activeElement.textContent");

test("who tries a failed drive again in vain can press the same button once more", async () => {
  // It opens by itself, but only once in a window, and when the badge is there to hear of it.
  await app.open("/");
  await page.getByRole("button", { name: /^Sync failed/ }).waitFor();
  await app.call("backup.triggerSync", undefined, true);
  await failure().getByRole("button", { name: "Try again" }).focus();
  const { google } = app.world;
  const hold = google.hold({ email: RELATIVE }, "before");
  await page.keyboard.press("Enter");
  await failure().getByText("Syncing…").waitFor();
  google.letGo(hold);
  await expect.poll(focused).toBe("Try again");
  await page.keyboard.press("Escape");
  await failure().waitFor({ state: "detached" });
});

test("a drive without any backup doesn't pass for one that was synced just now", async () => {
  await openSharing();
  await sharing()
    .getByText(/^Sync failed: /)
    .waitFor();
  await sharing().getByText("Last synced: Never").waitFor();
  // However long ago that is by now.
  await sharing()
    .getByText(/^Last synced: .* ago$/)
    .waitFor();
  await page.keyboard.press("Escape");
  await sharing().waitFor({ state: "detached" });
});

test("what the drives hold stays in sight until their dialog has gone", async () => {
  await openSharing();
  await sharing().getByRole("progressbar").first().waitFor();
  const isLost = page.evaluate(async () => {
    const words = () => document.querySelector("[role=dialog]")?.textContent;
    while (words()?.includes("Storage")) await new Promise(requestAnimationFrame);
    return words() !== undefined;
  });
  await page.keyboard.press("Escape");
  expect(await isLost).toBe(false);
});

test("after a drive's removal the keyboard goes on with the next one", async () => {
  await openSharing();
  app.world.google.calm();
  await page.getByRole("button", { name: `More actions for ${RELATIVE}` }).focus();
  for (const key of ["Enter", "End", "Enter"]) await page.keyboard.press(key);
  await page.getByRole("button", { name: "Remove", exact: true }).focus();
  await page.keyboard.press("Enter");
  await expect.poll(focused).toBe("More actions for asha@example.com");
  await expect.poll(() => page.getByText(RELATIVE).count()).toBe(0);
  expect(await focused()).toBe("More actions for asha@example.com");
});
