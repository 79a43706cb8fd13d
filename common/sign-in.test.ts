/*
 * Checks that providers are found whatever the letter case, and that unknown failure codes get one
 * general sentence.
 */
import { expect, test } from "vitest";
import { messageForSignInFailure, StorageProviderRegistry } from "./sign-in";

test("finds a provider in any letter case", () => {
  expect(StorageProviderRegistry.getProviderInfo("GMail")?.displayName).toBe("Google Drive");
  expect(StorageProviderRegistry.isProviderSupported("outlook")).toBe(false);
});

test("has a sentence for every failure, also for one that nobody foresaw", () => {
  expect(messageForSignInFailure("TIMEOUT")).toBe("Sign-in timed out. Please try again.");
  // "toString" is inherited by every plain object, so a bare lookup by code would find a function
  // there.
  for (const code of ["EPIPE", "toString", 5, undefined]) {
    expect(messageForSignInFailure(code)).toBe("An unexpected error occurred. Please try again.");
  }
});
