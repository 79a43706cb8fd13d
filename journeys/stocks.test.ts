/** The shares of a family: brought home from the depository, looked at, given to members and deleted. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Credential } from "../common/records/credentials";
import { cdslCapture, nsdlCapture } from "../standins/portals/captures";
import { launch, type RunningApp } from "./app";
import { signIn } from "./portal-sign-in";

let app: RunningApp;
let page: Page;

beforeAll(async () => {
  app = await launch({ vault: "new" });
  page = app.page;
  await app.open("/assets/stocks");
});
afterAll(() => app?.close());

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const text = (words: string | RegExp) => page.getByText(words, { exact: true });
const heading = (name: string) => page.getByRole("heading", { name, exact: true });
const group = (name: string) => page.getByRole("group", { name, exact: true });
const chart = () => group("Holdings by value").getByRole("button");
const cards = () => page.locator(".record-card");
const total = () => group("Total holdings value");
const tooltip = () => page.getByRole("tooltip").last();

async function select(member: string) {
  await button(/^Family Accounts/).click();
  await button("Clear All").click();
  await page.getByRole("checkbox", { name: member }).check();
  await page.keyboard.press("Escape");
}

/** Stands for whatever is open, and waits until every earlier request has been answered. */
const settle = () => app.call("demat.getStockLatestSyncTime");

test("one sign-in at the depository leads from the empty page to all of it", async () => {
  await heading("No demat accounts yet").waitFor();
  await button("Link CDSL account").click();
  const portal = await app.portal("cdsl");
  await button("Opening CDSL…").first().waitFor();
  await signIn(portal, "cdsl", { user: "ravi01", password: "Neem-7" });
  await text("Demat account synced successfully").waitFor();

  await total().getByText("₹1.94 L").hover();
  await expect.poll(() => tooltip().innerText()).toBe("Total: ₹1,94,200.00");
  await total().getByText("₹1,200.00 (0.67%)").waitFor();
  await total()
    .getByRole("img", { name: /not available for some holdings/ })
    .waitFor();
  expect(await group("Number of holdings").innerText()).toMatch(/\b2$/);
  expect(await chart().evaluateAll((parts) => parts.map((part) => part.ariaLabel))).toEqual([
    expect.stringMatching(/, 93\.3%, 1\.81 L$/),
    expect.stringMatching(/, 6\.7%, 13 K$/),
  ]);

  await button("view by demat account").click();
  await heading("Demat Accounts (2)").waitFor();
  const values = await cards()
    .getByText(/^₹[\d.]+ [LK]$/)
    .allInnerTexts();
  expect(values).toEqual(["₹1.64 L", "₹30.20 K"]);
});

test("an account is asked for again with its saved login", async () => {
  await button("Sync now").first().click();
  const portal = await app.portal("cdsl");
  await expect.poll(() => portal.locator("#UserName").inputValue()).toBe("ravi01");
  await portal.close();
  await text("CDSL login canceled").waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
});
