/** From a card of holdings to its folio, what it has brought in, and whose it is. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { FamilyProfile } from "../common/records/family";
import { smallStatement } from "../standins/statements/small-statement";
import { launch, type RunningApp } from "./app";
import { folioIds, importStatement, removeFolios } from "./statements";

let app: RunningApp;
let page: Page;
let folioId: number;
let ownerId: number;

beforeAll(async () => {
  app = await launch({ vault: "new", today: "2024-04-10" });
  page = app.page;
  await importStatement(app, smallStatement());
  folioId = (await folioIds(app))[0]!;
  ownerId = (await profiles())[0]!.id;
});
/** The first folio is the owner's again, and there is nothing else. */
beforeEach(async () => {
  await removeFolios(app, [folioId]);
  await app.call("mutualFunds.setFolioProfile", folioId, ownerId);
  for (const { id } of await profiles())
    if (id !== ownerId) await app.call("family.deleteProfile", id);
});
afterAll(() => app?.close());

const profiles = () => app.call<FamilyProfile[]>("family.listProfiles");

async function openCards() {
  await app.open("/assets/mutual-funds");
  await page.getByRole("button", { name: "List View" }).click();
  await page.getByRole("button", { name: "View Folios (1)" }).first().waitFor();
}

const text = (words: string) => page.getByText(words, { exact: true });
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const dialog = (name: string) => page.getByRole("dialog", { name });
const dialogs = () => page.getByRole("dialog").count();

async function openFolio() {
  await button("View Folios (1)").click();
  await page.getByRole("cell", { name: "Alpha Flexi Cap Fund" }).getByRole("button").press("Enter");
}

test("a folio and what it has realized lead to each other", async () => {
  await openCards();
  await openFolio();
  const folio = dialog("Alpha Flexi Cap Fund");
  await folio.getByRole("cell", { name: "50.0000", exact: true }).waitFor();
  const rows = await folio.getByRole("row").allInnerTexts();
  expect(rows.slice(1).map((row) => row.split("\t").slice(0, 2).join(" "))).toEqual([
    "10 Dec 2023 REDEMPTION",
    "10 Jun 2023 PURCHASE",
    "10 Apr 2023 PURCHASE",
    "10 Apr 2023 STAMP_DUTY",
  ]);

  await folio.getByRole("button", { name: "View Redemptions P&L" }).click();
  const realized = dialog("Redemptions history");
  const months = realized.getByRole("group", { name: /^Months/ }).getByRole("button");
  await months.first().click();
  expect(await months.count()).toBe(1);
  expect(await months.getAttribute("aria-label")).toBe("December 2023: ₹650.00");
  await realized.getByText("Transactions for Dec 2023").waitFor();
  const row = realized.getByRole("row", { name: /^2023-12-10/ });
  await row.getByText("₹650.00", { exact: true }).waitFor();

  await row.getByRole("button", { name: "1234567/89" }).click();
  // Each lies above the one that it came from, which shows again when it closes.
  for (const next of [folio, realized, folio]) {
    await next.waitFor();
    await page.keyboard.press("Escape");
  }
  await expect.poll(dialogs).toBe(0);
});

test("a folio that can't be read says so and leaves nothing open", async () => {
  await openCards();
  const failure = await app.fail("mutualFunds.getFolioTransactionsSummary");
  await openFolio();
  await failure.met();
  await page.getByRole("alert").waitFor();
  await expect.poll(dialogs).toBe(0);
  await failure.lift();
});

test("privacy mode hides whose money it is and how much, and no public price", async () => {
  await openCards();
  await page.getByRole("button", { name: /hide/i }).first().click();
  await openFolio();
  await dialog("Alpha Flexi Cap Fund").getByText("12∗∗∗∗∗∗∗∗89").waitFor();
  await text("Avg NAV: ₹12.0000").waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(dialogs).toBe(0);
  const amounts = () =>
    page.locator("main").evaluate((main) => main.textContent.match(/₹\d.*/g) ?? []);
  await expect.poll(amounts).toEqual([]);
  expect(await text("****").count()).toBeGreaterThan(5);

  await button("More mutual fund actions").click();
  await page.getByRole("menuitem", { name: "Family Accounts" }).click();
  const owner = dialog("Link folios to family").getByRole("combobox", { name: "Linked to" });
  expect(await owner.innerText()).toBe("As∗∗∗∗∗∗∗∗ao");
  await page.keyboard.press("Escape");
  await expect.poll(dialogs).toBe(0);
  await page.getByRole("button", { name: /show/i }).first().click();
});

test("the page learns of a new owner, however soon the dialog closes", async () => {
  await app.call("family.createProfile", { name: "Ravi Rao" });
  await app.call("mutualFunds.unlinkFolio", folioId);
  const { folios, ...statement } = smallStatement();
  await importStatement(app, {
    ...statement,
    folios: [{ ...folios[0]!, folioNumber: "7654321/98" }],
  });
  await openCards();
  await page.getByRole("link", { name: "Link folios →" }).press("Enter");
  const pick = async () => {
    await dialog("Link folios to family").getByRole("combobox", { name: "Linked to" }).click();
    await page.getByRole("option", { name: "Ravi Rao" }).click();
  };
  await pick();
  const refusal = await app.refuse("mutualFunds.setFolioProfile");
  await button("Save").click();
  await refusal.met();
  await refusal.lift();
  await button("Save").click();
  await text("✓ Saved").waitFor();
  await page.keyboard.press("Escape");
  await text("All folios are linked to family members").waitFor();
  await page.getByRole("heading", { name: "Ravi Rao" }).waitFor();
});

test("who can't delete a member finds where the folios can be given to somebody else", async () => {
  const { profile } = await app.call<{ profile: { id: number } }>("family.createProfile", {
    name: "Subramanian K",
  });
  await app.call("mutualFunds.setFolioProfile", folioId, profile.id);
  const remove = async () => {
    await app.open(`/family/${profile.id}`);
    await button("More actions").first().click();
    await page.getByRole("menuitem", { name: "Delete profile" }).click();
    await button("Delete").click();
  };
  await remove();
  await text(
    "Subramanian K is linked to mutual fund folios (give them to somebody else in Mutual Funds, ⋮, Family Accounts). Please remove and try again.",
  ).waitFor();

  await app.open("/assets/mutual-funds");
  await button("More mutual fund actions").click();
  await page.getByRole("menuitem", { name: "Family Accounts" }).click();
  const owner = dialog("Link folios to family").getByRole("combobox", { name: "Linked to" });
  await owner.filter({ hasText: "Subramanian K" }).click();
  await page.getByRole("option", { name: "Asha Rao" }).click();
  await button("Save").click();
  await text("✓ Saved").waitFor();
  await remove();
  await text("Profile deleted successfully.").waitFor();
});
