/** The password is right, and the vault doesn't open all the same. */
import fs, { closeSync, openSync, writeSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { FILES_LOCKED } from "../../common/records/app-mode";
import { AnalyticsService } from "../app/analytics";
import { DatabaseService } from "../store/database";
import { onboardingRequests } from "./onboarding-requests";
import { passwordReset } from "./reset/reset-requests";
import { securityRequests } from "./security-requests";
import { SecurityService } from "./security-service";
import { useTestComputer } from "./test-computer";

const PASSWORD = "Correct-Horse-9";
const DISK_FULL = "Your disk is full. Free up some space and try again.";
const database = DatabaseService.getInstance();

beforeEach(async () => {
  useTestComputer();
  expect(await onboardingRequests.setupPassword(PASSWORD)).toBe(true);
  await SecurityService.getInstance().performCleanup();
});

afterEach(async () => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  await SecurityService.getInstance().performCleanup();
});

const byDevice = () => securityRequests.authenticateWithBiometrics();

/**
 * What the engine said on real disks without room, where the middle one also stands for a failing disk, and
 * of files that are another user's.
 */
it.each([
  ["SQLITE_FULL", 1e9, DISK_FULL],
  ["SQLITE_IOERR_SHMSIZE", 0, DISK_FULL],
  ["SQLITE_IOERR_SHMSIZE", 1e9, null],
  ["SQLITE_READONLY_DIRECTORY", 1e9, FILES_LOCKED],
  ["SQLITE_CANTOPEN", 1e9, FILES_LOCKED],
])("%s with %i bytes left", async (code, bytesLeft, sentence) => {
  vi.spyOn(fs, "statfsSync").mockReturnValue({ bavail: bytesLeft, bsize: 1 } as fs.StatsFs);
  syncBuiltinESMExports();
  const failure = Object.assign(new Error("disk I/O error"), { code });
  vi.spyOn(database, "openDatabase").mockRejectedValue(failure);
  const answer = securityRequests.verifyPassword(PASSWORD);
  if (sentence) await expect(answer).rejects.toThrow(sentence);
  else expect(await answer).toBe(false);
  expect(await byDevice()).toEqual({ success: false, error: sentence ?? "disk I/O error" });
  expect(await securityRequests.verifyPassword("Battery-Staple-7")).toBe(false);
});

it("a keychain that refuses is told apart from a wrong password, one without the keys isn't", async () => {
  const { store } = useTestComputer({ osName: "darwin" }).secrets;
  expect(await onboardingRequests.setupPassword(PASSWORD)).toBe(true);
  await SecurityService.getInstance().performCleanup();
  const get = vi.spyOn(store, "get");

  const sentence = "The keychain didn't give the vault's keys. Please allow it and try again.";
  get.mockRejectedValue(new Error("Couldn't access platform storage"));
  await expect(securityRequests.verifyPassword(PASSWORD)).rejects.toThrow(sentence);
  expect(await byDevice()).toEqual({ success: false, error: sentence });
  // Nobody should take a locked keychain for lost keys.
  const { validateRecoveryKeysAndFetchEmail } = passwordReset.requests.security;
  expect(await validateRecoveryKeysAndFetchEmail()).toEqual({ canReset: false, error: sentence });

  get.mockResolvedValue(null);
  expect(await securityRequests.verifyPassword(PASSWORD)).toBe(false);
  const error = "Failed to retrieve keys. Please contact support.";
  expect(await byDevice()).toEqual({ success: false, error });

  get.mockRestore();
  expect(await securityRequests.verifyPassword("Battery-Staple-7")).toBe(false);
  expect(await securityRequests.verifyPassword(PASSWORD)).toBe(true);
});

it("a database that can't be read at all is told apart from a wrong password", async () => {
  const file = openSync(database.getDatabasePath(), "r+");
  writeSync(file, Buffer.alloc(64, 7), 0, 64, 1000);
  closeSync(file);
  const track = vi.spyOn(AnalyticsService.getInstance(), "track");
  await expect(securityRequests.verifyPassword(PASSWORD)).rejects.toThrow(
    "Database appears to be corrupted. Please contact support.",
  );
  expect(track).toHaveBeenLastCalledWith("user_login_failed", { auth_method: "password" });
  expect(await securityRequests.verifyPassword("Battery-Staple-7")).toBe(false);
  const error = "Invalid password or corrupted database";
  expect(await byDevice()).toEqual({ success: false, error });
});
