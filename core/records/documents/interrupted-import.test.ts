import { rmSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { PathManager } from "../../app/paths";
import { forgetMoments, momentsOf, openAt } from "../../store/test-moments";
import type { TestVault } from "../../store/test-vault";
import { getDocumentContent } from "./document-store";
import { removeFromVault } from "./document-vault";
import { createFolder, listFiles } from "./folder-service";
import { add, openTestDocuments, pickable } from "./test-documents";

const FOLDER = 1;
const TEXT = "the deed";

let vault: TestVault;

beforeEach(async () => {
  vault = await openTestDocuments();
  vault.database.getDatabase().exec(`
    INSERT INTO emails (email, provider, provider_connected, backup_enabled)
    VALUES ('asha@example.com', 'gmail', 1, 1)`);
  createFolder("Deeds");
});

afterEach(forgetMoments);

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
    const moments = await momentsOf(vault, () => add(path, FOLDER));
    expect(moments.length).toBeGreaterThan(4);
    for (const moment of moments) {
      await openAt(vault, moment);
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
  const moments = await momentsOf(vault, () => add(path, FOLDER));
  for (const moment of moments) {
    await openAt(vault, moment);
    await add(path, FOLDER);
    expect(await listed(FOLDER)).toEqual([TEXT]);
    const state = vault.database.getDatabase().prepare("SELECT sync_status FROM document_sync");
    expect(state.pluck().all()).toEqual(["pending"]);
  }
});
