/** The rich-text editor, written in with the keyboard alone. */
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { EMPTY_NOTE_DOC_JSON, plainTextToNoteDocJson } from "../common/note-bodies";
import { openSystemBrowser } from "./app";
import { buildPage } from "./pages-alone";

let browser: BrowserContext;
let script: string;
let page: Page;

beforeAll(async () => {
  script = await buildPage("journeys/note-editor-page.tsx");
  browser = await openSystemBrowser();
});
afterAll(() => browser?.close());

beforeEach(async () => {
  page = await browser.newPage();
  await page.setContent("<!doctype html><html lang='en'></html>");
  await page.addScriptTag({ content: script });
  await text().waitFor();
});
afterEach(() => page.close());

const text = () => page.getByRole("textbox", { name: "Notes" });
const hasFocus = () => text().evaluate((field) => field === document.activeElement);
const show = (props: object) => page.evaluate(`show(${JSON.stringify(props)})`);
const changes = () => page.evaluate<string[]>("changes");
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};

test("opening, looking at and leaving a document reports no change", async () => {
  const list = {
    type: "bulletList",
    content: [{ type: "listItem", content: [paragraph("Ravi")] }],
  };
  await show({ value: documentOf(paragraph("Call"), list), instanceKey: "second" });
  await text().getByText("Ravi").click();
  await press("ArrowUp", "Shift+Tab", "Shift+Tab");
  await show({ editable: false });
  await page.getByRole("toolbar").waitFor({ state: "detached" });
  await show({ editable: true });
  await page.getByRole("toolbar").waitFor();
  await show({ value: documentOf(paragraph("Other")) });
  expect(await text().innerText()).toContain("Ravi");
  await show({ instanceKey: "third" });
  await text().getByText("Other").waitFor();
  expect(await changes()).toEqual([]);
});

test("is written in with the keyboard alone, however slowly the window draws", async () => {
  await page.evaluate(() => {
    window.requestAnimationFrame = (draw) => window.setTimeout(draw, 300);
  });
  await page.getByLabel("Title").focus();
  await press("Tab", "ArrowRight", "ArrowRight", "Enter");
  await page.keyboard.type("Locker");
  await press("Shift+Tab");
  expect(await page.getByRole("button", { pressed: true }).allInnerTexts()).toEqual([""]);
  await press("Tab");
  const bold = { type: "text", marks: [{ type: "bold" }], text: "Locker" };
  expect((await changes()).at(-1)).toBe(documentOf({ type: "paragraph", content: [bold] }));
  await press("Control+a", "Delete");
  expect((await changes()).at(-1)).toBe(EMPTY_NOTE_DOC_JSON);
});

test.each(["before it has it", "right after that"])(
  "takes no focus from a field in which somebody writes %s",
  async (moment) => {
    const focus = { editable: true, autoFocus: "end" };
    await page.evaluate(`show(${JSON.stringify({ ...focus, instanceKey: "opened" })})`);
    await expect.poll(hasFocus).toBe(true);
    await page.evaluate(`{
      const draw = requestAnimationFrame;
      const title = document.querySelector("input");
      const isEarly = ${moment === "before it has it"};
      requestAnimationFrame = (next) => draw(() => {
        if (isEarly) title.focus();
        next();
        title.focus();
        drawn++;
      });
      drawn = taken = 0;
      title.addEventListener("blur", () => taken++);
      show(${JSON.stringify({ ...focus, instanceKey: "late" })});
    }`);
    await page.waitForFunction("drawn");
    await page.evaluate("new Promise((done) => requestAnimationFrame(() => setTimeout(done)))");
    expect(await page.evaluate("taken")).toBe(0);
  },
);

test("says where text is missing", async () => {
  const lines = plainTextToNoteDocJson("one\n\nthree");
  const hints = text().locator("p[data-placeholder]");
  await show({ value: lines, instanceKey: "lines" });
  await text().getByText("three").waitFor();
  expect(await text().locator("p").count()).toBe(3);
  expect(await hints.count()).toBe(1);
  await show({ editable: false });
  await hints.waitFor({ state: "detached" });

  await show({
    value: "",
    instanceKey: "none",
    editable: true,
    showPlaceholderOnlyWhenEmpty: true,
  });
  await hints.waitFor();
  await text().focus();
  await press("Enter");
  expect(await hints.count()).toBe(1);
  await page.keyboard.type("x");
  expect(await hints.count()).toBe(0);
});

test("puts the cursor at the end, once", async () => {
  await show({ value: "Locker 12", instanceKey: "focused", autoFocus: "end" });
  await page.waitForFunction(`document.activeElement.matches(".tiptap")`);
  await page.keyboard.type("3");
  await text().getByText("Locker 123").waitFor();
  await page.getByLabel("Title").focus();
  await show({ placeholder: "Other words", value: "Locker 123" });
  await show({ variant: "compact" });
  await page.evaluate("new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 50)))");
  expect(await page.evaluate("document.activeElement.ariaLabel")).toBe("Title");
});

test("keeps the words of a document that it can't read", async () => {
  const table = { type: "table", content: [paragraph("Locker"), paragraph("12")] };
  await show({ value: documentOf(table), instanceKey: "table" });
  await text().getByText("Locker").waitFor();
  await text().focus();
  await press("Control+End");
  await page.keyboard.type("3");
  expect(await changes()).toEqual([plainTextToNoteDocJson("Locker\n123")]);
});

const documentOf = (...content: object[]) => JSON.stringify({ type: "doc", content });
const paragraph = (words: string) => ({
  type: "paragraph",
  content: [{ type: "text", text: words }],
});
