/** Records are added, edited and looked at in one dialog; a made-up kind of record stands for all. */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { openSamples, type SamplesPage } from "./pages-alone";

let samples: SamplesPage;
let page: Page;

beforeAll(async () => {
  samples = await openSamples();
  page = samples.page;
});
afterAll(() => samples?.close());
beforeEach(() => samples.startAnew());

const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name });
const dialog = () => page.getByRole("dialog");
const requests = (outcome: string) => page.evaluate(`samples.outcome = "${outcome}"`);
const answer = () => page.evaluate("samples.answer()");

/** What was sent to the core to change something. */
const sent = async (operation: string) => {
  const all = (await page.evaluate("samples.sent")) as { operation: string; args: unknown[] }[];
  return all.filter((request) => request.operation === operation).map(({ args }) => args);
};

test("a record that can't be loaded can't be overwritten either", async () => {
  await requests("fail");
  for (const [open, change] of [
    ["Edit the locker", "Update locker"],
    ["View the locker", "Edit"],
  ] as const) {
    await button(open).click();
    await dialog().getByRole("alert").getByText("The vault is locked").waitFor();
    expect(await button(change).isDisabled()).toBe(true);
    await page.keyboard.press("Escape");
  }
});

test("an amount is sent as the number it means, and never without one that was typed", async () => {
  await button("Edit the locker").click();
  await field("Current balance").fill("1.25 lakh");
  await button("Update locker").click();
  await dialog()
    .getByRole("alert")
    .getByText("Please enter a valid number for current balance.")
    .waitFor();
  expect(await sent("lockers.update")).toEqual([]);

  await field("Current balance").fill("1,50,000");
  await field("Locker number").fill(" ");
  await field("Yearly rise").fill("a little");
  // It has no such field, so what stood there neither counts nor is in the way.
  await page.getByRole("combobox", { name: "Size" }).click();
  await page.getByRole("option", { name: "Small" }).click();
  await button("Update locker").click();
  await page.getByText("Bank locker updated.").waitFor();
  expect(await sent("lockers.update")).toEqual([
    [
      7,
      {
        display_name: "Canara Bank locker",
        bank_name: "Canara Bank",
        size: "small",
        current_balance: 150_000,
        rented_on: "2024-03-12",
        yearly_rise: null,
        locker_number: null,
        notes: expect.stringContaining("One is with Savitri."),
      },
      [
        { profile_id: 2, role: "owner", display_order: 0 },
        { profile_id: 1, role: "owner", display_order: 1 },
      ],
    ],
  ]);
  expect(await dialog().count()).toBe(0);
});

test("half a date is neither saved nor dropped in silence", async () => {
  await button("Edit the locker").click();
  const date = field("Rented on");
  await date.fill("");
  await date.pressSequentially("12/8/26");
  const told = dialog().getByRole("alert").getByText("Please enter a valid date for rented on.");
  for (let press = 0; press < 2; press++) {
    await button("Update locker").click();
    await told.waitFor();
    expect(await date.inputValue()).toBe("12/08/26");
  }
  // As when another window gets the keyboard.
  await date.focus();
  await date.dispatchEvent("focusout");
  expect(await date.inputValue()).toBe("12/08/26");
  // Whoever leaves it for something else still finds what was meant as a whole one.
  for (const [typed, left] of [
    ["12/8/26", "12/08/26"],
    ["31/11/2026", "31/11/2026"],
    ["12/8", "12/03/2024"],
  ] as const) {
    await date.fill("");
    await date.pressSequentially(typed);
    await field("Locker number").click();
    expect(await date.inputValue()).toBe(left);
    await button("Update locker").press("Enter");
    await told.waitFor();
  }
  await field("Locker number").fill("\u200e\u00a001-4-2015 10:30");
  for (const key of ["a", "c"]) await page.keyboard.press(`ControlOrMeta+${key}`);
  await date.focus();
  for (const key of ["a", "v"]) await page.keyboard.press(`ControlOrMeta+${key}`);
  expect(await date.inputValue()).toBe("01/04/2015");

  await page.getByRole("button", { name: "Owners" }).click();
  await page.getByRole("menuitem", { name: "Create family member" }).click();
  const adding = page.getByRole("dialog", { name: "Add Family Member" });
  await adding.getByRole("textbox", { name: "Full name" }).fill("Kavya");
  await adding.getByRole("textbox", { name: "Date of birth" }).pressSequentially("5.3.81");
  await adding.getByRole("button", { name: "Add", exact: true }).click();
  await adding.getByText("Please enter a valid date for date of birth.").waitFor();
  await adding.getByRole("button", { name: "Cancel" }).click();
  expect(await sent("family.createProfile")).toEqual([]);

  expect(await sent("lockers.update")).toEqual([]);
  await button("Update locker").click();
  await page.getByText("Bank locker updated.").waitFor();
  expect((await sent("lockers.update"))[0]?.[1]).toMatchObject({ rented_on: "2015-04-01" });
});

test("half a date that is gone is asked about until somebody has answered", async () => {
  const date = field("Rented on");
  const answers: [() => Promise<void>, rentedOn: string | null][] = [
    [() => date.focus(), "2024-03-12"],
    [() => dialog().locator("input[type=date]").fill("2024-03-12"), "2024-03-12"],
    [() => date.fill(""), null],
  ];
  for (const [answer, rentedOn] of answers) {
    await button("Edit the locker").click();
    await date.fill("");
    await date.pressSequentially("12/8");
    await page.keyboard.press("Tab");
    await button("Update locker").click();
    await dialog().getByRole("alert").getByText("Please enter a valid date").waitFor();
    await answer();
    await button("Update locker").click();
    await dialog().waitFor({ state: "detached" });
    expect((await sent("lockers.update")).at(-1)?.[1]).toMatchObject({ rented_on: rentedOn });
  }
});

test("a refused change leaves everything as it was, without a word", async () => {
  await button("Edit the locker").click();
  await field("Display name").fill("Locker at the corner");
  await requests("are refused");
  await button("Update locker").click();
  await expect.poll(async () => (await sent("lockers.update")).length).toBe(1);
  await expect.poll(() => button("Update locker").isEnabled()).toBe(true);
  expect(await field("Display name").inputValue()).toBe("Locker at the corner");
  expect(await page.getByRole("alert").getByText(/\S/).count()).toBe(0);
});

test("nothing closes the dialog while it saves", async () => {
  await button("View the locker").click();
  await button("Edit").dblclick();
  await field("Display name").fill("Locker at the corner");
  expect(await sent("lockers.update")).toEqual([]);
  expect(await sent("lockers.get")).toHaveLength(1);

  await requests("stay open");
  await button("Update locker").click();
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 300);
  expect(await button("Cancel").isDisabled()).toBe(true);
  await answer();
  await dialog().waitFor({ state: "detached" });
});

test("in a low window the keyboard reaches the end of a record", async () => {
  await page.setViewportSize({ width: 768, height: 480 });
  await button("View the locker").press("Enter");
  await dialog().getByText("One is with Savitri.").waitFor();
  await page.keyboard.press("Tab");
  await page.keyboard.press("End");
  await expect.poll(() => page.evaluate("document.activeElement.scrollTop")).toBeGreaterThan(0);
});

test("a late answer never fills the next record's dialog", async () => {
  await requests("stay open");
  await button("Edit the locker").click();
  await page.getByRole("progressbar", { name: "Loading" }).waitFor();
  await page.keyboard.press("Escape");
  await button("Add a locker").click();
  await answer();
  await field("Locker number").fill("C-1");
  expect(await field("Display name").inputValue()).toBe("");
});

test.each([768, 1600])("at %i pixels the keyboard alone picks people", async (width) => {
  await page.setViewportSize({ width, height: 800 });
  await button("Add a locker").focus();
  await page.keyboard.press("Enter");
  const owners = page.getByRole("button", { name: "Owners" });
  while (!(await owners.evaluate((opener) => opener === document.activeElement)))
    await page.keyboard.press("Tab");
  for (const name of ["Arun Iyer", "Meera Iyer"]) {
    await page.keyboard.press("Enter");
    await page.getByRole("menuitem", { name }).waitFor();
    await page.keyboard.press("Enter");
    await page.getByRole("menu").waitFor({ state: "detached" });
  }
  const primary = () => dialog().getByText("Primary", { exact: true }).locator("../..");
  expect(await primary().textContent()).toContain("Arun Iyer");
  for (const key of ["Shift+Tab", "Shift+Tab", "Enter"]) await page.keyboard.press(key);
  expect(await primary().textContent()).toContain("Meera Iyer");
  // The keyboard goes on from the same field.
  expect(await owners.evaluate((opener) => opener === document.activeElement)).toBe(true);
});

test("a member added on the way joins the record's people, once", async () => {
  const kavya = Array(5).fill("Kavya Lakshminarayanan").join(" ");
  await button("Edit the locker").click();
  await page.getByRole("button", { name: "Owners" }).click();
  await page.getByRole("menuitem", { name: "Create family member" }).click();
  const adding = page.getByRole("dialog", { name: "Add Family Member" });
  const add = adding.getByRole("button", { name: "Add", exact: true });
  await add.click();
  await adding.getByText("Please enter a name.").waitFor();
  await adding.getByRole("textbox", { name: "Full name" }).fill(` ${kavya} `);
  await requests("are refused");
  await add.click();
  await expect.poll(async () => (await sent("family.createProfile")).length).toBe(1);
  await expect.poll(() => add.isEnabled()).toBe(true);
  expect(await adding.getByRole("alert").getByText(/\w/).count()).toBe(0);
  await requests("fail");
  await add.click();
  await adding.getByText("Profile creation failed. Try again.").waitFor();
  await requests("stay open");
  await add.click();
  // Its answer would otherwise end the next opening.
  await page.keyboard.press("Escape");
  expect(await adding.getByRole("button", { name: "Cancel" }).isDisabled()).toBe(true);
  await answer();
  await adding.waitFor({ state: "detached" });
  await page.getByText("Family member added successfully.").waitFor();
  expect(await button(`Remove ${kavya}`).count()).toBe(1);
  // Her name doesn't widen the form.
  const widthOf = async (place: Locator) => (await place.boundingBox())!.width;
  expect(await widthOf(field("Locker number"))).toBeLessThan(await widthOf(dialog()));
  expect((await sent("family.createProfile")).at(-1)).toEqual([
    { name: kavya, dateOfBirth: null, gender: null, relationship: null },
  ]);
  const events = (await sent("analytics.track")).map(([event]) => event);
  expect(events).toEqual(["profile_create_failed", "profile_created"]);
});
