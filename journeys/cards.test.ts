/** The pieces of cards and list pages, with the keyboard alone. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openSamples, type SamplesPage } from "./pages-alone";

let samples: SamplesPage;
let page: Page;

beforeAll(async () => {
  samples = await openSamples();
  page = samples.page;
});
afterAll(() => samples?.close());

const state = (name: string) => page.getByRole("region", { name, exact: true });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const hasFocus = (name: string) =>
  page.waitForFunction(`document.activeElement.textContent === ${JSON.stringify(name)}`);

test("what is done in a card's menu doesn't open the card", async () => {
  const message = page.getByRole("alert");
  const menu = state("A card's menu").getByRole("button", { name: "Menu", exact: true });
  await menu.press("Enter");
  await hasFocus("View");
  await press("ArrowDown", "Enter");
  await message.getByText("Edit").waitFor();
  await page.getByRole("menu").waitFor({ state: "detached" });
  await menu.click();
  await page.mouse.click(5, 5);
  await page.getByRole("menu").waitFor({ state: "detached" });
  expect(await message.getByText("The card opens").count()).toBe(0);
});

test("chips and tabs are one stop each, and the arrow keys go on", async () => {
  const chips = state("Chips").getByRole("tab");
  await chips.nth(1).focus();
  await press("ArrowRight", "ArrowRight", "ArrowRight", "Enter");
  expect(await chips.nth(0).getAttribute("aria-selected")).toBe("true");

  const tabs = state("Tabs of a section");
  await tabs.getByRole("tab", { name: "Overview", selected: true }).focus();
  await press("ArrowRight", "ArrowRight", "Enter");
  await tabs.getByRole("tab", { name: "Vehicles", selected: true }).waitFor();
  await page.evaluate("location.hash = '#/section/1/7'");
  await tabs.getByRole("tab", { name: "Gold & Silver", selected: true }).waitFor();
});

test("a bar reads its shares out, and hides their amounts in privacy mode", async () => {
  await state("Shares").getByRole("img", { name: "Gold coins and bars, 25.0%" }).waitFor();
  const share = state("Shares of a larger total, each a button").getByRole("button").first();
  expect(await share.getAttribute("aria-label")).toBe("Gold jewellery, 37.5%");
  await page.getByRole("button", { name: "Privacy" }).click();
  await share.hover();
  await page.getByRole("tooltip").getByText("Value: ****").waitFor();
});
