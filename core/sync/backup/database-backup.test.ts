/*
 * Runs the backup service against a vault opened afresh for each test, with a clock that moves
 * only when told to. The service, its file manager and the session are shared by all tests, so the
 * setup puts back the keys, the salt and the recovery source that an earlier test may have
 * changed. Most tests edit the vault, ask for a backup and then check both the returned message
 * and what lies in the backups folder. The failures are real ones: a trigger that refuses,
 * overwritten bytes, a dying thread, a full disk.
 */
import { randomBytes } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import type { Worker } from "node:worker_threads";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { ConfigService } from "../../app/config";
import { SessionManager } from "../../keys/session";
import { ManualClock } from "../../platform/clock";
import { openImage } from "../../store/connection";
import type { DatabaseService } from "../../store/database";
import { EncryptionService } from "../../store/encryption";
import { programSchemaVersion } from "../../store/schema/migrations";
import { openTestVault } from "../../store/test-vault";
import { parseCloudMetadataBundle } from "../cloud/metadata-bundle";
import { BackupFileManager } from "./backup-files";
import { DatabaseBackupService } from "./database-backup";

const backups = DatabaseBackupService.getInstance();
const files = BackupFileManager.getInstance();
const session = SessionManager.getInstance();
const backupKey = randomBytes(32);
/**
 * Never unwrapped here, so random bytes will do. The bundle has to carry them unchanged, in
 * base64.
 */
const wrappedKey = randomBytes(60);
let clock: ManualClock;
let database: DatabaseService;
let databaseKey: Buffer;

// The vault comes first because its key goes into the session. The last line matters too: the
// password reset test leaves its own key source in the shared service.
beforeEach(async () => {
  clock = new ManualClock();
  ({ database, key: databaseKey } = await openTestVault({ clock, osName: "darwin" }));
  session.createSession();
  session.setDatabaseKey(databaseKey);
  session.setBackupKeys(backupKey, wrappedKey);
  ConfigService.getInstance().setSalt("ab".repeat(32));
  backups.useRecoverySession(() => null);
});

/**
 * Changes the data, which makes an existing image out of date.
 */
const edit = (name: string) =>
  database.getDatabase().prepare("INSERT INTO profiles (name) VALUES (?)").run(name);

describe("the image", () => {
  it("holds the whole vault in plain SQLite, sealed with the backup key", async () => {
    edit("Asha");
    const made = await backups.createDatabaseBackup();
    expect(made).toMatchObject({
      success: true,
      databaseVersion: database.getCurrentVersion(),
      statusMessage: "Database backup created successfully.",
      backupTimestamp: "2025-01-02T03:04:05.678Z",
    });
    // Decrypts the file itself with the key, without asking the service, so the seal is checked on
    // the bytes that reached the disk.
    const plain = EncryptionService.getInstance().decryptBufferData(
      readFileSync(made.databasePath!),
      backupKey,
    );
    const copy = openImage(plain);
    expect(copy.prepare("SELECT name FROM profiles").pluck().all()).toEqual(["Asha"]);
    copy.close();
  });

  it("is kept until the data changes or the file is gone", async () => {
    edit("Asha");
    await backups.createDatabaseBackup();
    // Kept to compare byte by byte: the message alone wouldn't prove that the file was left
    // untouched.
    const first = readFileSync(files.getBufferBackupPath());
    const again = await backups.createDatabaseBackup();
    // The time of a kept image comes back in whole seconds, 03:04:05Z, where a new one reports
    // 03:04:05.678Z.
    expect(again).toMatchObject({
      success: true,
      statusMessage: "Using existing backup file. Database is up to date.",
      databaseVersion: database.getCurrentVersion(),
      backupTimestamp: "2025-01-02T03:04:05Z",
    });
    expect(first.equals(readFileSync(files.getBufferBackupPath()))).toBe(true);

    // Nothing was edited since, so only the missing file can be the reason for a new image.
    rmSync(files.getBufferBackupPath());
    expect((await backups.createDatabaseBackup()).statusMessage).toContain("created");
    edit("Rohan");
    expect((await backups.createDatabaseBackup()).databaseVersion).toBe(
      database.getCurrentVersion(),
    );
  });

  it("is made anew when the one on the disk is damaged or another vault's", async () => {
    edit("Asha");
    await backups.createDatabaseBackup();
    const path = files.getBufferBackupPath();
    const damaged = readFileSync(path);
    damaged.fill(0, 100, 200);
    const foreign = EncryptionService.getInstance().encryptBufferData(damaged, randomBytes(32));
    // The data stays the same through all rounds, so the recorded version still fits and only the
    // content can give the file away. Each round ends with a good image, which the next one
    // overwrites.
    for (const content of [damaged, foreign, Buffer.alloc(0)]) {
      writeFileSync(path, content);
      const made = await backups.createDatabaseBackup();
      expect(made.statusMessage).toBe("Database backup created successfully.");
      // Needs no expect: if the new image doesn't open with the backup key, the throw fails the
      // test.
      EncryptionService.getInstance().decryptBufferData(readFileSync(path), backupKey);
    }
  });

  it("doesn't stay when its version can't be recorded", async () => {
    edit("Asha");
    // Aborts every update that sets last_backup_version, so the backup fails at recording. An
    // image left behind then would be one whose version the database doesn't know.
    database.getDatabase().exec(
      `CREATE TRIGGER refuse BEFORE UPDATE OF last_backup_version ON db_version
       BEGIN SELECT RAISE(ABORT, 'refused'); END`,
    );
    expect(await backups.createDatabaseBackup()).toMatchObject({
      success: false,
      error: "Error creating backup. Please try again.",
      statusMessage: "Error creating backup. Please try again.",
    });
    expect(files.bufferBackupExists()).toBe(false);
  });

  it("needs a session that hasn't timed out, except for the last run before sign-out", async () => {
    // One second more than ten minutes, enough for the session to time out.
    await clock.advance(601_000);
    expect(await backups.createDatabaseBackup()).toMatchObject({
      error: "User not authenticated",
      statusMessage: "Please log in to create a backup.",
    });
    // Lifts the time limit only. The keys must still be in the session, as the failure after
    // clearDatabaseKey confirms.
    const last = { evenIfTimedOut: true };
    expect((await backups.createDatabaseBackup("buffer", last)).success).toBe(true);
    session.clearDatabaseKey();
    expect((await backups.createDatabaseBackup("buffer", last)).statusMessage).toBe(
      "Encryption keys not found in session. Please log in again.",
    );
  });

  it("can be a database file that opens with the backup key", async () => {
    expect(await backups.createDatabaseBackup("db")).toMatchObject({
      success: true,
      databasePath: files.getDbBackupPath(),
    });
    await database.validateBackupDatabase(files.getDbBackupPath(), backupKey);
  });

  it("says in the user's words what went wrong", async () => {
    const folder = files.getBackupsRoot();
    rmSync(folder, { recursive: true });
    writeFileSync(folder, "a file in the folder's place");
    const failed = await backups.createDatabaseBackup();
    expect(failed.success).toBe(false);
    // Windows finds nothing below a file, where others say that it is no folder.
    expect(failed.statusMessage).toBe(
      process.platform === "win32"
        ? "Database file not found. Please ensure the application is properly installed."
        : "An unexpected error occurred during backup. Please try again.",
    );
    // The outer message says nothing of the disk. The code sits on the cause, so the lookup has to
    // follow it down.
    const noSpace = Object.assign(new Error("write"), { code: "ENOSPC" });
    expect(backups.getUserFriendlyMessage(new Error("Failed", { cause: noSpace }))).toContain(
      "Not enough disk space",
    );
    expect(backups.getUserFriendlyMessage(new Error("database is locked"))).toContain("in use");
  });

  it("isn't made of a damaged vault, and the user reads that it is damaged", async () => {
    // Moves everything from the write-ahead log into the main file. Otherwise intact pages in the
    // log could hide the damage done below.
    database.getDatabase().pragma("wal_checkpoint(TRUNCATE)");
    const path = database.getDatabasePath();
    const file = readFileSync(path);
    // Overwrites 1000 bytes near the end and keeps the length: in a file of 40960 bytes, those
    // from 38960 to 39959. fill returns the same buffer, which is then written.
    writeFileSync(path, file.fill(7, file.length - 2000, file.length - 1000));
    expect(await backups.createDatabaseBackup()).toMatchObject({
      success: false,
      statusMessage: "Database appears to be corrupted. Please contact support.",
    });
  });

  it("after a password reset needs only the backup key, a file the database key too", async () => {
    session.clearSession();
    // Hands out copies on each call because the service wipes what it gets. Without Buffer.from it
    // would zero the backupKey that all tests share.
    const keys = vi.fn(() => ({
      bek: Buffer.from(backupKey),
      dek: null,
      ebk: Buffer.from(wrappedKey),
      newSalt: "cd".repeat(32),
    }));
    expect((await backups.createDatabaseBackupAfterPasswordReset()).error).toBe(
      "Recovery session keys not available",
    );
    backups.useRecoverySession(keys);
    expect((await backups.createDatabaseBackupAfterPasswordReset()).success).toBe(true);
    expect((await backups.createDatabaseBackupAfterPasswordReset("db")).error).toBe(
      "Database key is required to create a file backup.",
    );
    const { bundle } = await backups.createMetadataBundleInMemoryAfterPasswordReset("F1", "a@b.in");
    // The new salt from the recovery keys, not the "ab" one still in the configuration.
    expect(bundle?.payload.salt).toBe("cd".repeat(32));
    // The mock keeps the very objects it returned, so wiping in place can be seen here, whatever
    // came of the run.
    for (const { value } of keys.mock.results)
      expect(value.bek.every((byte: number) => byte === 0)).toBe(true);
  });
});

describe("the long work on an image", () => {
  // Lets the event loop go round once. Awaiting a settled promise wouldn't, and messages from a
  // thread could never arrive.
  const nextTurn = () => new Promise((resolve) => setImmediate(resolve));

  it("keeps nobody waiting, while one is made and while one is looked at again", async () => {
    edit("Asha");
    const request = database.getDatabase().prepare("SELECT name FROM profiles");
    // The order counts: the first round makes the image, and the second finds it current as
    // nothing was edited between.
    for (const outcome of ["created successfully", "Using existing backup file"]) {
      let isDone = false;
      // Not awaited yet, so the loop below runs beside it. finally sets the flag on failure as
      // well, or the loop would never end.
      const backup = backups.createDatabaseBackup().finally(() => {
        isDone = true;
      });
      let answered = 0;
      for (; !isDone; answered++) {
        await nextTurn();
        request.all();
      }
      expect((await backup).statusMessage).toContain(outcome);
      // Work done on this thread would block the loop and leave only a few turns to count.
      expect(answered).toBeGreaterThan(100);
    }
  });

  it.each([
    ["its thread dies", (thread: Worker) => thread.terminate()],
    ["the vault is closed", () => database.close()],
  ])("leaves nothing behind when %s, and can be done again", async (_case, breakOff) => {
    edit("Asha");
    const half = `${files.getBufferBackupPath()}.tmp`;
    // Node emits this event when a thread is created, so the listener must be there before the
    // backup starts. It fires once, which leaves the second backup undisturbed. The half file
    // gives the tidying something to remove.
    process.once("worker", (thread) => {
      writeFileSync(half, "half an image");
      breakOff(thread);
    });
    expect(await backups.createDatabaseBackup()).toMatchObject({
      success: false,
      statusMessage: "An unexpected error occurred during backup. Please try again.",
    });
    expect(readdirSync(files.getBackupsRoot())).toEqual([]);
    // Only the closed vault needs this; after a dead thread the database is still open.
    if (!database.isOpen()) await database.openDatabase(databaseKey);
    expect(await backups.createDatabaseBackup()).toMatchObject({
      success: true,
      databaseVersion: database.getCurrentVersion(),
    });
  });

  it.skipIf(!existsSync("/dev/full"))("says that the disk is full, and tidies up", async () => {
    edit("Asha");
    // Writes to /dev/full fail with ENOSPC, so a link under the temporary name makes the disk look
    // full. The link itself must go afterwards, or the next backup would run into it again.
    symlinkSync("/dev/full", `${files.getBufferBackupPath()}.tmp`);
    expect(await backups.createDatabaseBackup()).toMatchObject({
      success: false,
      statusMessage:
        "Not enough disk space to create backup. Please free up some space and try again.",
    });
    expect(readdirSync(files.getBackupsRoot())).toEqual([]);
    expect((await backups.createDatabaseBackup()).success).toBe(true);
  });
});

describe("the metadata bundle", () => {
  it("is read back as it was written", async () => {
    const { bundle } = await backups.createMetadataBundleInMemory("F1", "asha@example.com");
    // Goes through JSON text, so a value that JSON can't carry, such as a Buffer, would come back
    // different and fail.
    expect(parseCloudMetadataBundle(JSON.parse(JSON.stringify(bundle, null, 2)))).toEqual(bundle);
    expect(bundle).toMatchObject({
      platform: "darwin",
      arch: "arm64",
      databaseFileId: "F1",
      dbSchemaVersion: programSchemaVersion(),
      payload: { salt: "ab".repeat(32), key: wrappedKey.toString("base64") },
    });
  });

  it("isn't made without a salt or a session", async () => {
    ConfigService.getInstance().setSalt("");
    expect((await backups.createMetadataBundleInMemory("F1", "a@b.in")).error).toBe(
      "Salt not found in configuration",
    );
    // The salt is still missing, yet the error names the session: that is checked first.
    session.clearSession();
    expect((await backups.createMetadataBundleInMemory("F1", "a@b.in")).error).toBe(
      "User not authenticated",
    );
  });
});

it("the start clears what a crash left in the backups folder, and no image", () => {
  const at = (name: string) => join(files.getBackupsRoot(), name);
  const unfinished = "zelvanti.db.tmp.tmp-1735787045678";
  // Only the two finished images may stay. The rest are temporary files and the companions SQLite
  // puts beside a database, one of them without its main file.
  for (const name of [
    "zelvanti.db",
    "zelvanti.enc",
    "zelvanti.enc.tmp",
    "zelvanti.db.tmp-shm",
    unfinished,
    `${unfinished}-wal`,
    `${unfinished}-shm`,
    `${unfinished}-journal`,
  ]) {
    writeFileSync(at(name), "");
  }
  // Folders have to go as well, even when they aren't empty.
  mkdirSync(at("2024/older"), { recursive: true });
  files.cleanupBackupsDirectory();
  expect(readdirSync(files.getBackupsRoot()).sort()).toEqual(["zelvanti.db", "zelvanti.enc"]);
  // With no folder at all, the clearing must simply not throw.
  rmSync(files.getBackupsRoot(), { recursive: true });
  files.cleanupBackupsDirectory();
});
