/*
 * Checks two tables of plain functions: what a sign-in's answer shows and which reason it is
 * given, and what is wrong with a new password. Null stands for nothing to show in both.
 */
import { expect, it } from "vitest";
import type { EmailSignInResult } from "../../../common/records/onboarding";
import { OAuthErrorMessage } from "../../../common/sign-in";
import { findPasswordFault } from "../first-run/master-password-step";
import {
  DRIVE_PERMISSION_DENIED,
  findSignInFailure,
  getAccountSetupAlertText,
  getGoogleSignInFailureReason,
} from "./sign-in-failure";

const email = "asha@example.com";

// The first two rows carry no reason, because neither answer counts as a failure. In the
// "drive_check_failed" row the core's "Status 503" is replaced by a fixed sentence, while the
// timeout's text is shown as it came.
it.each<[EmailSignInResult, shown: string | null, reason?: string]>([
  [{ success: true, email }, null],
  [{ success: false, code: "own_vault_exists", email }, null],
  [
    { success: false, error: OAuthErrorMessage.SCOPE_DRIVE_MISSING },
    DRIVE_PERMISSION_DENIED,
    "drive_permission",
  ],
  [
    { success: false, code: "drive_check_failed", email, error: "Status 503" },
    "Google Drive check failed. Please try again.",
    "oauth",
  ],
  [{ success: false, error: OAuthErrorMessage.TIMEOUT }, OAuthErrorMessage.TIMEOUT, "oauth"],
  [{ success: false }, "Failed to sign in with Google", "oauth"],
])("the answer %j shows %j", (answer, shown, reason) => {
  const failure = findSignInFailure(answer, "Google");
  expect(getAccountSetupAlertText(null, failure)).toBe(shown);
  // Without a failure there is nothing to take a reason from.
  if (failure) expect(getGoogleSignInFailureReason(failure)).toBe(reason);
});

// Seven characters fail even when both entries match, and eight are enough. Eight blanks pass, so
// the password isn't trimmed before it is measured.
it.each([
  ["1234567", "1234567", "Password must be at least 8 characters."],
  ["12345678", "12345679", "Passwords do not match."],
  ["12345678", "", "Passwords do not match."],
  ["        ", "        ", null],
])("the password %j, confirmed as %j", (password, confirmation, fault) => {
  expect(findPasswordFault(password, confirmation)).toBe(fault);
});
