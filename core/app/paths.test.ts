import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { useTestPlatform } from "../platform/test-platform";
import { PathManager } from "./paths";

const paths = PathManager.getInstance();
let folder: string;

beforeEach(() => {
  folder = useTestPlatform().application.folders.userData;
});

test("a first start makes every folder, a second one changes nothing", () => {
  paths.ensureDirectories();
  writeFileSync(paths.getDatabasePath(), "vault");
  paths.ensureDirectories();
  expect(readdirSync(folder).sort()).toEqual(["logs", "vault"]);
  expect(readdirSync(join(folder, "vault")).sort()).toEqual([
    "backups",
    "cloud",
    "documents",
    "zelvanti.db",
  ]);
});

test("a file in the place of a folder stops the start", () => {
  mkdirSync(paths.getVaultRoot());
  writeFileSync(paths.getBackupsRoot(), "");
  expect(() => paths.ensureDirectories()).toThrow();
  expect(existsSync(paths.getVaultCloudDir())).toBe(false);
  expect(existsSync(paths.getLogsDir())).toBe(false);
});

test("the staging folder is emptied and stays", () => {
  paths.clearVaultCloudDir();
  expect(existsSync(paths.getVaultCloudDir())).toBe(false);

  paths.ensureDirectories();
  writeFileSync(paths.getVaultCloudStagingDbPath(), "x");
  writeFileSync(paths.getVaultCloudLocalDbPath(), "x");
  paths.clearVaultCloudDir();
  expect(readdirSync(paths.getVaultCloudDir())).toEqual([]);

  mkdirSync(join(paths.getVaultCloudDir(), "folder"));
  expect(() => paths.clearVaultCloudDir()).toThrow();
});
