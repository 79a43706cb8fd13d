/** The question before something is deleted, answered with the keyboard alone. */
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { WRITE_BLOCKED } from "../common/bridge/write-blocked";
import { openSystemBrowser } from "./app";
import { buildPage } from "./pages-alone";

let browser: BrowserContext;
let script: string;
let page: Page;

beforeAll(async () => {
  script = await buildPage("journeys/confirm-dialog-page.tsx");
  // As browsers on a Mac do.
  browser = await openSystemBrowser(["--blink-settings=ariaModalPrunesAXTree=true"]);
});
afterAll(() => browser?.close());

beforeEach(async () => {
  page = await browser.newPage();
});
afterEach(() => page.close());

/** Asks, and confirms. */
async function deleteNote(address = "about:blank") {
  await page.goto(address);
  await page.addScriptTag({ content: script });
  await page.getByRole("button", { name: "Delete this note" }).focus();
  await page.keyboard.press("Enter");
  await question().waitFor();
  for (const key of ["Tab", "Tab", "Enter"]) await page.keyboard.press(key);
  await button("Deleting...").waitFor();
  // The disabled button has lost the focus, as it does before any real answer.
  await page.waitForFunction(`!document.activeElement.matches("body, button")`);
}

const question = () =>
  page.getByRole("dialog", { name: "Are you sure you want to delete Locker?" });
const button = (name: string) => question().getByRole("button", { name });

/** What the core says to the deletion that runs. */
const answer = (answer: object) => page.evaluate(`answer(${JSON.stringify(answer)})`);

test("a refused deletion leaves the question as it was, without a word", async () => {
  await deleteNote();
  await answer(WRITE_BLOCKED);
  await button("Delete").waitFor();
  expect(await button("Cancel").isEnabled()).toBe(true);
  expect(await page.getByRole("alert").count()).toBe(0);
  await page.keyboard.press("Enter");
  await button("Deleting...").waitFor();
  await answer(WRITE_BLOCKED);
  await button("Delete").waitFor();
  await page.keyboard.press("Escape");
  await question().waitFor({ state: "detached" });
  expect(await page.evaluate("document.activeElement.textContent")).toBe("Delete this note");
});

test("nothing closes it while it deletes, and its failure is read out", async () => {
  await deleteNote();
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 300);
  await answer({ success: false, error: "" });
  await page.getByRole("alert").getByText("Unable to delete.").waitFor();
  await button("Delete").waitFor();
});

test("a message at the window's foot is heard whatever dialogs are open", async () => {
  const reader = await page.context().newCDPSession(page);
  const isHeard = async () => {
    const { nodes } = await reader.send("Accessibility.getFullAXTree");
    return nodes.some(({ name }) => name?.value === "Unable to delete.");
  };
  await reader.send("Accessibility.enable");
  await deleteNote();
  await isHeard();
  await answer({ success: false, error: "" });
  await expect.poll(isHeard).toBe(true);

  await page.evaluate("leave()");
  await question().waitFor({ state: "detached" });
  await page.evaluate("ask()");
  await question().waitFor();
  expect(await isHeard()).toBe(true);
});

test("a failure that stays is cleared by the next try", async () => {
  await deleteNote("about:blank#keeps");
  await answer({ success: false, error: "Locker is linked to a policy." });
  await question().getByRole("alert").getByText("Locker is linked to a policy.").waitFor();
  await page.keyboard.press("Enter");
  await button("Deleting...").waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
  await answer({ success: true });
  await page.getByText("The list of notes").waitFor();
  expect(await question().count()).toBe(0);
});

test("whoever has left meanwhile isn't taken anywhere by a late answer", async () => {
  await deleteNote();
  await page.evaluate("leave()");
  await question().waitFor({ state: "detached" });
  await answer({ success: true });
  // Longer than the page takes to draw what it knows.
  await page.evaluate("new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 50)))");
  expect(await page.getByText("The list of notes").count()).toBe(0);
});
