/** Taking a large file into the vault against the work that it can't do without, and a long list. */
import { createCipheriv, createHash, randomBytes } from "node:crypto";
import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PathManager } from "../../core/app/paths";
import { listFiles } from "../../core/records/documents/folder-service";
import { add, openTestDocuments } from "../../core/records/documents/test-documents";
import type { Connection } from "../../core/store/connection";
import { compare, type Measurement } from "../measurement";

const FILE_BYTES = 50 * 1024 * 1024;
const DOCUMENTS = 5000;

/**
 * Adding comes first and the long list after it, in the same vault. The desk is a folder outside
 * the vault for the file to be added.
 */
export async function measure(): Promise<Measurement[]> {
  const { database, backupKey, db } = await openTestDocuments();
  const desk = mkdtempSync(join(tmpdir(), "zelvanti-desk-"));
  try {
    return [await measureAdding(desk, backupKey), await measureList(db)];
  } finally {
    database.deleteDatabase();
    rmSync(desk, { recursive: true });
  }
}

/**
 * Both sides take the same 50 MB from the desk and leave an encrypted file in the vault's folder,
 * which they then remove. What add() does beyond the bare steps makes the difference.
 */
async function measureAdding(desk: string, key: Buffer): Promise<Measurement> {
  let number = 0;
  // Shared by both sides: the first one renames the file and puts the new path here, and the
  // second reads whatever path stands here when it runs.
  let path = join(desk, "0");
  writeFileSync(path, randomBytes(FILE_BYTES));
  // The bare side writes into the same folder as add(), so both write to the same disk.
  const inVault = (name: string) => join(PathManager.getInstance().getDocumentsDir(), name);
  const ratio = await compare(
    async () => {
      // Under another name it is another document.
      const renamed = join(desk, `${++number}`);
      // Renaming spares a second writing of 50 MB, which would otherwise be counted on this side.
      renameSync(path, renamed);
      path = renamed;
      const { documentId } = await add(path);
      rmSync(inVault(`${documentId}.enc`));
    },
    async () => {
      const content = readFileSync(path);
      createHash("sha256").update(content).digest();
      // The key stays the same from run to run, so each run draws a new nonce.
      const cipher = createCipheriv("chacha20-poly1305", key, randomBytes(12), {
        authTagLength: 16,
      });
      // With flush the call returns only after the data has been handed to the disk, not merely to
      // the system's cache.
      writeFileSync(inVault("floor"), cipher.update(content), { flush: true });
      // This cipher works as a stream: update() has given out all bytes already, and final() only
      // completes the authentication tag. It can therefore follow the writing.
      cipher.final();
      rmSync(inVault("floor"));
    },
  );
  const name =
    "a file of 50 MB into the vault, against reading, hashing, encrypting and flushing it";
  return { name, ratio, aim: 1.3 };
}

/**
 * Fills the folder first, then reads it through listFiles() and through the statement alone.
 */
async function measureList(db: Connection): Promise<Measurement> {
  fill(db);
  const statement = db.prepare(
    "SELECT * FROM documents WHERE folder_id = 1 AND status = 'active' ORDER BY updated_at DESC",
  );
  const ratio = await compare(
    async () => void listFiles(1),
    async () => void statement.all(),
  );
  return { name: "a folder of 5,000 documents, against the bare statement", ratio, aim: 1.5 };
}

function fill(db: Connection): void {
  db.transaction(() => {
    db.exec("INSERT INTO document_folders (id, name) VALUES (1, 'Bills')");
    // Hides the imported add() inside this function. No status is given, so the statement measured
    // above counts on the column's default being active.
    const add = db.prepare(
      `INSERT INTO documents (doc_uuid, local_path, original_filename, file_size_bytes, mime_type,
         content_hash, folder_id) VALUES (?, ?, ?, 1000, 'application/pdf', ?, 1)`,
    );
    // The number also serves as content hash, so no two documents share one.
    for (let number = 0; number < DOCUMENTS; number++)
      add.run(`${number}`, `${number}.enc`, `Bill ${number}.pdf`, `${number}`);
  })();
}
