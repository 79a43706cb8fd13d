/** How much sooner a journey begins in a copy of a signed-in vault than with a first run of its own. */
import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserContext } from "playwright-core";
import { launch, openSystemBrowser, type RunningApp } from "../../journeys/app";
import { warmUp } from "../../journeys/core-process";
import { type Measurement, median } from "../measurement";

const ROUNDS = 5;
const WARM_AFTER_MS = 1000;

export async function measure(): Promise<Measurement[]> {
  // The first one makes what the others copy.
  await (await launch({ vault: "new" })).close();
  const systemBrowser = await openSystemBrowser();
  const firstRuns: number[] = [];
  const copies: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    firstRuns.push(await timeOf(() => firstRun(systemBrowser)));
    copies.push(await timeOf(() => launch({ vault: "new" })));
  }
  await systemBrowser.close();
  const ratio = median(copies) / median(firstRuns);
  return [{ name: "signed-in vault for a journey / a first run", ratio, aim: 0.33 }];
}

/** With the core warmed up, as it is where a file of journeys begins. */
async function timeOf(open: () => Promise<RunningApp>): Promise<number> {
  warmUp();
  await sleep(WARM_AFTER_MS);
  const begun = performance.now();
  const app = await open();
  const time = performance.now() - begun;
  await app.close();
  return time;
}

/** From an empty folder to a vault that can be changed, screen by screen. */
async function firstRun(systemBrowser: BrowserContext): Promise<RunningApp> {
  const app = await launch();
  const { page } = app;
  const click = (name: string | RegExp) => page.getByRole("button", { name }).click();
  await click("Get Started");
  await click(/^I'm new to Zelvanti/);
  await page.getByLabel(/^Master Password/).fill("Monsoon-Lantern-4");
  await page.getByLabel(/^Confirm Master Password/).fill("Monsoon-Lantern-4");
  await page.keyboard.press("Enter");
  await click("Sign in with Google");
  while (app.openedLinks().length === 0) await page.waitForTimeout(25);
  const google = await systemBrowser.newPage();
  await google.goto(app.openedLinks()[0] as string);
  await google.getByText("Asha").first().click();
  await google.getByLabel("backup data in your Google Drive").check();
  await google.getByRole("button", { name: "Continue" }).click();
  await click("Go to Zelvanti");
  await page.getByRole("button", { name: /^Synced to Drive/ }).waitFor();
  await google.close();
  return app;
}
