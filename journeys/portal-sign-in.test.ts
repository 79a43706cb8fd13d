/** From the application to a portal and home again, into the vault. */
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

test("one sign-in at CDSL brings all its accounts into the vault, and no log names the login", async () => {
  expect(await app.call("portal.open", "cdsl")).toEqual({ success: true });
  await signIn(await app.portal("cdsl"), "cdsl", { user: "ravi-at-cdsl", password: "Neem-Tree-7" });
  const accounts = () => app.call<AccountSummaryBucket[]>("demat.getAccountsSummary");
  await expect.poll(accounts).toMatchObject([{ dematAccountCount: 2, uniqueHoldingsCount: 2 }]);

  const logs = join(app.dataFolder, "logs");
  for (const name of readdirSync(logs))
    expect(readFileSync(join(logs, name), "utf8")).not.toMatch(/ravi-at-cdsl|Neem-Tree-7/i);
  expect(readdirSync(app.dataFolder)).not.toContain("portal-dumps");
});

test("signing out closes the portals' windows", async () => {
  await app.call("portal.open", "nsdl");
  const page = await app.portal("nsdl");
  const closed = page.waitForEvent("close");
  await app.call("security.logout");
  await closed;
});
