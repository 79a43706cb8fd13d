/**
 * What a kill leaves is the disk as it is at that moment. So the data folder is copied before every
 * write, by file or by database, and a test opens the vault in each of the copies.
 */
import fs, { cpSync, mkdtempSync, rmSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PathManager } from "../app/paths";
import { useTestPlatform } from "../platform/test-platform";
import { DatabaseService } from "./database";
import type { TestVault } from "./test-vault";

const folders: string[] = [];

/** The copies, one for each write that the work makes. */
export async function momentsOf(vault: TestVault, work: () => unknown): Promise<string[]> {
  const statements = Object.getPrototypeOf(vault.database.getDatabase().prepare("SELECT 1"));
  const { writeFileSync, renameSync } = fs;
  const { run } = statements;
  const dataFolder = vault.platform.application.folders.userData;
  const moments: string[] = [];
  const keepMoment = () => {
    const copy = mkdtempSync(join(tmpdir(), "zelvanti-moment-"));
    folders.push(copy);
    cpSync(dataFolder, copy, { recursive: true });
    moments.push(copy);
  };
  const after = <Args extends unknown[], Answer>(write: (...args: Args) => Answer) =>
    function (this: unknown, ...args: Args): Answer {
      keepMoment();
      return write.apply(this, args);
    };
  fs.writeFileSync = after(writeFileSync) as typeof writeFileSync;
  fs.renameSync = after(renameSync);
  statements.run = after(run);
  syncBuiltinESMExports();
  try {
    await work();
  } finally {
    Object.assign(fs, { writeFileSync, renameSync });
    statements.run = run;
    syncBuiltinESMExports();
  }
  return moments;
}

export async function openAt(vault: TestVault, moment: string): Promise<void> {
  vault.database.close();
  useTestPlatform({ folder: moment });
  await vault.database.openDatabase(vault.key, PathManager.getInstance().getDatabasePath());
}

/** After each test. */
export function forgetMoments(): void {
  // Windows deletes nothing that is open.
  DatabaseService.getInstance().close();
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
}
