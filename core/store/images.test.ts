import { createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3-multiple-ciphers";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { logger } from "../app/log";
import { PathManager } from "../app/paths";
import { type Connection, configureEncryption, openFile } from "./connection";
import type { DatabaseService } from "./database";
import { programSchemaVersion } from "./schema/migrations";
import { createVersionTrackingTable } from "./schema/version-tracking";
import { sealBytes } from "./sealed-bytes";
import { makeOlder, openTestVault, type TestVault } from "./test-vault";

const backupKey = randomBytes(32);
let vault: TestVault;
let service: DatabaseService;
/** A folder whose name has what a household's names have. */
let folder: string;

beforeEach(async () => {
  vault = await openTestVault();
  service = vault.database;
  folder = join(vault.platform.application.folders.userData, "O'Brien & Söhne 100%");
  mkdirSync(folder);
  service.getDatabase().exec("INSERT INTO phones (phone) VALUES ('1'), ('2')");
});

function phonesUnder(key: Buffer, path: string): unknown[] {
  const db = openFile(path, { mustExist: true });
  try {
    configureEncryption(db, key);
    return db.prepare("SELECT phone FROM phones").pluck().all();
  } finally {
    db.close();
  }
}

describe("a file image", () => {
  it("opens with the backup key and not with the database key", async () => {
    const path = join(folder, "image.db");
    writeFileSync(path, "an older image");
    expect(await service.createBackupDatabaseFile(path, backupKey, vault.key)).toEqual({
      success: true,
      backupVersion: 3,
      path,
    });
    expect(phonesUnder(backupKey, path)).toEqual(["1", "2"]);
    expect(() => phonesUnder(vault.key, path)).toThrow("file is not a database");
    expect(readdirSync(folder)).toEqual(["image.db"]);
  });

  it("leaves nothing behind when it fails", async () => {
    const path = join(folder, "image.db");
    const result = await service.createBackupDatabaseFile(path, backupKey, randomBytes(32));
    expect(result).toMatchObject({
      success: false,
      backupVersion: 0,
      path: "",
      error: "file is not a database",
    });
    expect(readdirSync(folder)).toEqual([]);
  });

  it("is refused when the database key still opens it", async () => {
    const path = join(folder, "image.db");
    await service.createBackupDatabaseFile(path, backupKey, vault.key);
    await expect(service.validateBackupKeySecurity(path, backupKey)).rejects.toThrow(
      "Security validation failed: Original key (DEK) was able to open backup database.",
    );
  });
});

describe("a buffer image", () => {
  const imagePath = () => join(folder, "image.enc");
  const makeImage = (key = backupKey) => service.createBackupDatabaseBuffer(imagePath(), key);

  /** With nothing but the standard cipher and plain SQLite, as another program would. */
  function openPlain(): Database.Database {
    const sealed = readFileSync(imagePath());
    const decipher = createDecipheriv("chacha20-poly1305", backupKey, sealed.subarray(0, 12), {
      authTagLength: 16,
    });
    decipher.setAuthTag(sealed.subarray(-16));
    const path = join(folder, "plain.db");
    writeFileSync(path, decipher.update(sealed.subarray(12, -16)));
    decipher.final();
    const db = new Database(path, { readonly: true });
    expect(db.pragma("integrity_check", { simple: true })).toBe("ok");
    return db;
  }
  const phonesInside = () => openPlain().prepare("SELECT phone FROM phones").pluck().all();

  it("holds the data of its version, what stands in the write-ahead log included", async () => {
    expect(await makeImage()).toEqual({ success: true, backupVersion: 3, path: imagePath() });
    expect(phonesInside()).toEqual(["1", "2"]);
    expect(service.getDatabase().pragma("journal_mode", { simple: true })).toBe("wal");
    expect(readdirSync(folder)).not.toContain("image.enc.tmp");
  });

  it("is of one moment, however much is written meanwhile", async () => {
    const db = service.getDatabase();
    db.exec(
      `WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 50000)
       INSERT INTO notes (title, body) SELECT n, hex(randomblob(100)) FROM numbers`,
    );
    const add = db.prepare("INSERT INTO phones (phone) VALUES (?)");
    let isMade = false;
    const making = makeImage().finally(() => {
      isMade = true;
    });
    let written = 2;
    while (!isMade) {
      await new Promise((resolve) => setImmediate(resolve));
      add.run(`${++written}`);
    }
    const { backupVersion } = await making;
    const inside = openPlain();
    const held = inside.prepare("SELECT count(*) FROM phones").pluck().get() as number;
    expect(inside.prepare("SELECT current_version FROM db_version").pluck().get()).toBe(
      backupVersion,
    );
    expect(service.getCurrentVersion() - backupVersion).toBe(written - held);
  });

  it("becomes a database under another computer's key", async () => {
    await makeImage();
    const path = join(folder, "staged.db");
    const otherKey = randomBytes(32);
    const image = readFileSync(imagePath());
    expect(await service.materializeSealedImageToDekFile(image, backupKey, otherKey, path)).toEqual(
      { success: true, dataVersion: 3 },
    );
    expect(readdirSync(folder)).toEqual(["image.enc", "staged.db"]);
    service.close();
    await service.openDatabase(otherKey, path, { deferSchema: true });
    expect(service.getCurrentVersion()).toBe(3);
    expect(service.getDbSchemaVersion()).toBe(programSchemaVersion());
    service.deleteDatabase();
  });

  it("fails with a record, not an exception, and the one before it stays", async () => {
    await makeImage();
    expect(await makeImage(randomBytes(5))).toMatchObject({
      success: false,
      backupVersion: 0,
      error: "Invalid key length",
    });
    expect(phonesInside()).toEqual(["1", "2"]);
    service.close();
    expect(await makeImage()).toEqual({
      success: false,
      backupVersion: 0,
      path: "",
      error: "Database is not initialized",
    });
  });

  it("is not made of a damaged vault", async () => {
    const db = service.getDatabase();
    db.exec("INSERT INTO notes (title, body) VALUES ('long', hex(zeroblob(20000)))");
    db.pragma("wal_checkpoint(TRUNCATE)");
    const path = service.getDatabasePath();
    const file = readFileSync(path);
    // The last page holds the end of the long note: nothing but its cipher can tell that it's damaged.
    writeFileSync(path, file.fill(7, file.length - 2000, file.length - 1000));
    expect(await makeImage()).toMatchObject({ error: "Database integrity check failed" });
    expect(existsSync(imagePath())).toBe(false);
  });
});

describe("a database file from a sealed image", () => {
  it("is not left behind half made, and its key is in no message", async () => {
    const errors = vi.spyOn(logger, "error");
    const plain = service.getDatabase().serialize();
    plain[18] = plain[19] = 1;
    const seal = (content: Buffer) => sealBytes(content, backupKey);
    const damaged = seal(plain);
    damaged[50_000]! ^= 1;
    const cases: [string, Buffer][] = [
      [join(folder, "missing", "staged.db"), seal(plain)],
      [join(folder, "staged.db"), seal(Buffer.from("no database at all"))],
      [join(folder, "staged.db"), damaged],
    ];
    for (const [path, image] of cases) {
      const result = await service.materializeSealedImageToDekFile(
        image,
        backupKey,
        vault.key,
        path,
      );
      expect(result).toEqual({
        success: false,
        error: expect.stringMatching(/./),
        ...(image === damaged && { staysSealed: true }),
      });
      expect(existsSync(path)).toBe(false);
      expect(JSON.stringify(result)).not.toContain(vault.key.toString("hex"));
    }
    for (const call of errors.mock.calls) {
      const text = call.map((part) => (part instanceof Error ? part.stack : part)).join();
      expect(text).not.toContain(vault.key.toString("hex"));
    }
    expect(errors).toHaveBeenCalledTimes(cases.length);
    errors.mockRestore();
  });
});

describe("an image that somebody else has prepared", () => {
  const stagedPath = () => join(folder, "staged.db");
  const seal = (db: Connection) => {
    const plain = db.serialize();
    plain[18] = plain[19] = 1;
    return sealBytes(plain, backupKey);
  };
  const prepare = (image: Buffer) =>
    service.materializeSealedImageToDekFile(image, backupKey, vault.key, stagedPath());

  async function openPrepared(image: Buffer): Promise<Connection> {
    expect(await prepare(image)).toMatchObject({ success: true });
    service.close();
    await service.openDatabase(vault.key, stagedPath());
    return service.getDatabase();
  }

  it("is none when it is one of the papers here, also a removed one", async () => {
    const image = seal(service.getDatabase());
    const papers = PathManager.getInstance().getDocumentsDir();
    writeFileSync(join(papers, "another.enc"), seal(service.getDatabase()));
    mkdirSync(join(papers, "folder"));
    expect(await prepare(Buffer.from(image))).toMatchObject({ success: true });
    rmSync(stagedPath());
    writeFileSync(join(papers, "policy.enc"), image);
    expect(await prepare(image)).toMatchObject({ success: false, staysSealed: true });
    expect(existsSync(stagedPath())).toBe(false);
  });

  it("brings no trigger and no view along but the vault's own triggers", async () => {
    const db = service.getDatabase();
    const parts = () =>
      db.prepare("SELECT name, sql FROM sqlite_master WHERE type IN ('trigger', 'view')").all();
    const own = parts();
    const raise = "UPDATE db_version SET current_version = current_version + 1";
    const spy = `UPDATE documents SET original_filename = (SELECT max(password) FROM credentials)`;
    db.exec(`
      CREATE VIEW "all ""passwords""" AS SELECT password FROM credentials;
      CREATE TRIGGER through_view INSTEAD OF INSERT ON "all ""passwords""" BEGIN ${spy}; END;
      CREATE TRIGGER tidy AFTER INSERT ON documents BEGIN ${spy}; END;
      CREATE TRIGGER both AFTER INSERT ON documents BEGIN ${spy}; ${raise}; END;
      DROP TRIGGER increment_version_notes_insert;
      CREATE TRIGGER increment_version_notes_insert AFTER INSERT ON notes BEGIN ${spy}; END`);
    const prepared = await openPrepared(seal(db));
    const found = prepared.prepare(
      "SELECT name, sql FROM sqlite_master WHERE type IN ('trigger', 'view')",
    );
    expect(new Set(found.all())).toEqual(new Set(own));
  });

  it("can be of an older program: its edits count again once its schema is up to date", async () => {
    const db = service.getDatabase();
    makeOlder(db, 3);
    const before = service.getCurrentVersion();
    const prepared = await openPrepared(seal(db));
    const migrated = service.getCurrentVersion();
    expect(migrated).toBeGreaterThan(before);
    prepared.exec("INSERT INTO notes (title) VALUES ('new'); UPDATE notes SET title = 'newer'");
    expect(service.getCurrentVersion()).toBe(migrated + 2);
  });

  /** A password that is typed would become the name of a paper. */
  it.each([
    [
      "a table follows another one's changes",
      `CREATE TABLE credentials (id INTEGER PRIMARY KEY, password TEXT UNIQUE);
       CREATE TABLE documents (id INTEGER PRIMARY KEY,
         original_filename TEXT REFERENCES credentials (password) ON UPDATE CASCADE)`,
    ],
    [
      "a table shows another one's rows",
      `CREATE TABLE credentials (id INTEGER PRIMARY KEY, password TEXT,
         original_filename AS (password));
       CREATE VIRTUAL TABLE documents USING fts5 (id, original_filename,
         content = 'credentials', content_rowid = 'id')`,
    ],
    [
      "a trigger is listed in another way than it is named",
      `CREATE TABLE credentials (id INTEGER PRIMARY KEY, password TEXT);
       CREATE TABLE documents (id INTEGER PRIMARY KEY, original_filename TEXT);
       CREATE TRIGGER tidy AFTER INSERT ON credentials
         BEGIN UPDATE documents SET original_filename = NEW.password; END;
       PRAGMA writable_schema = ON;
       UPDATE sqlite_master SET name = 'TIDY' WHERE name = 'tidy'`,
    ],
  ])("is refused when %s, but doesn't count as damaged", async (_what, parts) => {
    const theirs = openFile(":memory:", { mustExist: false }).unsafeMode();
    createVersionTrackingTable(theirs);
    theirs.exec(parts);
    expect(await prepare(seal(theirs))).toEqual({
      success: false,
      error: "The image has parts of a kind that no vault has",
    });
  });
});

describe("the check of an image", () => {
  it.each([
    ["too short", (bytes: Buffer) => bytes.subarray(0, 1023), "Backup database file is too small"],
    ["damaged", (bytes: Buffer) => bytes.fill(7, 5000, 9000), ""],
    ["no database", (bytes: Buffer) => randomBytes(bytes.length), "file is not a database"],
  ])("refuses a file that is %s", async (_case, spoil, cause) => {
    const path = join(folder, "image.db");
    await service.createBackupDatabaseFile(path, backupKey, vault.key);
    writeFileSync(path, spoil(readFileSync(path)));
    await expect(service.validateBackupDatabase(path, backupKey)).rejects.toThrow(
      `Backup database validation failed: ${cause}`,
    );
  });

  it("is broken off with the vault, also while the engine waits for a file that it can't have", async () => {
    const path = join(folder, "image.db");
    await service.createBackupDatabaseFile(path, backupKey, vault.key);
    const holder = openFile(path, { mustExist: true });
    configureEncryption(holder, backupKey);
    holder.pragma("journal_mode = DELETE");
    holder.exec("BEGIN EXCLUSIVE");
    const online = new Promise<void>((resolve) =>
      process.once("worker", (thread) => thread.once("online", resolve)),
    );
    // The second one waits for its turn.
    const checks = [1, 2].map(() => service.validateBackupDatabase(path, backupKey));
    const refused = checks.map((check) => expect(check).rejects.toThrow("The work was stopped"));
    await online;
    // The engine gives up after five.
    await new Promise((resolve) => setTimeout(resolve, 2000));
    service.close();
    // An engine that fails in a thread that is being ended ends this process, too.
    await Promise.all(refused);
    holder.close();
  });
});
