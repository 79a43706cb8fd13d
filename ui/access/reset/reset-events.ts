/** The usage events of a password reset. They say how far it came, and never whose it is. */
import type { SyncStatus } from "../../../common/records/backup";
import type { RecoveryCheckResult } from "../../../common/records/security";
import { track } from "../../shell/analytics";

export const trackPasswordResetStarted = () =>
  track("password_reset_started", { source: "login_screen" });
export const trackPasswordResetIntegritySucceeded = () =>
  track("password_reset_integrity_succeeded", { provider: "gmail" });
export const trackPasswordResetIntegrityFailed = (reason: string) =>
  track("password_reset_integrity_failed", { reason });
export const trackPasswordResetEmailVerifySucceeded = () =>
  track("password_reset_email_verify_succeeded", { provider: "gmail" });
/**
 * Takes a code that classifyEmailVerifyErrorCode has already narrowed to a known one; the core's
 * raw text could be a whole sentence.
 */
export const trackPasswordResetEmailVerifyFailed = (errorCode: string) =>
  track("password_reset_email_verify_failed", { error_code: errorCode });
export const trackPasswordResetSubmitSucceeded = () => track("password_reset_submit_succeeded");
export const trackPasswordResetSubmitFailed = (reason: string) =>
  track("password_reset_submit_failed", { reason });
export const trackPasswordResetLockAcquireFailed = (reason: string) =>
  track("password_reset_lock_acquire_failed", { reason });
export const trackPasswordResetUploadFailed = (reason: string) =>
  track("password_reset_upload_failed", { reason });
export const trackPasswordResetCompleted = (status: SyncStatus | null) =>
  track("password_reset_completed", { cloud_sync_status: classifyCloudSyncStatus(status) });

/**
 * A cancellation outranks whatever error came with it. Otherwise the error text is searched
 * without regard to case: "Recovery keys are missing." contains "recovery" and becomes
 * "keys_missing", while an absent error is treated as empty text and becomes "unknown".
 */
export function classifyIntegrityFailureReason({ cancelled, error }: RecoveryCheckResult): string {
  if (cancelled) return "cancelled";
  const isKeyMissing = /recovery|corrupt|invalid|primary email not found/i.test(error ?? "");
  return isKeyMissing ? "keys_missing" : "unknown";
}

const EMAIL_VERIFY_CODES = [
  "EMAIL_MISMATCH",
  "PROVIDER_ERROR",
  "PROVIDER_NOT_SUPPORTED",
  "RECOVERY_KEYS_MISSING",
  "cancelled",
  "timeout",
];

/** Some of the core's codes are whole sentences. */
export function classifyEmailVerifyErrorCode(code: string | undefined): string {
  // The match is exact and case-sensitive. A sentence, an undefined code or a new one that isn't
  // in the list ends as "unknown", so free text doesn't get into the event.
  return EMAIL_VERIFY_CODES.find((known) => known === code) ?? "unknown";
}

export function classifySubmitFailureReason(message: string): string {
  // Tested before the milder phrase, so a message that contains both counts as a failed rollback.
  if (/inconsistent state|recovery failed/i.test(message)) return "rollback_failed";
  return /has not been changed/i.test(message) ? "rollback_ok" : "unknown";
}

/**
 * Both shown to the person and compared as a whole by classifyCommitFailureReason. A failure must
 * carry this very constant to count as "drive_error"; a reworded copy would fall through to
 * "commit_failed".
 */
export const DRIVES_NOT_UPDATED =
  "We couldn't update every drive, so your password was not changed on this device. Try again once all drives are reachable.";

/**
 * Only a failed rollback is taken over from the submit reasons. "Your password has not been
 * changed." is "rollback_ok" there, but is reported as "commit_failed" here.
 */
export function classifyCommitFailureReason(message: string): string {
  if (message === DRIVES_NOT_UPDATED) return "drive_error";
  const isHalfChanged = classifySubmitFailureReason(message) === "rollback_failed";
  return isHalfChanged ? "rollback_failed" : "commit_failed";
}

/**
 * The order of the checks matters. The empty list must be handled before every(), which is true
 * for no drives and would report "failed". An overall "syncing" or "synced" then outranks single
 * drives: syncing with one drive in error is still "syncing". After that, all drives in error give
 * "failed", one of two gives "partial", and none gives "unknown".
 */
export function classifyCloudSyncStatus(status: SyncStatus | null): string {
  if (!status) return "unknown";
  if (status.emails.length === 0) return "no_backup_emails";
  if (status.status === "syncing" || status.status === "synced") return status.status;
  if (status.emails.every((drive) => drive.status === "error")) return "failed";
  return status.emails.some((drive) => drive.status === "error") ? "partial" : "unknown";
}
