/*
 * Checks which kept sentences `codeOfKept` turns back into a failure code, with today's wordings
 * beside literal ones that a change of the constants leaves alone.
 */
import { expect, it } from "vitest";
import { codeOfKept, NO_ROOM_FOR_BACKUP, noTokensFor, SIGN_IN_HAS_ENDED } from "./kept-failures";

// Sentences about a refused permission or a missing answer get no code, since signing in again
// wouldn't help there.
it.each([
  ["signInLapsed", SIGN_IN_HAS_ENDED],
  ["signInLapsed", noTokensFor("asha@example.com")],
  ["diskFull", NO_ROOM_FOR_BACKUP],
  // As vaults hold them, whatever is written today.
  ["signInLapsed", "Your Google sign-in is no longer valid (unauthorized). Please sign in again."],
  ["signInLapsed", "OAuth tokens not found in OS keystore for asha@example.com"],
  ["signInLapsed", "Drive operation failed: Unauthorized: Invalid Credentials"],
  ["signInLapsed", "Drive operation failed: invalid_grant"],
  [undefined, "Access denied. Please check your Google Drive permissions."],
  [undefined, "Google didn't answer. Check your connection and try again."],
  [undefined, ""],
  [undefined, null],
])("%s: %s", (code, sentence) => {
  expect(codeOfKept(sentence)).toBe(code);
});
