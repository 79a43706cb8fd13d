/*
 * Checks how stored rows, in-memory sync marks and the board of the primary drive combine into a
 * drive's state, and how a sign-in becomes a connected drive. Each test works on a freshly opened
 * test vault through the real repositories, so states come from rows that were actually written.
 * The status service is one instance for all tests, which is why its marks are cleared before
 * each. Sign-in and write permission are mocked only for adding a drive.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { BLOCKED } from "../../app/requests";
import { OSKeystoreService } from "../../keys/key-ring-store";
import { SessionManager } from "../../keys/session";
import { AppModeService } from "../../notices/app-mode";
import { ManualClock } from "../../platform/clock";
import { platform, usePlatform } from "../../platform/platform";
import type { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";
import { openTestVault } from "../../store/test-vault";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { EmailSignInService } from "../google/email-sign-in";
import { BackupStatusRepository, BackupStatusService } from "./backup-status";

const status = BackupStatusService.getInstance();
const rows = new BackupStatusRepository();
const emails = new EmailRepository();
let database: DatabaseService;
let second: number;

beforeEach(async () => {
  ({ database } = await openTestVault());
  status.clearAllSyncingEmails();
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Returns the primary drive's id and leaves the other one's in `second`, which therefore holds
 * nothing usable until this has run in the current test.
 */
function addDrives(): number {
  const first = emails.createMasterEmail("asha@example.com").id;
  second = emails.createOrUpdateEmail("rohan@example.com", null, "gmail", true, true).id;
  return first;
}

// With no drives the state is never_synced even though neverSyncedCount is 0.
it("no drive at all has never synced", () => {
  expect(status.getOverallSyncStatus()).toEqual({
    status: "never_synced",
    emails: [],
    syncedCount: 0,
    outOfSyncCount: 0,
    syncingCount: 0,
    errorCount: 0,
    neverSyncedCount: 0,
  });
});

// One story whose steps build on each other: syncing outranks error, and error outranks synced.
// The version is read anew at each check, because the last step depends on its having moved.
it("the overall state is the gravest of all drives", () => {
  const first = addDrives();
  const version = () => database.getCurrentVersion();
  const overall = () => status.getOverallSyncStatus().status;
  expect(overall()).toBe("never_synced");

  const sent = { latestBackupDbVersion: version(), lastSyncStatus: "success" as const };
  rows.createOrUpdateStatus(first, sent);
  rows.createOrUpdateStatus(second, sent);
  // The image alone isn't enough on the primary drive: the others go by its board.
  expect(status.getStatus(first, version())?.status).toBe("out_of_sync");
  CloudKnowledge.getInstance().boardSent({
    dbVersion: version(),
    lastModifiedAt: "now",
    lastModifiedByDevice: "here",
  });
  expect(overall()).toBe("synced");

  // Only status and error change here; the row keeps its version. So the drive counts as behind
  // because of the failure alone, and clearing that is enough to bring it up to date again.
  rows.createOrUpdateStatus(second, { lastSyncStatus: "failure", lastSyncError: "No way in" });
  expect(overall()).toBe("error");
  status.markEmailSyncing(first);
  expect(overall()).toBe("syncing");
  status.markEmailSyncComplete(first);
  expect(status.checkEmailCloudStatus(second, version()).isAlreadyUpToDate).toBe(false);
  rows.createOrUpdateStatus(second, { lastSyncStatus: "success", lastSyncError: null });
  expect(status.checkEmailCloudStatus(second, version()).isAlreadyUpToDate).toBe(true);
  // This address is a mere contact, not a drive. Storing it changes the vault's data, so both
  // drives now hold an older version.
  emails.createOrUpdateEmail("contact@example.com");
  expect(overall()).toBe("out_of_sync");
});

it("a row changes only in the columns that are given", () => {
  addDrives();
  // An update without any column must not even create the row.
  rows.createOrUpdateStatus(second, {});
  expect(rows.getByEmailId(second)).toBeUndefined();
  rows.createOrUpdateStatus(second, { dbCloudFileId: "F1", dbSyncError: "once" });
  // Null clears a column, while one that is left out keeps its value, here F1.
  rows.createOrUpdateStatus(second, { dbSyncError: null, lastSyncAt: undefined });
  expect(rows.getByEmailId(second)).toMatchObject({ db_cloud_file_id: "F1", db_sync_error: null });
});

describe("adding a drive", () => {
  const signIn = vi.fn();
  const canWrite = vi.fn();
  // Both mocks are shared by the tests below, so answers set by one must not reach the next.
  beforeEach(() => {
    signIn.mockReset();
    vi.spyOn(EmailSignInService.getInstance(), "registerEmail").mockImplementation(signIn);
    canWrite.mockReset().mockReturnValue(true);
    vi.spyOn(AppModeService.getInstance(), "canWrite").mockImplementation(canWrite);
  });

  it("turns a known contact into a connected drive and keeps its name", async () => {
    emails.createOrUpdateEmail("meera@example.com", "Meera Iyer");
    // Address and provider arrive untidy on purpose: trimmed and lower-cased, they match the
    // stored contact, so one drive results instead of a second entry. The stored name wins over
    // "M".
    signIn.mockResolvedValue({ success: true, email: " Meera@Example.com", name: "M" });
    expect(await status.addBackupDrive({ provider: " GMAIL ", cancellationId: "c" })).toEqual({
      status: "success",
      message: "meera@example.com successfully added.",
      email: "meera@example.com",
    });
    expect(signIn).toHaveBeenCalledWith("gmail", "identity_drive", "c");
    expect(emails.getAllEmailsWithBackupEnabled()).toMatchObject([{ name: "Meera Iyer" }]);
  });

  it.each([
    [{ provider: " " }, "Please choose a provider to continue."],
    [{ provider: "yahoo" }, "Provider is not supported for backup."],
    [{ provider: "gmail" }, "Sign-in was cancelled. Please try again."],
  ])("%o answers a sentence", async (request, message) => {
    signIn.mockResolvedValue({ success: false, error: message });
    expect(await status.addBackupDrive(request)).toEqual({ status: "error", message });
  });

  it("adds none when another computer has taken over meanwhile, and keeps no tokens", async () => {
    const forget = vi.spyOn(OSKeystoreService.getInstance(), "deleteEncryptedOAuthData");
    forget.mockResolvedValue(true);
    // Permission is still there when the sign-in starts and goes while it is under way, so a check
    // made only beforehand would miss it.
    signIn.mockImplementation(async () => {
      canWrite.mockReturnValue(false);
      return { success: true, email: "meera@example.com" };
    });
    expect(await status.addBackupDrive({ provider: "gmail" })).toEqual(BLOCKED);
    expect(emails.getEmail("meera@example.com")).toBeFalsy();
    expect(forget).toHaveBeenCalledWith("meera@example.com");
  });

  it("lets nobody idle out who signs in at Google meanwhile", async () => {
    const clock = new ManualClock(Date.now());
    usePlatform({ ...platform(), clock });
    const session = SessionManager.getInstance();
    session.createSession();
    session.setSessionTimeout(5);
    // The sign-in takes 110 seconds against a timeout of 5, yet the session survives. Afterwards
    // idle time counts again, and 5 more seconds end it.
    signIn.mockImplementation(async () => {
      await clock.advance(110_000);
      return { success: false, error: "" };
    });
    await status.addBackupDrive({ provider: "gmail" });
    expect(session.isSessionActive()).toBe(true);
    await clock.advance(5000);
    expect(session.isSessionActive()).toBe(false);
    // The session manager is shared, so the short timeout must not stay behind.
    session.setSessionTimeout(600);
  });
});
