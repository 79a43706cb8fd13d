/**
 * Opens the portal windows in a real browser, with the core that steers them in the test's own process:
 * so the time limits pass when a test says so, however busy the machine is.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect } from "vitest";
import type { PortalProvider } from "../common/records/portals";
import { EventBroadcaster, type EventPayloads } from "../core/notices/event-broadcaster";
import { createBrowserPlatform } from "../core/platform/browser/browser-platform";
import { ManualClock, systemClock } from "../core/platform/clock";
import { type AppWindow, type Platform, usePlatform } from "../core/platform/platform";
import { openTestVault } from "../core/store/test-vault";
import { type PortalsDouble, startPortalsDouble } from "../standins/portals/portals-double";
import { closeLastWindow } from "./browser-process";
import { pageOfPortal } from "./portal-sign-in";

const folder = mkdtempSync(join(tmpdir(), "zelvanti-portals-"));
const bridgeScript = join(folder, "nothing.js");

/** Short pauses pass quickly by themselves, limits only when the test moves the time on. */
class PatientClock extends ManualClock {
  override after(ms: number, run: () => void) {
    return ms < 3000 ? systemClock.after(ms / 5, run) : super.after(ms, run);
  }
  override every(ms: number, run: () => void) {
    return systemClock.every(ms / 5, run);
  }
}

export let clock: PatientClock;
let browser: Platform;
let window: AppWindow;
export let portals: PortalsDouble;
/** Looks at all windows. */
export let eyes: Browser;
/** What came of the windows that the test has opened. */
export let seen: [name: string, payload: unknown][] = [];

const EVENTS = [
  "cams-statement-submitted",
  "cams-statement-canceled",
  "cdsl-payload-ready",
  "cdsl-canceled",
  "nsdl-payload-ready",
  "nsdl-canceled",
  "epfo-payload-ready",
  "epfo-canceled",
] as const satisfies (keyof EventPayloads)[];

beforeAll(async () => {
  process.env.ZELVANTI_DATA_FOLDER = folder;
  process.env.ZELVANTI_BROWSER_PORT = "0";
  portals = await startPortalsDouble();
  Object.assign(process.env, portals.settings());
  browser = createBrowserPlatform(join(import.meta.dirname, "..", "dist"), () => {});
  writeFileSync(bridgeScript, "");
  browser.windows.servePages(async () => ({ status: 200, body: "<title>Zelvanti</title>" }));
  window = await openMainWindow();
  await openEyes();
});

async function openEyes(): Promise<void> {
  const port = readFileSync(join(folder, "browser", "DevToolsActivePort"), "utf8").split("\n")[0];
  // Downloads stay as the application has set them.
  const options = { timeout: 0, noDefaults: true };
  eyes = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, options);
}

/** A page that is closed in its first moment stays before them for ever. */
export async function openEyesAnew(): Promise<void> {
  await eyes.close();
  await openEyes();
}

export function openMainWindow(width = 1024, height = 768, minHeight = 100): Promise<AppWindow> {
  return browser.windows.open({
    width,
    height,
    minWidth: 100,
    minHeight,
    maxWidth: 5000,
    maxHeight: 5000,
    icon: null,
    bridgeScript,
    startArguments: [],
  });
}

afterAll(async () => {
  await closeLastWindow(window, folder);
  await portals?.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

beforeEach(async () => {
  clock = new PatientClock(Date.parse("2025-03-06T19:00:00Z"));
  const vault = await openTestVault({ clock });
  usePlatform({ ...vault.platform, windows: browser.windows });
  const events = EventBroadcaster.getInstance();
  events.setMainWindow(window);
  seen = [];
  portals.cdsl.hidesForm = false;
  const ends = EVENTS.map((name) => events.on(name, (payload) => void seen.push([name, payload])));
  return () => {
    for (const end of ends) end();
  };
});

export async function portalPage(provider: PortalProvider): Promise<Page> {
  await expect.poll(() => pageOfPortal(eyes, provider)).toBeTruthy();
  return pageOfPortal(eyes, provider) as Page;
}

/** Nothing of it is under way any more when this resolves. */
export async function closeByHand(page: Page, canceled: (typeof EVENTS)[number]): Promise<void> {
  const before = seen.length;
  await page.close();
  await expect.poll(() => seen.slice(before)).toEqual([[canceled, {}]]);
}
