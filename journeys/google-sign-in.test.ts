/**
 * Signing in with Google as people do it: on the consent page, in a real browser, with the core's
 * own services waiting for the browser to come back.
 */
import { randomBytes } from "node:crypto";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { findBrowser } from "../core/platform/browser/find-browser.mjs";
import { ManualClock } from "../core/platform/clock";
import { useTestPlatform } from "../core/platform/test-platform";
import { OSKeystoreService } from "../core/security/key-ring-store";
import { SessionManager } from "../core/security/session";
import { EmailSignInService } from "../core/sync/google/email-sign-in";
import { type GoogleDouble, startGoogleDouble } from "../standins/google/google-double";

const signIns = EmailSignInService.getInstance();
const ASHA = "asha@example.com";

let browser: Browser;
let clock: ManualClock;
let google: GoogleDouble;
let opened: Promise<Page>;

beforeAll(async () => {
  browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: ["--no-sandbox"],
  });
});
afterAll(() => browser.close());

beforeEach(async () => {
  clock = new ManualClock(Date.now());
  const platform = useTestPlatform({ clock });
  google = await startGoogleDouble({ now: () => clock.now() });
  for (const [name, value] of Object.entries(google.settings())) vi.stubEnv(name, value);
  SessionManager.getInstance().createSession();
  SessionManager.getInstance().setOAuthKey(randomBytes(32));
  opened = new Promise((resolve) => {
    platform.files.openLink = async (url) => {
      const page = await browser.newPage();
      await page.goto(url);
      resolve(page);
    };
  });
});

afterEach(async () => {
  SessionManager.getInstance().clearSession();
  vi.unstubAllEnvs();
  await (await opened).close();
  await google.close();
});

const signIn = (targetEmail?: string) =>
  signIns.registerEmail("gmail", "identity_drive", "attempt", { targetEmail });
const storedTokens = (email: string) =>
  OSKeystoreService.getInstance().getEncryptedOAuthData(email);
const heading = async () => (await opened).getByRole("heading").textContent();

test("choosing an account and continuing connects it", async () => {
  const result = signIn();
  const page = await opened;
  await page.getByText("Rohan Sharma").click();
  await page.getByRole("button", { name: "Continue" }).click();
  expect(await result).toMatchObject({
    success: true,
    email: "rohan@example.com",
    name: "Rohan Sharma",
  });
  expect(await heading()).toBe("Authentication successful.");
  expect(await storedTokens("rohan@example.com")).toMatchObject({ token_type: "Bearer" });
});

test("leaving the Drive permission out is explained, and nothing is kept", async () => {
  const result = signIn();
  const page = await opened;
  await page.getByLabel("backup data in your Google Drive").uncheck();
  await page.getByRole("button", { name: "Continue" }).click();
  expect(await result).toEqual({
    success: false,
    error:
      "Drive access permission is required for cloud backup. Please grant Drive access and try again.",
  });
  expect(await storedTokens(ASHA)).toBeNull();
});

test("another account than the one to reconnect is turned away", async () => {
  const result = signIn(ASHA);
  const page = await opened;
  await page.getByPlaceholder("Use another account").fill("anil.kumar@example.com");
  await page.getByRole("button", { name: "Continue" }).click();
  expect(await result).toEqual({ success: false, error: `Please sign in with ${ASHA}` });
  expect(await storedTokens("anil.kumar@example.com")).toBeNull();
});

test("a sign-in is cancelled at Google, or in the application", async () => {
  const atGoogle = signIn();
  await (await opened).getByRole("button", { name: "Cancel" }).click();
  expect(await atGoogle).toEqual({
    success: false,
    error: "Failed to complete sign-in. Please try again.",
  });
  expect(await heading()).toBe("Authentication failed.");

  const here = signIn();
  await vi.waitFor(() => expect(signIns.cancelOAuthFlow("gmail", "attempt")).toBe(true));
  expect(await here).toEqual({ success: false, error: "Sign-in was cancelled. Please try again." });
});

test("who comes back after the limit finds nobody waiting", async () => {
  const result = signIn();
  const page = await opened;
  await clock.advance(120_000);
  expect(await result).toEqual({ success: false, error: "Sign-in timed out. Please try again." });
  await page.getByRole("button", { name: "Continue" }).click();
  await page.waitForURL(/^chrome-error:/);
  expect(await storedTokens(ASHA)).toBeNull();
});
