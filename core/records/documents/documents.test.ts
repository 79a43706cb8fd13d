import {
  appendFileSync,
  copyFileSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { EntityTableName } from "../../../common/records/documents";
import { configureLogging } from "../../app/log";
import { PathManager } from "../../app/paths";
import { hidingVault, RequestRegistry } from "../../app/requests";
import { loggedText } from "../../app/test-logs";
import { SessionManager } from "../../keys/session";
import { AppModeService } from "../../notices/app-mode";
import type { TestPlatform } from "../../platform/test-platform";
import { SecurityService } from "../../security/security-service";
import type { Connection } from "../../store/connection";
import { DocumentSyncService } from "../../sync/backup/documents/document-sync";
import { saveToFile } from "./document-export";
import { documents as feature } from "./document-requests";
import { getDocumentContent } from "./document-store";
import {
  addToVault,
  attachDocumentsToEntity,
  getDocumentsForEntity,
  removeAttachment,
  removeFromVault,
} from "./document-vault";
import { createFolder, deleteFolder, listFiles } from "./folder-service";
import { add, documentFiles, openTestDocuments, pickable } from "./test-documents";

let db: Connection;
let platform: TestPlatform;

beforeEach(async () => {
  ({ db, platform } = await openTestDocuments());
  db.exec(`INSERT INTO emails (email, provider, provider_connected, backup_enabled)
           VALUES ('asha@example.com', 'gmail', 1, 1)`);
});

async function textOf(documentId: string): Promise<string> {
  const answer = await getDocumentContent(documentId);
  return answer.success ? Buffer.from(answer.data).toString() : answer.error;
}

function folder(name: string): number {
  const answer = createFolder(name);
  if (!answer.success) throw new Error(answer.error);
  return answer.folder.id;
}

const inVault = (name: string) => join(PathManager.getInstance().getDocumentsDir(), name);
const row = (documentId: string) =>
  db.prepare("SELECT * FROM documents WHERE doc_uuid = ?").get(documentId);
const syncStates = () => db.prepare("SELECT sync_status FROM document_sync").pluck().all();
const sent = () =>
  db.exec("UPDATE document_sync SET sync_status = 'success', cloud_file_id = 'object'");
const refusal = (error: string) => ({ success: false, error });

describe("a file that is added", () => {
  it("is sealed in one file, and its text stands nowhere else", async () => {
    const text = "the locker is at the State Bank ".repeat(32).slice(0, 1000);
    const { documentId } = await add(pickable("locker.txt", text));
    expect(documentFiles()).toEqual([`${documentId}.enc`]);
    expect(statSync(inVault(`${documentId}.enc`)).size).toBe(1028);
    const dataFolder = platform.application.folders.userData;
    for (const file of readdirSync(dataFolder, { recursive: true, withFileTypes: true }))
      if (file.isFile())
        expect(readFileSync(join(file.parentPath, file.name)).includes("locker is")).toBe(false);
    expect(await getDocumentContent(documentId)).toEqual({
      success: true,
      data: Buffer.from(text),
      mimeType: "text/plain",
      originalFilename: "locker.txt",
    });
    expect(syncStates()).toEqual(["pending"]);
  });

  it("again makes no second one, but moves to the place that was chosen now", async () => {
    const path = pickable("deed.pdf", "%PDF-1.7");
    const deeds = folder("Deeds");
    const both = await Promise.all([add(path), add(path)]);
    expect(both.filter(({ isNew }) => isNew)).toHaveLength(1);
    const { documentId } = await add(path, deeds);
    expect(both.map((one) => one.documentId)).toEqual([documentId, documentId]);
    expect(listFiles(deeds)).toMatchObject({ documents: [{ id: documentId }] });
    expect(documentFiles()).toHaveLength(1);
    await add(path);
    expect(listFiles(null)).toMatchObject({ documents: [{ id: documentId }] });
  });

  it("is another one when only the hash of content and name is the same", async () => {
    const files = [
      ["1x.txt", "a"],
      ["x.txt", "a1"],
      ["x.txt", "a1"],
      ["1x.txt", "a"],
    ];
    const ids: string[] = [];
    for (const [name = "", text = ""] of files) {
      const { documentId } = await add(pickable(name, text));
      expect(await textOf(documentId)).toBe(text);
      ids.push(documentId);
    }
    expect(new Set(ids).size).toBe(2);
  });

  it.each([
    ["photo.png", "\xff\xd8\xff\xe0", "image/jpeg"],
    ["photo", "\x89PNG\r\n\x1a\n", "image/png"],
    ["letter.doc", "\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1", "application/msword"],
    ["sheet.XLSX", "PK\x03\x04", /spreadsheetml\.sheet$/],
    ["list.CSV", "a;b", "text/csv"],
    ["notes", "a;b", "application/octet-stream"],
    ["odd.constructor", "", "application/octet-stream"],
  ])("%s gets its type by its content, else by its name", async (name, start, type) => {
    const { documentId } = await add(pickable(name, Buffer.from(start, "latin1")));
    expect(row(documentId)).toMatchObject({
      mime_type: typeof type === "string" ? type : expect.stringMatching(type),
    });
  });

  it("isn't taken in when it is a database, whatever it is called", async () => {
    const database = pickable("Policy schedule.pdf", db.serialize());
    const sentence = "This file is a database and can't be kept here.";
    for (const place of [null, folder("Policies")])
      expect(await addToVault(database, place)).toEqual(refusal(sentence));
    expect(documentFiles()).toEqual([]);
    await add(pickable("letter.txt", "SQLite format 3 is what you need"));
  });

  it("leaves nothing behind when it can't be taken in", async () => {
    const path = pickable("deed.pdf", "%PDF-1.7");
    expect(await addToVault("", null)).toEqual(refusal("Invalid file path"));
    expect(await addToVault(`${path}.not`, null)).toEqual(refusal("File not found"));
    expect(await addToVault(join(path, ".."), null)).toEqual(refusal("File not found"));
    expect(await addToVault(path, 7)).toEqual(refusal("Folder not found."));

    const deeds = folder("Deeds");
    for (const write of ["INSERT", "UPDATE"]) {
      db.exec(
        `CREATE TRIGGER full BEFORE ${write} ON documents BEGIN SELECT RAISE(ABORT, 'x'); END`,
      );
      expect(await addToVault(path, deeds)).toEqual(refusal("Failed to save document metadata"));
      db.exec("DROP TRIGGER full");
    }
    SessionManager.getInstance().clearBackupKeys();
    expect(await addToVault(path, null)).toEqual(refusal("User not authenticated"));
    expect(documentFiles()).toEqual([]);
    expect(db.prepare("SELECT COUNT(*) FROM documents").pluck().get()).toBe(0);
  });

  it("isn't put into a folder that goes while it is read", async () => {
    const deeds = folder("Deeds");
    const adding = addToVault(pickable("deed.pdf", "%PDF-1.7"), deeds);
    expect(deleteFolder(deeds)).toEqual({ success: true });
    expect(await adding).toEqual(refusal("Folder not found."));
    expect(documentFiles()).toEqual([]);
  });

  it("is refused when another computer takes over while it is read", async () => {
    const adding = addToVault(pickable("deed.pdf", "%PDF-1.7"), null);
    AppModeService.getInstance().reset();
    expect(await adding).toEqual({ blocked: true });
    expect(documentFiles()).toEqual([]);
  });

  it("is refused while somebody still writes it", async () => {
    const path = pickable("scan.pdf", "%PDF-1.7 first page");
    const adding = addToVault(path, null);
    appendFileSync(path, ", second page");
    expect(await adding).toEqual(refusal("Failed to read file"));
    const { documentId } = await add(path);
    expect(await textOf(documentId)).toBe("%PDF-1.7 first page, second page");
  });
});

describe("a damaged file of the vault", () => {
  const damages: [string, (path: string) => void][] = [
    ["cut short", (path) => truncateSync(path, 20)],
    ["missing", (path) => rmSync(path)],
    ["another one's", (path) => copyFileSync(inVault("other.enc"), path)],
  ];
  it.each(damages)("that is %s is mended by adding the file again", async (_how, damage) => {
    const other = await add(pickable("other.txt", "other"));
    renameSync(inVault(`${other.documentId}.enc`), inVault("other.enc"));
    const path = pickable("deed.txt", "the deed");
    const { documentId } = await add(path);
    sent();
    damage(inVault(`${documentId}.enc`));
    expect(await textOf(documentId)).not.toBe("the deed");

    expect(await add(path)).toMatchObject({ documentId, isDuplicate: true });
    expect(await textOf(documentId)).toBe("the deed");
    expect(DocumentSyncService.getInstance().getPendingSyncs(1)).toMatchObject([
      { documentUuid: documentId, cloudFileId: "object" },
    ]);

    removeFromVault(documentId);
    damage(inVault(`${documentId}.enc`));
    expect(await add(path)).toMatchObject({ documentId, reactivated: true, isDuplicate: false });
    expect(await textOf(documentId)).toBe("the deed");
  });
});

describe("a document that is removed", () => {
  it("comes back with its old id, and to the drives too", async () => {
    const path = pickable("deed.txt", "the deed");
    const deeds = folder("Deeds");
    const { documentId } = await add(path, deeds);
    sent();
    expect(removeFromVault(documentId)).toEqual({ success: true, documentDeleted: true });
    expect(row(documentId)).toMatchObject({ status: "deleted", folder_id: null });
    expect(syncStates()).toEqual(["pending"]);
    expect(await textOf(documentId)).toBe("Document not available");
    expect(deleteFolder(deeds)).toEqual({ success: true });

    db.exec("UPDATE document_sync SET sync_status = 'success', cloud_file_id = NULL");
    db.exec("UPDATE documents SET created_at = '2020-01-01 00:00:00'");
    expect(await add(path)).toMatchObject({ documentId, isNew: false, reactivated: true });
    expect(syncStates()).toEqual(["pending"]);
    // As old as its return.
    expect(db.prepare("SELECT created_at = updated_at FROM documents").pluck().get()).toBe(1);
  });

  it("stays while a record shows it, and when nobody can tell", async () => {
    const { documentId } = await add(pickable("pan.pdf", "%PDF-1.7"));
    const attach = (table: EntityTableName, id: number) =>
      attachDocumentsToEntity([documentId], table, id);
    const blocked = (where: string) => ({
      code: "HAS_ENTITY_LINKS",
      ...refusal(
        `Can't delete this file — it's attached to ${where}. Remove the attachment and try again.`,
      ),
    });
    db.exec(`INSERT INTO profiles (id, name) VALUES (3, 'Mary Ann-lee');
             INSERT INTO pans (id, pan) VALUES (5, 'ABCDE1234F');
             INSERT INTO profile_links (profile_id, entity_table, entity_id) VALUES (3, 'pans', 5)`);
    attach("savings_accounts", 5);
    expect(removeFromVault(documentId)).toEqual(blocked("a savings accounts record"));
    removeAttachment(documentId, "savings_accounts", 5);
    attach("pans", 5);
    expect(removeFromVault(documentId)).toEqual(blocked("Mary Ann-lee's PAN"));
    attach("loans", 7);
    expect(removeFromVault(documentId)).toEqual(blocked("Mary Ann-lee's PAN (and 1 other place)"));
    attach("loans", 8);
    expect(removeFromVault(documentId)).toEqual(blocked("Mary Ann-lee's PAN (and 2 other places)"));
    db.exec("ALTER TABLE document_links RENAME COLUMN created_at TO made_at");
    expect(removeFromVault(documentId)).toEqual(refusal("Failed to remove document"));
    expect(row(documentId)).toMatchObject({ status: "active" });
  });
});

describe("attachments", () => {
  const ids: string[] = [];
  beforeEach(async () => {
    ids.length = 0;
    for (const name of ["1", "2", "3", "4", "5", "6"])
      ids.push((await add(pickable(name, name))).documentId);
  });
  const attached = () => {
    const answer = getDocumentsForEntity("loans", 7);
    return answer.success && answer.documents.map(({ originalFilename }) => originalFilename);
  };

  it("are made all or none", () => {
    const [first = "", second = "", third = ""] = ids;
    const attach = (documentIds: string[], table: string = "loans") =>
      attachDocumentsToEntity(documentIds, table as EntityTableName, 7);
    expect(attach([` ${first}`, "", second, first])).toEqual({
      success: true,
      documentIds: [first, second],
      attachedCount: 2,
    });
    removeFromVault(third);
    const refusals: [string[], string, string?][] = [
      [ids, "At most 5 documents can be attached at once"],
      [[" "], "No documents to attach"],
      [[ids[3] as string], "Invalid entity table", "users"],
      [[ids[3] as string, first], "Document already linked"],
      [[ids[3] as string, "none"], "Document not found: none"],
      [[ids[3] as string, third], `Cannot attach deleted document: ${third}`],
    ];
    for (const [documentIds, error, table] of refusals)
      expect(attach(documentIds, table)).toEqual(refusal(error));
    expect(attached()).toEqual(["1", "2"]);
  });

  it("go without their documents", () => {
    const [first = ""] = ids;
    attachDocumentsToEntity([first], "loans", 7);
    expect(removeAttachment(first, "loans", 7)).toEqual({ success: true });
    expect(removeAttachment(first, "loans", 7)).toEqual(refusal("Failed to unlink document"));
    expect(attached()).toEqual([]);
    expect(row(first)).toMatchObject({ status: "active" });
  });
});

it("no copy of the backup key outlives its use", async () => {
  const lent: Uint8Array[] = [];
  const session = SessionManager.getInstance();
  const { getBackupKeys } = session;
  vi.spyOn(session, "getBackupKeys").mockImplementation(() => {
    const keys = getBackupKeys.call(session);
    lent.push(keys.bek as Buffer, keys.ebk as Buffer);
    return keys;
  });
  const path = pickable("deed.txt", "the deed");
  const { documentId } = await add(path);
  await add(path);
  truncateSync(inVault(`${documentId}.enc`), 20);
  expect(await textOf(documentId)).toBe("Failed to decrypt document");
  renameSync(inVault(""), inVault("../elsewhere"));
  expect(await addToVault(path, null)).toEqual(refusal("Failed to save encrypted file"));
  vi.restoreAllMocks();
  expect(lent.length).toBeGreaterThan(7);
  expect(lent.every((key) => key.every((byte) => byte === 0))).toBe(true);
});

it("a copy for outside replaces what was there, unless the user thinks better of it", async () => {
  const { documentId } = await add(pickable("deed.txt", "the deed"));
  const ask = vi.spyOn(platform.files, "askWhereToSave");
  expect(await saveToFile(documentId)).toEqual({ success: false, canceled: true });
  expect(ask).toHaveBeenCalledWith({ title: "Save Document", suggestedName: "deed.txt" });
  const savedPath = pickable("copy.txt", "something older and longer");
  ask.mockResolvedValue(savedPath);
  expect(await saveToFile(documentId)).toEqual({ success: true, savedPath });
  expect(readFileSync(savedPath, "utf8")).toBe("the deed");
  ask.mockResolvedValue(join(savedPath, "no folder"));
  expect(await saveToFile(documentId)).toEqual(refusal("Failed to write file"));
  expect(await saveToFile("none")).toEqual(refusal("Document not found"));
});

it("a copy for outside may have the longest name there is, and touches no other file", async () => {
  const { documentId } = await add(pickable("deed.txt", "the deed"));
  const ask = vi.spyOn(platform.files, "askWhereToSave");
  for (const name of ["deed.txt", `${"n".repeat(251)}.txt`]) {
    const savedPath = pickable(name, "");
    const neighbour = join(savedPath, "../deed.txt.partial");
    writeFileSync(neighbour, "the user's own");
    ask.mockResolvedValue(savedPath);
    expect(await saveToFile(documentId)).toEqual({ success: true, savedPath });
    expect(readFileSync(neighbour, "utf8")).toBe("the user's own");
  }
});

it("nobody gets a copy from a dialog that is still open when the vault has closed", async () => {
  const { documentId } = await add(pickable("deed.txt", "the deed"));
  const savedPath = pickable("copy.txt", "");
  vi.spyOn(platform.files, "askWhereToSave").mockImplementation(async () => {
    SessionManager.getInstance().clearBackupKeys();
    return savedPath;
  });
  expect(await saveToFile(documentId)).toEqual(refusal("Not authenticated"));
  expect(readFileSync(savedPath, "utf8")).toBe("");
});

it("nor while a sign-out still needs the vault open", async () => {
  const { documentId } = await add(pickable("deed.txt", "the deed"));
  const savedPath = pickable("copy.txt", "");
  let signOutEnds = () => {};
  vi.spyOn(platform.files, "askWhereToSave").mockImplementation(async () => {
    void hidingVault(() => new Promise<void>((resolve) => (signOutEnds = resolve)));
    return savedPath;
  });
  const requests = new RequestRegistry({ checkWriteAllowed: () => true, blockingGate: () => "" });
  requests.add(feature.requests);
  const saving = requests.answer("document.saveToFile", [documentId], null);
  await expect(saving).rejects.toThrow("Signed out before");
  expect(readFileSync(savedPath, "utf8")).toBe("");
  signOutEnds();
});

it("the numbers in a document's name stay out of the logs", async () => {
  ({ platform } = await openTestDocuments({ isPackaged: true }));
  configureLogging();
  const path = pickable("Aadhaar 4821 7730 1946.pdf", "%PDF-");
  const { documentId } = await add(path);
  await add(path);
  removeFromVault(documentId);
  await add(path);
  vi.spyOn(platform.files, "askWhereToSave").mockResolvedValue(path);
  expect(await saveToFile(documentId)).toMatchObject({ success: true });
  folder("Locker 4821");
  expect(loggedText()).toContain("Aadhaar #### #### ####.pdf");
  expect(loggedText()).not.toMatch(/4821 7730|Locker 4821/);
});

it("keeps a large file that was picked just before the vault closes", async () => {
  const adding = addToVault(pickable("scan.tiff", new Uint8Array(130 * 1024 * 1024)), null);
  await SecurityService.getInstance().performCleanup({ releaseLock: true });
  expect(await adding).toMatchObject({ success: true, isNew: true });
});
