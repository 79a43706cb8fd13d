/*
 * Pins down what people read and see about their backup: the text, icon and colour of a drive, the
 * status of this device, file sizes, and the addresses of release notes. Most cases are tables for
 * `test.each`, whose rows hold the input and the expected result and also fill in the test's
 * title. The functions are called directly with small records cast to the full types, so a record
 * holds just the fields that its case is about.
 */
import { expect, test } from "vitest";
import {
  type DriveSyncEntry,
  overallStatus,
  type SyncStatus,
} from "../../../common/records/backup";
import { createAppTheme } from "../theme/theme";
import {
  driveStatusIcon,
  driveStatusText,
  formatFileSize,
  formatStorageQuota,
  getEmailStatusColor,
  isSignInFailure,
  statusOnThisDevice,
} from "./backup-status";
import { isDurableReadOnly } from "./read-only";
import { getReleaseNotesUrlForVersion, getReleasesIndexUrl } from "./releases";

// A row holds the status and its error, then the expected text, icon and palette key. The missing
// sign-in must come out as a plain sentence without the address, and an empty error leaves no
// colon behind.
test.each([
  ["synced", null, "Synced to Drive", "cloud-check", "success"],
  ["syncing", null, "Syncing…", "cloud-upload", "primary"],
  ["out_of_sync", null, "Preparing to sync", "cloud-upload", "warning"],
  ["never_synced", null, "Preparing to sync", "cloud-upload", "warning"],
  ["error", "No space left.", "Sync failed: No space left.", "cloud-alert", "error"],
  [
    "error",
    "OAuth tokens not found in OS keystore for rohan@example.com",
    "Sync failed: This Google account isn't signed in on this device.",
    "cloud-alert",
    "error",
  ],
  ["error", "", "Sync failed", "cloud-alert", "error"],
] as const)("a drive that is %s (%j) reads %s", (status, syncError, text, icon, colour) => {
  // Expected and actual colour come from the same theme, so a new shade breaks nothing here, but a
  // switch to another palette entry does.
  const theme = createAppTheme();
  expect(driveStatusText({ status, syncError } as DriveSyncEntry)).toBe(text);
  expect(driveStatusIcon(status)).toBe(icon);
  expect(getEmailStatusColor(status, theme)).toBe(theme.palette[colour].main);
});

/**
 * The wording decides the outcome below: with this error a relative's drive doesn't count on this
 * device, with `unauthorized` it does.
 */
const NO_SIGN_IN = "OAuth tokens not found in OS keystore for rohan@example.com";
test.each([
  ["has no sign-in here", "synced", "error", NO_SIGN_IN, "synced"],
  [
    "has no sign-in here, while the primary one waits",
    "out_of_sync",
    "error",
    NO_SIGN_IN,
    "out_of_sync",
  ],
  ["had one that has lapsed", "synced", "error", "unauthorized", "error"],
  ["has none and is tried again", "synced", "syncing", NO_SIGN_IN, "synced"],
  ["is sent to", "synced", "syncing", "unauthorized", "syncing"],
] as const)("a relative's drive that %s", (_case, primary, status, syncError, expected) => {
  // The overall status is worked out from the same entries, so the list and its summary can't
  // contradict each other.
  const overall = (...emails: Partial<DriveSyncEntry>[]) =>
    statusOnThisDevice({ emails, status: overallStatus(emails as DriveSyncEntry[]) } as SyncStatus);
  const relative = { status, syncError };
  expect(overall({ status: primary, isPrimary: true }, relative)).toBe(expected);
  // The same drive as the primary one keeps its own status, even without a sign-in: the first row
  // then gives `error`, not `synced`.
  expect(overall({ ...relative, isPrimary: true })).toBe(status);
});

test("a drive that lacks documents names them", () => {
  const text = (status: string, ...missingDocuments: string[]) =>
    driveStatusText({ status, missingDocuments } as DriveSyncEntry);
  expect(text("out_of_sync", "Lease.pdf")).toBe("Not in Drive yet: Lease.pdf");
  // Three documents are missing: the first is named and the other two are counted.
  expect(text("out_of_sync", "Lease.pdf", "a", "b")).toBe("Not in Drive yet: Lease.pdf and 2 more");
  expect(text("syncing", "Lease.pdf")).toBe("Syncing…");
});

test.each([
  ["Token refresh failed: invalid_grant", true],
  ["UNAUTHORIZED", true],
  ["No OAuth token for this account", true],
  ["The connection timed out", false],
  [null, false],
])("whether %j asks for a new sign-in: %s", (error, asks) => {
  expect(isSignInFailure(error)).toBe(asks);
});

// Units go in steps of 1024 and are chosen before rounding: 1048575 is still below a megabyte, so
// it reads 1024.00 KB. 1152 / 1024 = 1.125 becomes 1.13. The text "0" is a size, the number 0 is
// not.
test.each([
  ["0", "0 B"],
  ["1023", "1023.00 B"],
  ["1024", "1.00 KB"],
  ["1152", "1.13 KB"],
  ["1048575", "1024.00 KB"],
  ["16106127360", "15.00 GB"],
  ["12abc", "12.00 B"],
  ["abc", "Unknown"],
  [0, "Unknown"],
  [null, "Unknown"],
])("%j bytes read %s", (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});

test("a drive without a quota says so", () => {
  expect(formatStorageQuota(null)).toBe("N/A");
  expect(formatStorageQuota("2048")).toBe("2.00 KB");
});

test("explanations that last are told from those that pass", () => {
  expect(["locked", "failed"].map((kind) => isDurableReadOnly({ kind }))).toEqual([true, true]);
  expect(["acquiring", "checking"].some((kind) => isDurableReadOnly({ kind }))).toBe(false);
  expect(isDurableReadOnly(null)).toBe(false);
});

// Outer spaces go, the `v` is added where it lacks, and `+` and inner spaces are escaped. A blank
// or absent version leads to the index itself, hence the empty ending.
test.each([
  [" 1.4.0 ", "/tag/v1.4.0"],
  ["v1.4.0", "/tag/v1.4.0"],
  ["1.4.0+build 7", "/tag/v1.4.0%2Bbuild%207"],
  ["  ", ""],
  [null, ""],
])("the release notes of %j are at %j", (version, address) => {
  expect(getReleaseNotesUrlForVersion(version)).toBe(getReleasesIndexUrl() + address);
});
