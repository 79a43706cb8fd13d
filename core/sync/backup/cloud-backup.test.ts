import { randomBytes } from "node:crypto";
import { rmSync, truncateSync, writeFileSync } from "node:fs";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type GoogleDouble, startGoogleDouble } from "../../../standins/google/google-double";
import { ConfigService } from "../../app/config";
import { AppModeService } from "../../notices/app-mode";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import type { ManualClock } from "../../platform/clock";
import type { DatabaseService } from "../../store/database";
import { EncryptionService } from "../../store/encryption";
import { bundleChecksum, type CloudMetadataBundle } from "../cloud/metadata-bundle";
import { SyncLockService } from "../lock/sync-lock";
import { BackupRun } from "./backup-run";
import { BackupStatusRepository, BackupStatusService } from "./backup-status";
import { CloudBackupService, type EmailUploadPlan, type EmailUploadResult } from "./cloud-backup";
import { DatabaseBackupService } from "./database-backup";
import { documentFilePath } from "./documents/document-files";
import { DocumentSyncRepository, DocumentSyncService } from "./documents/document-sync";
import {
  ASHA,
  addDocument,
  openVaultWithDrives,
  ROHAN,
  setDocumentStatus,
  type VaultWithDrives,
  writeDocumentFile,
} from "./test-drives";

const rows = new BackupStatusRepository();
const status = BackupStatusService.getInstance();
let vault: VaultWithDrives<GoogleDouble>;
let google: GoogleDouble;
let database: DatabaseService;
let clock: ManualClock;
let run: BackupRun;

beforeEach(async () => {
  vault = await openVaultWithDrives(startGoogleDouble);
  ({ google, database, clock } = vault);
  // Waits between tries pass at once.
  vi.spyOn(clock, "sleep").mockResolvedValue();
  await SyncLockService.getInstance().acquire();
  run = new BackupRun();
});

afterEach(() => {
  run.end();
  vi.restoreAllMocks();
});

function planFor(email: string, needs: Partial<EmailUploadPlan> = {}): EmailUploadPlan {
  const isPrimary = email === ASHA;
  return {
    id: isPrimary ? vault.ashaId : vault.rohanId,
    email,
    provider: "gmail",
    is_master_account: isPrimary,
    needsDbUpload: true,
    needsMetadataUpload: true,
    needsDocumentUpload: true,
    needsDocumentDelete: true,
    needsSyncStateUpload: isPrimary,
    forceDocumentReupload: false,
    ...needs,
  };
}

async function backUp(...plans: EmailUploadPlan[]): Promise<EmailUploadResult[]> {
  const image = await DatabaseBackupService.getInstance().createDatabaseBackup();
  return CloudBackupService.getInstance().uploadBackupToEmails(
    plans,
    image,
    image.databaseVersion!,
    image.backupTimestamp!,
    { run },
  );
}

const names = (email: string) =>
  google
    .files(email)
    .map(({ name }) => name)
    .filter((name) => name !== "sync_lock.json")
    .sort();
const bundleOn = (email: string) => google.readJson(email, "metadata.json") as CloudMetadataBundle;

describe("one run", () => {
  it("brings image, bundle and documents to every drive, the board to the primary one", async () => {
    addDocument(database, "rent", { filename: "Rent 2024/25: flat?.pdf" });
    const [asha, rohan] = await backUp(planFor(ASHA), planFor(ROHAN));

    expect([asha, rohan]).toMatchObject([
      { success: true, documentUploadSuccessCount: 1 },
      { success: true, documentUploadSuccessCount: 1 },
    ]);
    const shared = ["Rent 2024_25_ flat_.pdf", "metadata.json", "zelvanti.enc"];
    expect(names(ROHAN)).toEqual(shared);
    expect(names(ASHA)).toEqual([...shared.slice(0, 2), "sync_state.json", "zelvanti.enc"]);
    for (const [email, result] of [
      [ASHA, asha],
      [ROHAN, rohan],
    ] as const) {
      expect(bundleOn(email)).toMatchObject({ createdBy: ASHA, databaseFileId: result!.dbFileId });
    }
    expect(google.readJson(ASHA, "sync_state.json")).toMatchObject({
      primaryAccount: ASHA,
      devices: [{ deviceName: "Test computer" }],
    });
    expect(rows.getByEmailId(vault.rohanId)).toMatchObject({
      last_sync_status: "success",
      metadata_cloud_file_id: rohan!.metadataFileId,
    });
  });

  it("of two drives one answers 500: that one is in error, the other synced, overall error", async () => {
    google.trouble({ operation: "create", email: ROHAN, status: 500, times: "always" });
    const [asha, rohan] = await backUp(planFor(ASHA), planFor(ROHAN));
    const error = "Google Drive service temporarily unavailable. Please try again.";
    expect(asha!.success).toBe(true);
    expect(rohan).toMatchObject({ success: false, error, dbSuccess: false, dbError: error });
    expect(rohan).not.toHaveProperty("metadataSuccess");

    // The new file ids are part of the vault; the following run sends them, and then it settles.
    await backUp(planFor(ASHA));
    const overall = status.getOverallSyncStatus();
    expect(overall).toMatchObject({
      status: "error",
      emails: [
        { email: ASHA, status: "synced", isPrimary: true, providerDisplayName: "Google Drive" },
        { email: ROHAN, status: "error", syncError: error },
      ],
      syncedCount: 1,
      errorCount: 1,
    });
  });

  it("overwrites what is there, whatever ids are stored here", async () => {
    const [first] = await backUp(planFor(ASHA));
    rows.createOrUpdateStatus(vault.ashaId, { dbCloudFileId: "gone", metadataCloudFileId: "gone" });
    const [second] = await backUp(planFor(ASHA));
    expect(second!.dbFileId).toBe(first!.dbFileId);
    expect(names(ASHA)).toEqual(["metadata.json", "sync_state.json", "zelvanti.enc"]);
  });

  it("writes the bundle too when the image became a new object", async () => {
    const [first] = await backUp(planFor(ASHA));
    google.remove(ASHA, first!.dbFileId!);
    const [second] = await backUp(planFor(ASHA, { needsMetadataUpload: false }));
    expect(second!.dbFileId).not.toBe(first!.dbFileId);
    expect(bundleOn(ASHA).databaseFileId).toBe(second!.dbFileId);
  });

  it("leaves the image of a computer that took over alone, also while the lock can't be read", async () => {
    await backUp(planFor(ASHA), planFor(ROHAN));
    google.trouble({ email: ASHA, status: 403, times: "always" });
    run = new BackupRun();
    expect(await backUp(planFor(ROHAN))).toMatchObject([{ success: true }]);

    const image = google.place(ROHAN, { name: "zelvanti.enc", text: "newer" });
    const bundle = { ...bundleOn(ROHAN), databaseFileId: image };
    bundle.checksum = bundleChecksum(bundle);
    google.remove(ROHAN, "metadata.json");
    google.place(ROHAN, { name: "metadata.json", text: JSON.stringify(bundle) });
    const error = "Couldn't check which device is editing";
    expect(await backUp(planFor(ROHAN))).toMatchObject([{ success: false, error }]);
    expect(Buffer.from(google.read(ROHAN, image)!, "base64").toString()).toBe("newer");
    expect(bundleOn(ROHAN)).toEqual(bundle);
  });

  it("leaves another person's vault on a shared account alone", async () => {
    await backUp(planFor(ROHAN));
    await clock.advance(60_000);
    const image = google.place(ROHAN, { name: "zelvanti.enc", text: "Rohan's own vault" });
    const theirs = { ...bundleOn(ROHAN), createdBy: ROHAN, databaseFileId: image };
    theirs.checksum = bundleChecksum(theirs);
    const bundle = google.place(ROHAN, { name: "metadata.json", text: JSON.stringify(theirs) });
    await backUp(planFor(ROHAN));
    expect(google.files(ROHAN)).toHaveLength(4);
    expect(google.readJson(ROHAN, bundle)).toEqual(theirs);
    expect(Buffer.from(google.read(ROHAN, image)!, "base64").toString()).toBe("Rohan's own vault");
  });

  it("merges the board: this computer's entry is renewed, the others stay", async () => {
    await backUp(planFor(ASHA));
    const board = google.readJson(ASHA, "sync_state.json") as {
      devices: Record<string, string>[];
    };
    const other = { ...board.devices[0], deviceId: "other", deviceName: "Rohan's laptop" };
    google.remove(ASHA, "sync_state.json");
    google.place(ASHA, {
      name: "sync_state.json",
      text: JSON.stringify({ ...board, devices: [other, ...board.devices] }),
    });
    await clock.advance(60_000);
    await backUp(planFor(ASHA));
    expect(google.readJson(ASHA, "sync_state.json")).toMatchObject({
      devices: [other, { ...board.devices[0], lastSyncedAt: new Date(clock.now()).toISOString() }],
    });
  });

  it("refreshes every drive's bundle after an update before the refresh counts as done", async () => {
    const config = ConfigService.getInstance();
    config.setMetadataSyncCompleted(false);
    google.trouble({ operation: "create", email: ROHAN, status: 500, times: 5 });
    await backUp(planFor(ASHA), planFor(ROHAN));
    await backUp(planFor(ASHA));
    expect(config.needsPostUpdateMetadataSync()).toBe(true);
    await backUp(planFor(ASHA), planFor(ROHAN));
    expect(config.needsPostUpdateMetadataSync()).toBe(false);
  });

  it("announces its start and its end once per drive, and counts the marks", async () => {
    status.markEmailSyncing(vault.ashaId);
    vault.platform.pushes.length = 0;
    EventBroadcaster.getInstance().setMainWindow(vault.platform.window);
    await backUp(planFor(ASHA));
    const text = vault.platform.pushes.map((push) => JSON.stringify(push));
    expect(text.filter((push) => push.includes("cloud-sync-start"))).toHaveLength(1);
    expect(text.filter((push) => push.includes("cloud-sync-complete"))).toHaveLength(1);
    expect(status.getOverallSyncStatus().status).toBe("syncing");
    status.markEmailSyncComplete(vault.ashaId);
    expect(status.getOverallSyncStatus().status).not.toBe("syncing");
  });
});

describe("a lost edit lock", () => {
  it("stops the run before its next write", async () => {
    await backUp(planFor(ASHA));
    const lock = google.readJson(ASHA, "sync_lock.json") as Record<string, string>;
    google.remove(ASHA, "sync_lock.json");
    google.place(ASHA, {
      name: "sync_lock.json",
      text: JSON.stringify({ ...lock, deviceId: "other" }),
    });
    await clock.advance(11_000);
    google.forgetRequests();
    const results = await backUp(planFor(ASHA), planFor(ROHAN));
    expect(results).toMatchObject([
      { success: false, ended: true },
      { success: false, ended: true },
    ]);
    expect(
      google.requests().filter(({ operation }) => /create|update|delete/.test(operation)),
    ).toEqual([]);
    expect(rows.getByEmailId(vault.ashaId)?.last_sync_status).toBe("success");
  });

  it("is noticed after a slow upload: nothing more is written or remembered", async () => {
    const image = google.hold({ operation: "create", name: "zelvanti.enc" }, "after");
    const running = backUp(planFor(ASHA, { needsDocumentUpload: false }));
    await google.held(image);
    AppModeService.getInstance().reset();
    google.letGo(image);
    expect(await running).toMatchObject([{ success: false, ended: true }]);
    expect(names(ASHA)).toEqual(["zelvanti.enc"]);
    expect(rows.getByEmailId(vault.ashaId)).toBeUndefined();
  });

  it("that can't be read fails the primary drive only", async () => {
    google.trouble({ name: "sync_lock.json", status: 503, times: "always" });
    const [asha, rohan] = await backUp(planFor(ASHA), planFor(ROHAN));
    expect(asha!.success).toBe(false);
    expect(asha).not.toHaveProperty("ended");
    expect(rohan!.success).toBe(true);
  });

  it.each([
    [400, "invalid", "Drive operation failed: invalid"],
    [403, "rateLimitExceeded", "Rate limit exceeded. Please try again later."],
  ])(
    "that can't be read before a write is told once, and for what it is: %i",
    async (status, reason, error) => {
      const image = google.hold({ operation: "create", name: "zelvanti.enc" }, "after");
      const running = backUp(planFor(ASHA));
      await google.held(image);
      google.trouble({
        name: "sync_lock.json",
        operation: "get",
        status,
        reason,
        times: "always",
      });
      await clock.advance(11_000);
      google.letGo(image);
      expect(await running).toMatchObject([{ metadataSuccess: false, error }]);
    },
  );
});

describe("documents", () => {
  const records = new DocumentSyncRepository();
  const rowOf = (id: number) => records.getByDocAndEmail(id, vault.ashaId);

  it("one whose file is on another computer stays pending, and is no failure of this one", async () => {
    addDocument(database, "one");
    const away = addDocument(database, "away", { withFile: false, filename: "Lease.pdf" });
    addDocument(database, "two");
    const [asha] = await backUp(planFor(ASHA));
    expect(asha).toMatchObject({ success: true, documentUploadSuccessCount: 2 });
    expect(names(ASHA)).toEqual([
      "metadata.json",
      "one.pdf",
      "sync_state.json",
      "two.pdf",
      "zelvanti.enc",
    ]);
    expect(rowOf(away)).toMatchObject({ sync_status: "pending", cloud_file_id: null });
    await backUp(planFor(ASHA));
    const [drive] = status.getOverallSyncStatus().emails;
    expect(drive).toMatchObject({ status: "out_of_sync", missingDocuments: ["Lease.pdf"] });

    writeDocumentFile("away");
    await backUp(planFor(ASHA));
    await backUp(planFor(ASHA));
    expect(status.getOverallSyncStatus().emails[0]).toMatchObject({
      status: "synced",
      missingDocuments: [],
    });
  });

  it("wait for the vault itself", async () => {
    const whatIsWritten = async (uuid: string) => {
      addDocument(database, uuid);
      google.forgetRequests();
      expect(await backUp(planFor(ASHA))).toMatchObject([{ documentUploadSuccessCount: 1 }]);
      const written = google.requests().filter(({ operation }) => /create|update/.test(operation));
      return written.map(({ name }) => name);
    };
    const vaultFiles = ["zelvanti.enc", "metadata.json", "sync_state.json"];
    expect(await whatIsWritten("large scan")).toEqual([...vaultFiles, "large scan.pdf"]);
    expect(await whatIsWritten("receipt")).toEqual([...vaultFiles, "receipt.pdf"]);
  });

  it("a large one gets there piece by piece on a line that keeps breaking", async () => {
    addDocument(database, "scan");
    const scan = randomBytes(2_000_000);
    const sealed = EncryptionService.getInstance().encryptBufferData(scan, vault.backupKey);
    writeFileSync(documentFilePath("scan.enc")!, sealed);
    google.trouble({ name: "scan.pdf", cutAfterBytes: 300_000, times: "always" });
    expect(await backUp(planFor(ASHA))).toMatchObject([{ dbSuccess: true, success: false }]);
    expect(await backUp(planFor(ASHA))).toMatchObject([{ success: true }]);
    expect(google.read(ASHA, "scan.pdf")).toBe(sealed.toString("base64"));
  });

  it("a removed one leaves the drive only after the board is written", async () => {
    const id = addDocument(database, "old");
    await backUp(planFor(ASHA));
    setDocumentStatus(database, "old", "deleted");
    DocumentSyncService.getInstance().markSyncRecordsForDeletion(id);

    google.trouble({ operation: "update", name: "sync_state.json", status: 500, times: 5 });
    await backUp(planFor(ASHA));
    expect(names(ASHA)).toContain("old.pdf");
    const [asha] = await backUp(planFor(ASHA));
    expect(asha).toMatchObject({ success: true, documentDeleteSuccessCount: 1 });
    expect(names(ASHA)).not.toContain("old.pdf");
    expect(rowOf(id)).toMatchObject({ sync_status: "success", cloud_file_id: null });
  });

  it("a removed one leaves no other drive either before the primary drive's board tells of it", async () => {
    const id = addDocument(database, "old");
    await backUp(planFor(ASHA), planFor(ROHAN));
    setDocumentStatus(database, "old", "deleted");
    DocumentSyncService.getInstance().markSyncRecordsForDeletion(id);

    google.trouble({ operation: "update", email: ASHA, status: 400, times: "always" });
    const [, rohan] = await backUp(planFor(ASHA), planFor(ROHAN));
    expect(rohan).toMatchObject({ success: true, dbSuccess: true, documentDeleteSuccessCount: 0 });
    await backUp(planFor(ROHAN));
    expect(names(ROHAN)).toContain("old.pdf");

    google.calm();
    await backUp(planFor(ROHAN), planFor(ASHA));
    expect([...names(ASHA), ...names(ROHAN)]).not.toContain("old.pdf");
  });

  it("a damaged file is no backup, and replaces none; an empty one counts as missing", async () => {
    const id = addDocument(database, "rent");
    await backUp(planFor(ASHA));
    const sound = google.read(ASHA, rowOf(id)!.cloud_file_id!);
    const sendAll = () => backUp(planFor(ASHA, { forceDocumentReupload: true }));

    const path = documentFilePath("rent.enc")!;
    truncateSync(path);
    expect(await sendAll()).toMatchObject([{ success: true, documentUploadSuccessCount: 0 }]);
    writeFileSync(path, "half a docu");
    expect(await sendAll()).toMatchObject([
      { success: false, dbSuccess: true, error: '"rent.pdf" is damaged on this computer' },
    ]);
    expect(google.read(ASHA, rowOf(id)!.cloud_file_id!)).toBe(sound);
  });

  it("one added again while the removed ones are being deleted stays, or is sent again", async () => {
    const ids = ["first", "second"].map((uuid) => addDocument(database, uuid));
    await backUp(planFor(ASHA));
    const objects = ids.map((id) => rowOf(id)!.cloud_file_id);
    for (const [index, uuid] of ["first", "second"].entries()) {
      setDocumentStatus(database, uuid, "deleted");
      DocumentSyncService.getInstance().markSyncRecordsForDeletion(ids[index]!);
    }
    const deletion = google.hold({ operation: "delete" }, "after");
    const running = backUp(planFor(ASHA));
    await google.held(deletion);
    for (const uuid of ["first", "second"]) {
      setDocumentStatus(database, uuid, "active");
      DocumentSyncService.getInstance().ensureSyncRecordsForReactivation(uuid);
    }
    google.letGo(deletion);
    await running;
    expect(google.files(ASHA).map(({ id }) => id)).toContain(objects[1]);
    await backUp(planFor(ASHA));
    expect(names(ASHA)).toEqual(expect.arrayContaining(["first.pdf", "second.pdf"]));
    expect(ids.map((id) => rowOf(id)?.sync_status)).toEqual(["success", "success"]);
  });

  it("all are sent again on demand, except those that only the drive has", async () => {
    addDocument(database, "here");
    const away = addDocument(database, "away");
    await backUp(planFor(ASHA));
    const fileId = rowOf(away)!.cloud_file_id;
    rmSync(documentFilePath("away.enc")!);
    const [asha] = await backUp(planFor(ASHA, { forceDocumentReupload: true }));
    expect(asha).toMatchObject({ success: true, documentUploadSuccessCount: 1 });
    expect(rowOf(away)).toMatchObject({ sync_status: "success", cloud_file_id: fileId });
  });
});
