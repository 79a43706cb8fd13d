/*
 * Checks the plain functions behind the reset steps, without drawing a component: masked
 * addresses, the words and progress for the drives, the reasons sent with events, and the text for
 * support. The cases are tables that share no state, so their order is free. One table sends the
 * same drive status through the sentence, the progress state and the event, which shows on a
 * single row whether the three still agree.
 */
import { describe, expect, it } from "vitest";
import type { DriveStatus, SyncStatus } from "../../../common/records/backup";
import { statusSentence, webState } from "./completion-step";
import { maskEmail } from "./masked-email";
import { buildLockFailedSupportBody } from "./new-password-step";
import {
  classifyCloudSyncStatus,
  classifyCommitFailureReason,
  classifyEmailVerifyErrorCode,
  classifyIntegrityFailureReason,
  DRIVES_NOT_UPDATED,
} from "./reset-events";

// Two characters at either end of a long name stay readable, and a name of two is hidden
// altogether. The last two rows fix what happens to malformed input: with a second @ the part
// after it is dropped, and without any @ a mask of fixed shape appears that gives nothing of the
// text away.
it.each([
  ["abcdef@x.in", "ab∗∗ef@x.in"],
  ["abcd@x.in", "abcd@x.in"],
  ["ab@x.in", "∗∗@x.in"],
  ["a@b@c", "∗∗@b"],
  ["nobody", "∗∗∗∗@∗∗∗∗.∗∗∗"],
])("%s shows as %s", (address, shown) => {
  expect(maskEmail(address)).toBe(shown);
});

/**
 * The first argument is the overall status, the rest one status per drive, so
 * drives("never_synced") has an empty list. The cast covers for the fields left out: a tested
 * function that begins to read another one would get undefined here.
 */
const drives = (status: DriveStatus, ...each: DriveStatus[]) =>
  ({ status, emails: each.map((status) => ({ status })) }) as SyncStatus;

describe("the drives", () => {
  it.each<[SyncStatus | null, sentence: string, web: string, event: string]>([
    [null, "Loading...", "running", "unknown"],
    [drives("never_synced"), "You don't have any backup emails", "failed", "no_backup_emails"],
    [drives("synced", "synced"), "Your backup has been synced", "done", "synced"],
    [drives("syncing", "error", "syncing"), "Your backup is being", "running", "syncing"],
    [drives("error", "error"), "Your backup could not", "failed", "failed"],
    [drives("error", "synced", "error"), "Some drives synced", "failed", "partial"],
    [drives("out_of_sync", "out_of_sync"), "Some drives synced", "running", "unknown"],
  ])("%j", (status, sentence, web, event) => {
    expect(statusSentence("in_progress", status)).toContain(sentence);
    expect(webState("in_progress", status)).toBe(web);
    expect(classifyCloudSyncStatus(status)).toBe(event);
  });
});

// The classifiers run while this table is being built, so one that throws stops the file from
// being collected instead of failing a single row.
it.each([
  [classifyCommitFailureReason(DRIVES_NOT_UPDATED), "drive_error"],
  [classifyCommitFailureReason("… and system recovery failed. …"), "rollback_failed"],
  [classifyCommitFailureReason("Your password has not been changed."), "commit_failed"],
  [classifyEmailVerifyErrorCode("EMAIL_MISMATCH"), "EMAIL_MISMATCH"],
  [classifyEmailVerifyErrorCode("Primary email not found in database."), "unknown"],
  [classifyIntegrityFailureReason({ canReset: false, cancelled: true }), "cancelled"],
  [
    classifyIntegrityFailureReason({ canReset: false, error: "Recovery keys are missing." }),
    "keys_missing",
  ],
])("an event says %s", (reason, expected) => {
  expect(reason).toBe(expected);
});

// Schema version 0 is a real version and must be named; only undefined leaves it out. A plain
// truthiness check would fail the second row.
it.each([
  [undefined, "App v1.0.0."],
  [0, "App v1.0.0, local schema v0."],
])("support learns the schema version %s", (version, end) => {
  expect(buildLockFailedSupportBody("1.0.0", version)).toContain(`No password was changed. ${end}`);
});
