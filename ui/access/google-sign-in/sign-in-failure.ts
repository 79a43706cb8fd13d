/** What a screen says of a sign-in that failed: which of several failures to show, and how to put it. */
import type { EmailSignInResult } from "../../../common/records/onboarding";

export const DRIVE_PERMISSION_DENIED =
  "Sign in failed due to drive permission not granted. Please try again and select Drive permission.";
const DRIVE_CHECK_FAILED = "Google Drive check failed. Please try again.";

/** People overlook the box on Google's page that allows the backup; the core says so in several ways. */
function isDriveAccessError(text: string | null | undefined): boolean {
  return /drive access permission|grant drive access|scope_drive_missing/i.test(text ?? "");
}

/** The first one that there is. */
export function getAccountSetupAlertText(...errors: (string | null | undefined)[]): string | null {
  const text = errors.find(Boolean) ?? null;
  return isDriveAccessError(text) ? DRIVE_PERMISSION_DENIED : text;
}

export function getGoogleSignInFailureReason(text: string): string {
  if (!text) return "unknown";
  return isDriveAccessError(text) ? "drive_permission" : "oauth";
}

/** Nothing for a sign-in that worked, and for an account that holds a vault already. */
export function findSignInFailure(answer: EmailSignInResult, provider: string): string | null {
  if (answer.email && (answer.success || answer.code === "own_vault_exists")) return null;
  if (answer.code === "drive_check_failed") return DRIVE_CHECK_FAILED;
  return answer.error || `Failed to sign in with ${provider}`;
}
