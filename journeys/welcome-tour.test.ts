/** Somebody's first minute in Zelvanti: the tour that begins on the first page, until it has been seen. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { NET_WORTH_WELCOME_TOUR_ID } from "../common/tours";
import { launch, type RunningApp } from "./app";

const WELCOME = "Welcome to Zelvanti";
const BACKUP = "Your data is automatically backed up to your Google Drive";
const CLOSING = "You're all set";
const NET_WORTH = "#zelvanti-net-worth-hero";
/** What each step has its frame around, and how far that stands off. */
const STEPS: [title: string, target?: string, inset?: number][] = [
  [WELCOME],
  [BACKUP, "[data-tour=sync-status]", 8],
  ["See your family's net worth", NET_WORTH, 8],
  ["Start with your investments", "#zelvanti-nav-mutual-funds", 5],
  ["Add your family members", "#zelvanti-nav-row-family", 5],
  ["Everything that matters, in one place", "#zelvanti-nav-row-vault", 5],
  [CLOSING],
];
/** In milliseconds. */
const LONGER_THAN_A_START = 1500;

let app: RunningApp;
let page: Page;

async function start() {
  app = await launch({ vault: "new", welcomeTour: true });
  page = app.page;
}

beforeAll(start);
beforeEach(async () => {
  // A computer on which somebody has seen it never shows it again.
  if (await isSeen()) {
    await app.close();
    await start();
  }
  await page.setViewportSize({ width: 1280, height: 700 });
});
afterEach(() => app.world.google.calm());
afterAll(() => app?.close());

const card = (title: string) => page.getByRole("dialog", { name: title, exact: true });
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const focused = () =>
  page.evaluate("document.activeElement.ariaLabel ?? document.activeElement.textContent");
const isSeen = () => app.call("tours.isCompleted", NET_WORTH_WELCOME_TOUR_ID);

const lastEvents = () =>
  app.world.analytics
    .events()
    .filter(({ name }) => name.startsWith("networth_tour_"))
    .map(({ name, properties }) => [name.slice(14), properties?.step].filter(Boolean).join(" "))
    .slice(-3);

async function expectNoTour(): Promise<void> {
  await button("Insurance").waitFor();
  await page.waitForTimeout(LONGER_THAN_A_START);
  expect(await page.getByRole("dialog").count()).toBe(0);
}

/** How far the frame stands off the target on each side. */
const insets = (target: string) =>
  page.evaluate((target) => {
    const outer = document.querySelector("[data-tour=frame]")?.getBoundingClientRect();
    const inner = document.querySelector(target)?.getBoundingClientRect();
    if (!outer || !inner) return null;
    const { left, top, right, bottom } = inner;
    return [left - outer.left, top - outer.top, outer.right - right, outer.bottom - bottom].map(
      Math.round,
    );
  }, target);

const isCovered = (target: string) =>
  page.evaluate((target) => {
    const { x, y, width, height } = document.querySelector(target)!.getBoundingClientRect();
    const above = document.elementsFromPoint(x + width / 2, y + height / 2);
    return above.some((element) => element.matches("[role=dialog]"));
  }, target);

async function secondClick(): Promise<void> {
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
}

test.each([
  [900, 700, 70],
  [1280, 700, 227],
  // Enlarged to twice its size.
  [640, 400, 70],
])("at %d x %d each step is about something that can be seen", async (width, height, sidebar) => {
  await page.setViewportSize({ width, height });
  await app.open("/");
  for (const [title, target, inset] of STEPS) {
    const next = card(title).getByRole("button").last();
    await next.hover();
    // As when somebody double-clicked in the last card.
    if (title !== WELCOME) await secondClick();
    await page.keyboard.press("Escape");
    await page.mouse.click(width - 20, height - 20);
    if (target) {
      await expect.poll(() => insets(target)).toEqual(Array(4).fill(inset));
      await expect.poll(() => isCovered(target)).toBe(false);
    }
    if (title !== CLOSING) await next.click();
  }
  const aside = page.getByRole("complementary", { includeHidden: true });
  await expect.poll(async () => (await aside.boundingBox())?.width).toBe(sidebar);
  expect(await isSeen()).toBe(false);
});

test("the keyboard stays in the card, and the link there doesn't lead on", async () => {
  await app.open("/");
  await expect.poll(focused).toBe("Show me around");
  // Held for a while it presses again and again.
  await page.keyboard.down("Enter");
  await expect.poll(focused).toBe("Next");
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  for (const name of ["Next", "Close tour", "web.zelvanti.example", "Next"]) {
    await expect.poll(focused).toBe(name);
    await page.keyboard.press("Tab");
  }
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await expect.poll(() => app.openedLinks().at(-1)).toContain("web.zelvanti.example");
  await card(BACKUP).waitFor();
});

test("a step about something that isn't there is passed over, a low window cuts no card off", async () => {
  await app.open("/");
  await button("Show me around").click();
  await page.evaluate(`document.querySelector("${NET_WORTH}").id = ""`);
  await card(BACKUP).getByRole("button", { name: "Next" }).click();
  await card("Start with your investments").waitFor();
  await expect.poll(focused).toBe("Next");
  await page.setViewportSize({ width: 800, height: 400 });
  for (const [title, target, inset] of STEPS.slice(3)) {
    if (target) await expect.poll(() => insets(target)).toEqual(Array(4).fill(inset));
    // Only what can be seen can be clicked.
    if (title !== CLOSING) await card(title).getByRole("button", { name: "Next" }).click();
  }
  await card(CLOSING).waitFor();
});

test("a failed backup can be read about and put aside meanwhile", async () => {
  await app.open("/");
  await button("Show me around").click();
  await card(BACKUP).waitFor();
  app.world.google.trouble({ operation: "write", status: 400, times: "always" });
  await app.call("backup.triggerSync", undefined, true);
  const failure = card("Your changes are not synced to every Drive");
  await failure.getByRole("button", { name: "Try again" }).waitFor();
  await failure.getByRole("button", { name: "Close" }).click();
  await card(BACKUP).getByRole("button", { name: "Next" }).click();
  await card("See your family's net worth").waitFor();

  // One that is open already comes first.
  const check = await app.delay("tours.isCompleted", { times: 1 });
  await app.open("/");
  await button(/^Sync failed/).waitFor();
  await app.call("backup.triggerSync", undefined, true);
  await failure.waitFor();
  await check.lift();
  await page.waitForTimeout(LONGER_THAN_A_START);
  expect(await page.locator("[role=dialog]").count()).toBe(1);
  await failure.getByRole("button", { name: "Close" }).click();
  await card(WELCOME).waitFor();
});

test("where a dialog leads to another page, it waits until somebody comes back", async () => {
  await app.open("/");
  await card(WELCOME).waitFor();
  await page.evaluate(`location.hash = "/insurance"`);
  await page.getByRole("heading", { name: "Insurance", exact: true }).waitFor();
  await button("Net Worth").click();
  await card(WELCOME).waitFor();
});

test("signed out meanwhile, it has not been seen", async () => {
  await app.open("/");
  await card(WELCOME).waitFor();
  await app.call("security.logout", "timeout");
  await app.signIn();
  await card(WELCOME).waitFor();
  const refused = await app.fail("tours.isCompleted");
  await app.open("/");
  await expectNoTour();
  await refused.lift();
});

test("who finishes it goes on with the page", async () => {
  // The next test can go on with this computer.
  const marking = await app.fail("tours.markCompleted", { answer: true });
  await app.open("/");
  for (const [title] of STEPS) await card(title).getByRole("button").last().press("Enter");
  await button("Insurance").click();
  await page.getByRole("heading", { name: "Insurance", exact: true }).waitFor();
  await marking.met();
  await marking.lift();
  await expect
    .poll(lastEvents)
    .toEqual(["primary_clicked vault", "primary_clicked closing", "finished"]);
});

test("who skips it is back where they were, and never sees it again", async () => {
  const check = await app.delay("tours.isCompleted", { times: 1 });
  await page.setViewportSize({ width: 900, height: 700 });
  await app.open("/");
  await button("Vault").press("Enter");
  await check.lift();
  await page.waitForTimeout(LONGER_THAN_A_START);
  await page.getByRole("menuitem", { name: "Notes" }).press("Escape");
  await button("Skip").click();
  await card("Skip tour?").getByRole("button", { name: "Cancel" }).click();
  await card(WELCOME).getByRole("button", { name: "Close tour" }).click();
  await button("Yes, skip").click();
  await expect.poll(isSeen).toBe(true);
  await expect.poll(focused).toBe("Vault");
  await expect
    .poll(lastEvents)
    .toEqual(["dismiss_clicked welcome", "dismiss_clicked welcome", "skip_confirmed welcome"]);
  await app.restart();
  page = app.page;
  await app.signIn();
  await expectNoTour();
});
