/** A vault whose file was damaged on the disk, all but the few pages that a sign-in reads. */
import { closeSync, fstatSync, openSync, writeSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { launch, type RunningApp } from "./app";
import { MASTER_PASSWORD } from "./prepared-vaults";

const PAGE = 4096;
let app: RunningApp;

beforeAll(async () => {
  app = await launch({ vault: "new" });
  await app.quit();
  const file = openSync(join(app.dataFolder, "vault", "zelvanti.db"), "r+");
  writeSync(file, Buffer.alloc(64, 7), 0, 64, fstatSync(file).size - PAGE / 2);
  closeSync(file);
  await app.restart();
});
afterAll(() => app?.close());

test("opens, and says at once what is wrong with it", async () => {
  await app.page.getByLabel("Master Password").fill(MASTER_PASSWORD);
  await app.page.keyboard.press("Enter");
  const dialog = app.page.getByRole("dialog", { name: "Your changes are not synced" });
  await dialog.getByText("Database appears to be corrupted. Please contact support.").waitFor();
  await dialog.getByRole("button", { name: "Close" }).click();
  await app.page.getByRole("button", { name: /^Sync failed/ }).waitFor();
  expect(await app.call("background.getNotifications")).toContainEqual(
    expect.objectContaining({ title: "Vault damaged", type: "error" }),
  );
});
