/**
 * What a kill leaves is the disk as it is at that moment. So the data folder is copied before every
 * write of an import, and the vault is opened in each of the copies.
 */
import fs, { cpSync, mkdtempSync, rmSync, truncateSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { PathManager } from "../../app/paths";
import { useTestPlatform } from "../../platform/test-platform";
import type { TestVault } from "../../store/test-vault";
import { getDocumentContent } from "./document-store";
import { removeFromVault } from "./document-vault";
import { createFolder, listFiles } from "./folder-service";
import { add, openTestDocuments, pickable } from "./test-documents";

const FOLDER = 1;
const TEXT = "the deed";

let vault: TestVault;
const moments: string[] = [];
let stopWatching = () => {};

beforeEach(async () => {
  vault = await openTestDocuments();
  vault.database.getDatabase().exec(`
    INSERT INTO emails (email, provider, provider_connected, backup_enabled)
    VALUES ('asha@example.com', 'gmail', 1, 1)`);
  createFolder("Deeds");
});

afterEach(() => {
  stopWatching();
  for (const folder of moments.splice(0)) rmSync(folder, { recursive: true });
});

/** Keeps the disk as it is before each write to it, by file or by database. */
function watchWrites(): void {
  const statements = Object.getPrototypeOf(vault.database.getDatabase().prepare("SELECT 1"));
  const { writeFileSync, renameSync } = fs;
  const { run } = statements;
  const dataFolder = vault.platform.application.folders.userData;
  const keepMoment = () => {
    const copy = mkdtempSync(join(tmpdir(), "zelvanti-moment-"));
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
  stopWatching = () => {
    Object.assign(fs, { writeFileSync, renameSync });
    statements.run = run;
    syncBuiltinESMExports();
    stopWatching = () => {};
  };
}

async function openAt(folder: string): Promise<void> {
  vault.database.close();
  useTestPlatform({ folder });
  await vault.database.openDatabase(vault.key, PathManager.getInstance().getDatabasePath());
}

async function listed(folderId: number | null): Promise<string[]> {
  const files = listFiles(folderId);
  if (!files.success) throw new Error(files.error);
  const contents = await Promise.all(files.documents.map(({ id }) => getDocumentContent(id)));
  return contents.map((one) => (one.success ? Buffer.from(one.data).toString() : one.error));
}

const before: Record<string, (path: string) => Promise<void>> = {
  "is new": async () => {},
  "was removed": async (path) => {
    removeFromVault((await add(path)).documentId);
  },
  "was removed and lost": async (path) => {
    const { documentId } = await add(path);
    removeFromVault(documentId);
    rmSync(join(PathManager.getInstance().getDocumentsDir(), `${documentId}.enc`));
  },
};

it.each(Object.keys(before))(
  "a kill while a file comes in that %s leaves only documents that open, and the way free",
  async (what) => {
    const path = pickable("deed.txt", TEXT);
    await before[what]?.(path);
    watchWrites();
    await add(path, FOLDER);
    stopWatching();
    expect(moments.length).toBeGreaterThan(4);
    for (const moment of moments) {
      await openAt(moment);
      const found = [...(await listed(null)), ...(await listed(FOLDER))];
      expect([[], [TEXT]]).toContainEqual(found);
      await add(path, FOLDER);
      expect([await listed(null), await listed(FOLDER)]).toEqual([[], [TEXT]]);
    }
  },
);

it("a kill while a damaged document is mended leaves it to be mended, or to be sent", async () => {
  const path = pickable("deed.txt", TEXT);
  const { documentId } = await add(path, FOLDER);
  truncateSync(join(PathManager.getInstance().getDocumentsDir(), `${documentId}.enc`), 20);
  vault.database.getDatabase().exec("UPDATE document_sync SET sync_status = 'success'");
  watchWrites();
  await add(path, FOLDER);
  stopWatching();
  for (const moment of moments) {
    await openAt(moment);
    await add(path, FOLDER);
    expect(await listed(FOLDER)).toEqual([TEXT]);
    const state = vault.database.getDatabase().prepare("SELECT sync_status FROM document_sync");
    expect(state.pluck().all()).toEqual(["pending"]);
  }
});
