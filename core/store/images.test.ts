import { createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3-multiple-ciphers";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { logger } from "../app/log";
import { configureEncryption, openFile } from "./connection";
import type { DatabaseService } from "./database";
import { EncryptionService } from "./encryption";
import { programSchemaVersion } from "./schema/migrations";
import { openTestVault, type TestVault } from "./test-vault";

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
    expect(result).toEqual({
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
  /** With nothing but the standard cipher and plain SQLite, as another program would. */
  function phonesInside(sealed: Buffer): unknown[] {
    const decipher = createDecipheriv("chacha20-poly1305", backupKey, sealed.subarray(0, 12), {
      authTagLength: 16,
    });
    decipher.setAuthTag(sealed.subarray(-16));
    const plain = Buffer.concat([decipher.update(sealed.subarray(12, -16)), decipher.final()]);
    const path = join(folder, "plain.db");
    writeFileSync(path, plain);
    const db = new Database(path, { readonly: true });
    expect(db.pragma("integrity_check", { simple: true })).toBe("ok");
    return db.prepare("SELECT phone FROM phones").pluck().all();
  }

  it("holds the data of its version, what stands in the write-ahead log included", async () => {
    const image = await service.createBackupDatabaseBuffer(backupKey);
    expect(image).toMatchObject({ success: true, backupVersion: 3 });
    expect(phonesInside(image.buffer)).toEqual(["1", "2"]);
    expect(service.getDatabase().pragma("journal_mode", { simple: true })).toBe("wal");
  });

  it("becomes a database under another computer's key", async () => {
    const { buffer } = await service.createBackupDatabaseBuffer(backupKey);
    const plain = EncryptionService.getInstance().decryptBufferData(buffer, backupKey);
    const path = join(folder, "staged.db");
    const otherKey = randomBytes(32);
    expect(await service.materializePlainSqliteBufferToDekFile(plain, otherKey, path)).toEqual({
      success: true,
      dataVersion: 3,
    });
    expect(readdirSync(folder)).toEqual(["staged.db"]);
    service.close();
    await service.openDatabase(otherKey, path, { deferSchema: true });
    expect(service.getCurrentVersion()).toBe(3);
    expect(service.getDbSchemaVersion()).toBe(programSchemaVersion());
    service.deleteDatabase();
  });

  it("fails with a record, not an exception", async () => {
    const wrongKey = await service.createBackupDatabaseBuffer(randomBytes(5));
    expect(wrongKey).toMatchObject({
      success: false,
      backupVersion: 0,
      error: "Invalid key length",
    });
    service.close();
    expect(await service.createBackupDatabaseBuffer(backupKey)).toEqual({
      success: false,
      backupVersion: 0,
      buffer: Buffer.alloc(0),
      error: "Database is not initialized",
    });
  });
});

describe("a database file from a plain image", () => {
  it("is not left behind half made, and its key is in no message", async () => {
    const errors = vi.spyOn(logger, "error");
    const path = join(folder, "missing", "staged.db");
    const plain = service.getDatabase().serialize();
    plain[18] = plain[19] = 1;
    const places = [path, join(folder, "staged.db")];
    const images = [plain, Buffer.from("no database at all")];
    for (const [index, place] of places.entries()) {
      const result = await service.materializePlainSqliteBufferToDekFile(
        images[index]!,
        vault.key,
        place,
      );
      expect(result).toEqual({ success: false, error: expect.stringMatching(/./) });
      expect(existsSync(place)).toBe(false);
      expect(result.error).not.toContain(vault.key.toString("hex"));
    }
    for (const call of errors.mock.calls) {
      const text = call.map((part) => (part instanceof Error ? part.stack : part)).join();
      expect(text).not.toContain(vault.key.toString("hex"));
    }
    expect(errors).toHaveBeenCalled();
    errors.mockRestore();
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
});
