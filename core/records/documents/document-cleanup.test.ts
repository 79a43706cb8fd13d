import { beforeEach, expect, it } from "vitest";
import type { DatabaseService } from "../../store/database";
import { openTestVault } from "../../store/test-vault";
import { documentCleanupForEntity } from "./document-cleanup";

let database: DatabaseService;

const attached = () =>
  database
    .getDatabase()
    .prepare("SELECT entity_table || ' ' || entity_id FROM document_links ORDER BY id")
    .pluck()
    .all();

beforeEach(async () => {
  ({ database } = await openTestVault());
  database.getDatabase().exec(`
    INSERT INTO documents (id, doc_uuid, local_path, original_filename, file_size_bytes, mime_type, content_hash)
      VALUES (1, 'a', 'a.enc', 'deed.pdf', 1, 'application/pdf', 'a');
    INSERT INTO document_links (doc_id, entity_table, entity_id)
      VALUES (1, 'loans', 7), (1, 'loans', 8), (1, 'vehicles', 7)`);
});

it("takes the attachments of one record, and gives them back when its deletion fails", () => {
  const db = database.getDatabase();
  const fail = db.transaction(() => {
    documentCleanupForEntity("loans", 7);
    throw new Error("The record stays");
  });
  expect(fail).toThrow("The record stays");
  expect(attached()).toEqual(["loans 7", "loans 8", "vehicles 7"]);

  db.transaction(() => documentCleanupForEntity("loans", 7))();
  expect(attached()).toEqual(["loans 8", "vehicles 7"]);
});

it("refuses to work by itself", () => {
  expect(() => documentCleanupForEntity("loans", 7)).toThrow("only together with their record");
  expect(attached()).toHaveLength(3);
});
