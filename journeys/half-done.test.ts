/** What somebody has half typed outlasts a slip of the finger: Escape, a click beside it, "back". */
import type { Dialog, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { FamilyProfile } from "../common/records/family";
import { launch, type RunningApp } from "./app";
import { onRecordPage } from "./record-pages";

let app: RunningApp;
let page: Page;

beforeAll(async () => {
  app = await launch({ vault: "new" });
  page = app.page;
});
beforeEach(async () => {
  for (const { id } of await app.call<FamilyProfile[]>("family.listProfiles"))
    await app.call("family.deleteProfile", id);
  await app.call("family.createProfile", { name: "Ravi Rao" });
});
afterAll(() => app?.close());

const { dialog, button, fill, pick } = onRecordPage(() => page);
const question = (called: string) =>
  page.getByRole("dialog", { name: `This ${called} isn't saved. Leave anyway?` });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });

/** By links, so that "back" leads to the first page. */
async function goTo(...links: string[]) {
  await app.open("/");
  for (const link of links) await button(link).first().click();
}

const SLIPS = [
  () => page.keyboard.press("Escape"),
  () => page.mouse.click(5, 300),
  () => page.goBack(),
];

test.each([
  ["policy", ["Insurance"], ["Add life insurance"], "Insurer"],
  ["credential", ["Vault", "Passwords"], ["Add credential"], "Username"],
  ["credential", ["Vault", "Passwords", "ATM card PIN No URL"], ["More actions", "Edit"], "URL"],
  ["family member", ["Family"], ["Add Member"], "Full name"],
])("a half-filled %s is left after a question, others at once (%j)", async (...row) => {
  const [called, way, opening, name] = row;
  const open = async () => {
    for (const words of opening)
      await button(words)
        .or(page.getByRole("menuitem", { name: words }))
        .first()
        .click();
  };
  await goTo(...way);
  await open();
  await field(name).waitFor();
  await page.keyboard.press("Escape");
  await dialog().waitFor({ state: "detached" });

  await open();
  await field(name).fill("half of it");
  const address = page.url();
  for (const slip of SLIPS) {
    await slip();
    await question(called).waitFor();
    await button("Stay").click();
    await question(called).waitFor({ state: "detached" });
  }
  expect(await field(name).inputValue()).toBe("half of it");
  expect(page.url()).toBe(address);
  await button("Cancel").click();
  await dialog().waitFor({ state: "detached" });
});

test("a text that is typed on a button presses nothing", async () => {
  await goTo("Insurance", "Add life insurance");
  await field("Insurer").fill("LIC");
  // A menu may open.
  await dialog().locator("[aria-haspopup=menu]").first().focus();
  await page.keyboard.type("r\n");
  await page.getByRole("menu").waitFor();
  await page.keyboard.press("Escape");
  await button("Cancel").focus();
  await page.keyboard.type("Ask Ravi for it");
  // Held for long.
  for (const _ of "123") await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await page.keyboard.type("soon ");
  expect(await field("Insurer").inputValue()).toBe("LIC");
  await page.keyboard.press("Space");
  await dialog().waitFor({ state: "detached" });
});

test("the browser asks whoever loads a half-filled form anew, and nobody else", async () => {
  const asked: string[] = [];
  const hear = (question: Dialog) => {
    asked.push(question.type());
    // The core answers where there is no display, or whoever is quicker.
    question.accept().catch(() => {});
  };
  page.on("dialog", hear);
  await goTo("Insurance", "Add life insurance");
  await page.reload();
  expect(asked).toEqual([]);
  await button("Add life insurance").first().click();
  await fill({ "Display name": "Term plan" });
  await page.reload();
  expect(asked).toEqual(["beforeunload"]);
  page.off("dialog", hear);
});

test("with one dialog above another, 'back' asks once for all of it", async () => {
  await goTo("Insurance", "Add life insurance");
  await fill({ "Display name": "Term plan" });
  await pick("Nominees", "Create family member");
  await field("Full name").fill("Asha");
  await page.goBack();
  await question("policy").waitFor();
  expect(await page.locator("[role=dialog]").count()).toBe(3);
  await button("Leave").click();
  await page.getByRole("heading", { name: "Net Worth" }).waitFor();
  expect(await dialog().count()).toBe(0);
});

test("whoever has opened a page twice is asked when it is left, and then it is", async () => {
  await goTo("Insurance", "Insurance", "Add life insurance");
  await fill({ "Display name": "Term plan" });
  await page.goBack();
  await page.goBack();
  await question("policy").waitFor();
  await button("Leave").click();
  await page.getByRole("heading", { name: "Net Worth" }).waitFor();
});

test("who goes back while a save is running hears that it failed, and keeps what was typed", async () => {
  await goTo("Family");
  await button("Add Member").first().click();
  // There is one of this name.
  await field("Full name").fill("Ravi Rao");
  const slow = await app.delay("family.createProfile", { times: 1 });
  await button("Add").click();
  await slow.met();
  await page.goBack();
  await slow.lift();
  await question("family member").waitFor();
  await button("Stay").click();
  expect(await field("Full name").inputValue()).toBe("Ravi Rao");
  await field("Full name").fill("Meera Rao");
  await button("Add").click();
  await page.getByRole("heading", { name: "Meera Rao" }).waitFor();
});

test("a member's page holds links and 'back' while somebody edits who it is", async () => {
  await goTo("Family");
  await page.getByRole("button", { name: /Ravi Rao/ }).click();
  await button("More actions").first().click();
  await page.getByRole("menuitem", { name: "Edit profile" }).click();
  await field("Name").fill("Ravi Kumar Rao");
  for (const leave of [() => page.goBack(), () => button("Insurance").click()]) {
    await leave();
    await question("profile").waitFor();
    await button("Stay").click();
  }
  await button("Save").click();
  await page.getByRole("heading", { name: "Ravi Kumar Rao" }).waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Family Members" }).waitFor();
});
