/** The mutual funds page of a family: its figures, whatever comes late or fails, and its charts. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { FundBucket, MutualFundPortfolioSummary } from "../common/records/funds";
import { familyStatement } from "../standins/statements/family-statement";
import { smallStatement } from "../standins/statements/small-statement";
import { launch, type RunningApp } from "./app";
import { folioIds, importStatement, removeFolios } from "./statements";

let app: RunningApp;
let page: Page;
let household: number[];

beforeAll(async () => {
  app = await launch({ vault: "household" });
  page = app.page;
  household = await folioIds(app);
});
beforeEach(() => removeFolios(app, household));
afterAll(() => app?.close());

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const text = (words: string | RegExp) => page.getByText(words, { exact: true });
const heading = (name: string) => page.getByRole("heading", { name, exact: true });
const failure = () => text("We couldn't load your mutual funds.");
const emptyStates = () => page.getByText(/not added any|data found/).count();
const open = () => app.open("/assets/mutual-funds");

test("neither a slow nor a failed load reads as an empty vault", async () => {
  const accounts = await app.delay("mutualFunds.getAccountsSummary", { times: 1 });
  const summary = await app.delay("mutualFunds.getPortfolioSummary", { times: 1 });
  await open();
  for (const answer of [accounts, summary]) {
    await answer.met();
    await page.getByRole("status", { name: "Loading" }).waitFor();
    expect(await emptyStates()).toBe(0);
    await answer.lift();
  }
  await heading("Family Accounts (5)").waitFor();

  for (const request of ["getAccountsSummary", "getPortfolioSummary", "getDetailedView"]) {
    await app.fail(`mutualFunds.${request}`, { times: 1 });
    await open();
    await failure().waitFor();
    expect(await emptyStates()).toBe(0);
    await button("Retry").click();
    await heading("Family Accounts (5)").waitFor();
    expect(await failure().count()).toBe(0);
  }
});

test("the figures are those of the selection, or none", async () => {
  await open();
  await text("₹2.99 Cr").waitFor();
  await app.fail("mutualFunds.getPortfolioSummary", { times: 1 });
  await button("Family Accounts (5/5)").click();
  await page.getByRole("checkbox", { name: "Asha Rao" }).uncheck();
  await page.keyboard.press("Escape");
  await failure().waitFor();
  expect(await text("₹2.99 Cr").count()).toBe(0);
  await button("Retry").click();
  await heading("Family Accounts (4)").waitFor();

  // A failed reload of the same selection takes nothing away.
  const summary = await app.fail("mutualFunds.getPortfolioSummary");
  await button("Refresh NAVs").click();
  await page.getByText(/scheme\(s\) updated successfully/).waitFor();
  await summary.met();
  await summary.lift();
  await heading("Family Accounts (4)").waitFor();
  expect(await failure().count()).toBe(0);
});

test("a late answer doesn't take the place of a newer one", async () => {
  await open();
  const categories = await app.delay("mutualFunds.getDetailedView", { times: 1 });
  await button("view by category").click();
  await categories.met();
  await button("view by scheme").click();
  const schemes = page.getByRole("heading", { name: /^Mutual Fund Schemes/ });
  await schemes.waitFor();
  await categories.lift();
  // Comes after the late answer.
  await app.call("mutualFunds.getLatestNavDate");
  expect(await schemes.count()).toBe(1);
});

test("the holdings are looked at as before, once somebody is selected again", async () => {
  await open();
  await button("List View").click();
  await button("Sort By").click();
  await page.getByRole("menuitem", { name: "Name (A-Z)" }).click();
  await button("Family Accounts (5/5)").click();
  await button("Clear All").click();
  await text("No accounts selected").waitFor();
  for (const name of ["Vikram Rao", "Asha Rao"]) await page.getByRole("checkbox", { name }).check();
  await page.keyboard.press("Escape");
  await heading("Family Accounts (2)").waitFor();
  // The cards follow their heading when they are ready.
  const names = page.getByRole("heading", { level: 3 });
  await expect.poll(() => names.allInnerTexts()).toEqual(["Asha Rao", "Vikram Rao"]);
});

test("a month comes into view each time that it is opened", async () => {
  await open();
  await button("View Redemptions P&L").first().click();
  const month = page.getByRole("button", { name: /^April 2024/ });
  const transactions = page.getByRole("dialog").getByRole("heading", { name: /^Transactions for/ });
  const isInView = () =>
    transactions.evaluate((title) => {
      const frame = title.closest(".MuiDialogContent-root")!.getBoundingClientRect();
      return title.getBoundingClientRect().bottom <= frame.bottom;
    });
  for (const _ of ["first", "again"]) {
    await month.click();
    await expect.poll(isInView).toBe(true);
    // Back up to the months.
    await month.evaluate((it) => it.closest(".MuiDialogContent-root")!.scrollTo(0, 0));
    await expect.poll(isInView).toBe(false);
  }
  await page.keyboard.press("Escape");
});

test("the keyboard goes from a slice to its card", async () => {
  await open();
  await page.getByRole("button", { name: /^Asha Rao, 46\.0%/ }).focus();
  await page.keyboard.press("ArrowRight");
  await text("Day change:").waitFor();
  await page.keyboard.press("Enter");
  const card = page.locator("section").filter({ has: heading("Vikram Rao") });
  const toggle = card.last().getByRole("button", { name: /^Hide Folios/ });
  await expect.poll(() => toggle.evaluate((it) => it === document.activeElement)).toBe(true);
});

test("folios that can't be worked out are missed, not taken for nothing", async () => {
  const accounts = await app.call<FundBucket[]>("mutualFunds.getAccountsSummary");
  const { data } = await app.call<{ data: MutualFundPortfolioSummary }>(
    "mutualFunds.getPortfolioSummary",
    accounts.map(({ identifier }) => identifier),
  );
  const unrealized = { ...data.unrealized, currentMarketValue: 0, totalInvestedValue: 0 };
  const failed = { failedFolios: [{ folioId: 1, error: "Not a number" }], hasErrors: true };
  const answer = { success: true, data: { ...data, unrealized, ...failed } };
  const summary = await app.fail("mutualFunds.getPortfolioSummary", { answer });
  await open();
  await text(/^1 folio couldn't be worked out/).waitFor();
  await summary.lift();
});

test("an import that the page was loaded anew over still shows", async () => {
  await open();
  await heading("Family Accounts (5)").waitFor();
  // Nothing on the page knows of it.
  await importStatement(app, smallStatement());
  await heading("Family Accounts (6)").waitFor();
});

test("the sample household takes the sample statement as well", async () => {
  await importStatement(app, familyStatement(new Date("2027-01-02")));
});
