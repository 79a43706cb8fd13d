/*
 * Exercises the credentials file on disk: one test writes through the opened store and reads back
 * through a second instance, the other shows that damaged text fails both reading and writing and
 * stays as it was.
 */
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { CredentialFile, openCredentialStore } from "./credential-store";
import { freshFolder } from "./test-platform";

it("keeps credentials in a private file, and says so, when the data folder was chosen", async () => {
  // Without this setting macOS and Windows would hand out the system's store.
  vi.stubEnv("ZELVANTI_DATA_FOLDER", "chosen");
  const folder = freshFolder();
  const report = vi.fn();
  const store = openCredentialStore(folder, report);
  // Neither entry gets lost, because each call reads and writes the file without an await in
  // between.
  await Promise.all([store.set("app", "one", "1"), store.set("app", "two", "2")]);
  expect(await store.delete("app", "one")).toBe(true);
  expect(await store.delete("app", "one")).toBe(false);

  const path = join(folder, "credentials.json");
  const afterRestart = new CredentialFile(path);
  expect([await afterRestart.get("app", "one"), await afterRestart.get("app", "two")]).toEqual([
    null,
    "2",
  ]);
  expect(report).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(path));
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);
});

it("never takes a damaged file for an empty one", async () => {
  const path = join(freshFolder(), "credentials.json");
  writeFileSync(path, '{"app":{"one"');
  const store = new CredentialFile(path);
  await expect(store.get("app", "one")).rejects.toThrow("damaged");
  await expect(store.set("app", "two", "2")).rejects.toThrow("damaged");
  // The failed set stopped at reading, before anything was written.
  expect(readFileSync(path, "utf8")).toBe('{"app":{"one"');
});
