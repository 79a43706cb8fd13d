import { beforeEach, describe, expect, it } from "vitest";
import type { VaultFolder } from "../../../common/records/documents";
import type { Connection } from "../../store/connection";
import { openTestVault } from "../../store/test-vault";
import { ensureFolderExists } from "./ensure-folder";
import {
  createFolder,
  deleteFolder,
  listFiles,
  listFoldersWithStats,
  moveFile,
  renameFolder,
} from "./folder-service";

let db: Connection;

beforeEach(async () => {
  db = (await openTestVault()).database.getDatabase();
});

function made(name: string): VaultFolder {
  const answer = createFolder(name);
  if (!answer.success) throw new Error(answer.error);
  return answer.folder;
}

function put(name: string, folderId: number | null, updatedAt = "2025-01-01 00:00:00"): void {
  db.prepare(
    `INSERT INTO documents (doc_uuid, local_path, original_filename, file_size_bytes, mime_type,
       content_hash, folder_id, updated_at) VALUES (?, ?, ?, 1, 'text/plain', ?, ?, ?)`,
  ).run(name, `${name}.enc`, name, name, folderId, updatedAt);
}

const names = () => {
  const answer = listFoldersWithStats();
  return answer.success && answer.folders.map(({ name, sort_order }) => `${sort_order} ${name}`);
};
const files = (folderId: number | null) => {
  const answer = listFiles(folderId);
  return answer.success && answer.documents.map(({ id }) => id);
};

describe("a folder's name", () => {
  it("is written in one way, and each only once", () => {
    expect(made("  tax  RETURNS 2024 ").name).toBe("Tax Returns 2024");
    const taken = { success: false, error: "Folder with this name already exists." };
    expect(createFolder("TAX returns 2024")).toEqual(taken);
    const { id } = made("vehicles");
    expect(renameFolder(id, "tax returns  2024")).toEqual(taken);
    // The root's.
    expect([createFolder(" documents"), renameFolder(id, "DOCUMENTS")]).toEqual([taken, taken]);
    expect(renameFolder(id, "VEHICLES")).toMatchObject({ folder: { name: "Vehicles" } });
    expect(renameFolder(99, "Loans")).toEqual({ success: false, error: "Folder not found." });
    const empty = { success: false, error: "Folder name cannot be empty." };
    expect([createFolder(" \t"), renameFolder(id, "")]).toEqual([empty, empty]);
    expect(names()).toEqual(["0 Tax Returns 2024", "1 Vehicles"]);
  });

  it("that somebody has taken is left as it is when a folder is made unasked", () => {
    made("mary");
    db.exec("UPDATE document_folders SET name = 'MARY'");
    const version = db.prepare("SELECT current_version FROM db_version").pluck();
    const before = version.get();
    for (const name of ["Mary", "  ", null]) ensureFolderExists(name);
    expect(version.get()).toBe(before);
    ensureFolderExists("ravi  KUMAR");
    expect(names()).toEqual(["0 MARY", "1 Ravi Kumar"]);
  });
});

it("a folder goes only when it is empty, and the next one takes its place in the order", () => {
  const [first, second] = [made("Loans"), made("Deeds")];
  put("a", second.id);
  const refused = (remaining: string) => ({
    success: false,
    error: `Remove all documents from this folder first (${remaining} remaining).`,
  });
  expect(deleteFolder(second.id)).toEqual(refused("1 document"));
  put("b", second.id);
  expect(deleteFolder(second.id)).toEqual(refused("2 documents"));
  expect(moveFile("a", first.id)).toEqual({ success: true });
  expect(moveFile("b", null)).toEqual({ success: true });
  expect(deleteFolder(second.id)).toEqual({ success: true });
  expect(deleteFolder(second.id)).toEqual({ success: true });
  made("Tax");
  expect(names()).toEqual(["0 Loans", "1 Tax"]);
});

it("lists the newest first, also within one second, and counts what is there", () => {
  const { id, updated_at } = made("Deeds");
  expect(listFoldersWithStats()).toMatchObject({
    folders: [{ file_count: 0, last_updated: updated_at }],
  });
  put("old", id, "2024-12-31 23:59:59");
  for (const name of ["b", "a", "c"]) put(name, id);
  put("removed", null);
  db.exec("UPDATE documents SET status = 'deleted' WHERE doc_uuid = 'removed'");
  expect(files(id)).toEqual(["c", "a", "b", "old"]);
  expect([files(null), files(99)]).toEqual([[], []]);
  expect(listFoldersWithStats()).toMatchObject({
    folders: [{ file_count: 4, last_updated: "2025-01-01 00:00:00" }],
  });
});

it("moves a document only to where it isn't yet, and only to a folder that exists", () => {
  const { id } = made("Deeds");
  put("a", id);
  expect(moveFile("a", id)).toEqual({ success: true, unchanged: true });
  expect(db.prepare("SELECT updated_at FROM documents").pluck().get()).toBe("2025-01-01 00:00:00");
  db.exec("UPDATE documents SET created_at = '2024-12-31 23:59:59'");
  expect(moveFile("a", null)).toEqual({ success: true });
  // As old as before.
  expect(listFiles(null)).toMatchObject({ documents: [{ createdAt: "2024-12-31 23:59:59" }] });
  expect(moveFile("a", 99)).toEqual({ success: false, error: "Folder not found." });
  expect(moveFile("z", null)).toEqual({ success: false, error: "Document not found." });
  db.exec("UPDATE documents SET status = 'deleted'");
  expect(moveFile("a", null)).toEqual({ success: false, error: "Document not found." });
});
