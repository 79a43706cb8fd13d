/** From the application to a portal and home again. */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { AccountSummaryBucket } from "../common/records/household";
import { launch, type RunningApp } from "./app";
import { signIn } from "./portal-sign-in";

let app: RunningApp;

beforeAll(async () => {
  app = await launch({ vault: "new" });
});

afterAll(() => app?.close());

test("one sign-in at CDSL brings all its accounts into the vault", async () => {
  expect(await app.call("portal.open", "cdsl")).toEqual({ success: true });
  await signIn(await app.portal("cdsl"), "cdsl", { user: "ravi-at-cdsl", password: "Neem-Tree-7" });
  const accounts = () => app.call<AccountSummaryBucket[]>("demat.getAccountsSummary");
  await expect.poll(accounts).toMatchObject([{ dematAccountCount: 2, uniqueHoldingsCount: 2 }]);
});

test("a statement asked for from the import dialog comes with a reminder of its password", async () => {
  await app.open("/assets/mutual-funds");
  const { page } = app;
  await page.getByRole("button", { name: "Import Statement" }).first().click();
  await page.getByRole("button", { name: "Request CAS Statement by Email" }).click();
  const cams = await app.portal("cams");
  // The focus comes last, after the settings.
  await cams.locator('[formcontrolname="email_id"]:focus').fill("ravi@example.in");
  await cams.locator('[formcontrolname="password"]').fill("Neem-Tree-8");
  await cams.getByRole("button", { name: "Submit" }).click();
  const reminder = page.getByRole("dialog").filter({ hasText: "using this password" });
  await reminder.getByText("ravi@example.in").waitFor();
  await reminder.getByRole("button", { name: "Got it" }).click();
  await page.getByLabel("PDF Password").waitFor();
});

test("signing out closes the portals' windows, and nothing typed there is left in a file", async () => {
  await app.call("portal.open", "nsdl");
  const page = await app.portal("nsdl");
  const closed = page.waitForEvent("close");
  await app.call("security.logout");
  await closed;

  const logs = join(app.dataFolder, "logs");
  for (const name of readdirSync(logs))
    expect(readFileSync(join(logs, name), "utf8")).not.toMatch(/ravi-at-cdsl|Neem-Tree/i);
  expect(readdirSync(app.dataFolder)).not.toContain("portal-dumps");
});
