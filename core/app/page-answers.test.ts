/*
 * Asks for pages by address and checks the answers, then the policy sent for scripts and forms.
 * Files are really read, from the folder the tests are started in, which must therefore be the
 * project's root.
 */
import { beforeEach, expect, test } from "vitest";
import { PAGES_ORIGIN } from "../../common/pages";
import { useTestPlatform } from "../platform/test-platform";
import { contentSecurityPolicy, handleAppProtocolRequest, START_PAGE } from "./page-answers";

/** The pages as they were written do as well as the built ones. */
beforeEach(() => {
  Object.assign(useTestPlatform().application.folders, { application: process.cwd() });
});

test("the start page is there whatever its route", async () => {
  const { status, headers, body } = await handleAppProtocolRequest(`${START_PAGE}#/login`);
  expect([status, headers?.["Content-Type"]]).toEqual([200, "text/html; charset=utf-8"]);
  expect(body.toString()).toContain("<title>Zelvanti</title>");
});

// The last path leads to a neighbouring folder, which a mere comparison of how paths begin might
// let through.
test.each(["/../package.json", "/shell/../../package.json", "/../ui-of-somebody-else/index.html"])(
  "nothing outside the page folder is served: %s",
  async (path) => {
    const answer = await handleAppProtocolRequest(PAGES_ORIGIN + path);
    expect(answer).toEqual({ status: 403, body: "Forbidden" });
  },
);

test("a missing page fails, and an odd address is no crash", async () => {
  // A missing file rejects instead of giving a status, so callers must handle both.
  await expect(handleAppProtocolRequest(`${PAGES_ORIGIN}/nowhere.html`)).rejects.toThrow("ENOENT");
  expect((await handleAppProtocolRequest(`${PAGES_ORIGIN}/\0`)).status).toBe(500);
});

test("an installed build runs no script but its own files", () => {
  // Split into whole directives, so one more source after 'self' would fail the check.
  const directives = contentSecurityPolicy(false).split("; ");
  expect(directives).toContain("script-src 'self'");
  expect(directives).toContain("form-action 'none'");
});
