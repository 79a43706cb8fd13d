/**
 * The portal windows in a real browser, with the core that steers them in this process: so the time
 * limits pass when a test says so, however busy the machine is.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import type { PortalProvider } from "../common/records/portals";

import { EventBroadcaster, type EventPayloads } from "../core/notices/event-broadcaster";
import { createBrowserPlatform } from "../core/platform/browser/browser-platform";
import { ManualClock, systemClock } from "../core/platform/clock";
import { type AppWindow, type Platform, platform, usePlatform } from "../core/platform/platform";
import { storedPrefill } from "../core/portals/stored-prefill";
import { openPortal } from "../core/portals/windows/portal-windows";
import { SessionManager } from "../core/security/session";
import { openTestVault } from "../core/store/test-vault";
import { cdslCapture } from "../standins/portals/captures";
import { CDSL_INVESTORS, NSDL_INVESTORS } from "../standins/portals/people";
import { type PortalsDouble, startPortalsDouble } from "../standins/portals/portals-double";
import { pageOfPortal, signIn } from "./portal-sign-in";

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

let clock: PatientClock;
let browser: Platform;
let window: AppWindow;
let portals: PortalsDouble;
let eyes: Browser;
let seen: [name: string, payload: unknown][] = [];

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
  const port = readFileSync(join(folder, "browser", "DevToolsActivePort"), "utf8").split("\n")[0];
  eyes = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
});

function openMainWindow(): Promise<AppWindow> {
  const size = { width: 1024, height: 768 };
  return browser.windows.open({
    ...size,
    minWidth: 100,
    minHeight: 100,
    maxWidth: 5000,
    maxHeight: 5000,
    icon: null,
    bridgeScript,
    startArguments: [],
  });
}

afterAll(async () => {
  await eyes?.close();
  await window?.close();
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

async function portalPage(provider: PortalProvider): Promise<Page> {
  await expect.poll(() => pageOfPortal(eyes, provider)).toBeTruthy();
  return pageOfPortal(eyes, provider) as Page;
}

/** Nothing of it is under way any more when this resolves. */
async function closeByHand(page: Page, canceled: (typeof EVENTS)[number]): Promise<void> {
  const before = seen.length;
  await page.close();
  await expect.poll(() => seen.slice(before)).toEqual([[canceled, {}]]);
}

const covered = (page: Page) => page.locator("#zelvanti-cover").isVisible();

test("a statement is asked for with the newest address and password, and the window closes by itself", async () => {
  await openPortal("cams", storedPrefill("cams"));
  const page = await portalPage("cams");
  const field = (name: string) => page.locator(`[formcontrolname="${name}"]`);
  await expect.poll(() => field("to_date").inputValue()).toBe("2025-03-05");
  expect(await field("from_date").inputValue()).toBe("2015-03-05");
  await expect.poll(() => page.locator("input:checked").count()).toBe(3);

  portals.cams.confirms = false;
  await field("email_id").fill("first@example.in");
  await field("password").fill("first");
  await page.locator("button").click();
  portals.cams.confirms = true;
  await field("email_id").fill("second@example.in");
  await field("password").fill(" second ");
  const closed = page.waitForEvent("close");
  // Somebody asks for the next statement while this window still shows that it was successful.
  let reopened: Promise<unknown> | undefined;
  const end = EventBroadcaster.getInstance().on("cams-statement-submitted", () => {
    reopened = openPortal("cams", null);
  });
  await page.locator("button").click();
  // The button can be pressed once more while the window is about to close.
  await expect.poll(() => seen.length).toBe(1);
  await page
    .locator("button")
    .click()
    .catch(() => {});
  await closed;
  const submission = { email: "second@example.in", password: "second" };
  await expect.poll(() => seen).toEqual([["cams-statement-submitted", submission]]);
  end();
  await reopened;
  await closeByHand(await portalPage("cams"), "cams-statement-canceled");
});

describe("a login at CDSL that reaches twelve accounts", () => {
  const boids = Array.from({ length: 12 }, (_, index) => `12000000000001${10 + index}`);
  const units = Object.fromEntries(boids.map((boid, index) => [boid, { INE901A01016: index + 1 }]));
  const all = cdslCapture({ loginId: "sita01", password: "Neem-7" }, units);

  test.each([
    ["brings home ten of them", [], 10],
    ["brings home those before one that can't be read", boids.slice(2, 3), 2],
  ])("%s, each with its own holdings", async (_name, unreadable, count) => {
    portals.cdsl.shows = all;
    portals.cdsl.withoutDetails = unreadable;
    await openPortal("cdsl", null);
    await signIn(await portalPage("cdsl"), "cdsl", { user: "sita01", password: "Neem-7" });
    const payload = { ...all, boids: all.boids.slice(0, count) };
    await expect.poll(() => seen).toEqual([["cdsl-payload-ready", payload]]);
  });
});

test("a stored PAN is filled in, and Enter is enough to sign in with it", async () => {
  const [, vikram] = CDSL_INVESTORS;
  const pan = "BCDPR2345G";
  await openPortal("cdsl", { values: { pan }, loginMode: "pan" });
  const page = await portalPage("cdsl");
  await expect.poll(() => page.locator("#PAN:focus").inputValue()).toBe(pan);
  await page.keyboard.press("Enter");
  await page.locator("#otp").press("Enter");
  await expect.poll(() => seen).toEqual([["cdsl-payload-ready", vikram]]);
});

test("an account whose home page never finishes loading isn't taken for the one before it", async () => {
  const credentials = { loginId: "ravi01", password: "Neem-7" };
  const [first, second] = ["1200000000000011", "1200000000000022"];
  const shows = cdslCapture(credentials, { [first]: { INE901A01016: 1 }, [second]: {} });
  Object.assign(portals.cdsl, { shows, withoutDetails: [] });
  const releaseSwitch = portals.hold("SwitchBO");
  await openPortal("cdsl", null);
  const page = await portalPage("cdsl");
  await signIn(page, "cdsl", { user: "ravi01", password: "Neem-7" });
  await expect.poll(() => portals.requests().at(-1)).toContain("SwitchBO");
  const releaseLogo = portals.hold("logo");
  releaseSwitch();
  await page.getByText(second).first().waitFor();
  await page.getByRole("link", { name: "Profile" }).click();
  const payload = { ...shows, boids: shows.boids.slice(0, 1) };
  await expect.poll(() => seen).toEqual([["cdsl-payload-ready", payload]]);
  releaseLogo();
});

const [ASHA] = CDSL_INVESTORS;
const [SAVITRI] = NSDL_INVESTORS;
test.each([
  ["cdsl", "UserProfile", "asharao81", ASHA],
  [
    "nsdl",
    "SCREEN=2601",
    "savitri51",
    { userProfile: SAVITRI?.userProfile, dpDetails: { boid: SAVITRI?.dpDetails?.boid } },
  ],
] as const)(
  "who signs in at %s after somebody else brings home nothing of theirs",
  async (provider, step, user, theirs) => {
    const release = portals.hold(step);
    await openPortal(provider, null);
    const page = await portalPage(provider);
    const address = page.url();
    await signIn(page, provider, { user: "ravi01", password: "Neem-7" });
    await expect.poll(() => portals.requests().at(-1)).toContain(step);
    await page.goto(address);
    release();
    await signIn(page, provider, { user, password: "Marigold-Steps-19" });
    await expect.poll(() => seen).toMatchObject([[`${provider}-payload-ready`, theirs]]);
  },
);

test("NSDL's frames give account, address and holdings, also when they are loaded anew", async () => {
  portals.nsdl.renamesLinks = false;
  const release = portals.hold("SCREEN=2601");
  await openPortal("nsdl", null);
  const page = await portalPage("nsdl");
  await signIn(page, "nsdl", { user: "sita01", password: "Neem-7" });
  await expect.poll(() => portals.requests().at(-1)).toContain("SCREEN=2601");
  await page.reload();
  release();
  await expect
    .poll(() => seen)
    .toMatchObject([
      [
        "nsdl-payload-ready",
        {
          credentials: { loginId: "sita01", password: "Neem-7" },
          dpDetails: { boid: "IN30051312345678" },
          userProfile: { username: "SITA RAO", email: "ravi@example.in" },
          holdingDetails: {
            portfoliodetail: [
              { isinCode: "INE901A01016", currentBalance: 1250.5, isinCloseDate: "2025-03-05" },
            ],
          },
        },
      ],
    ]);
});

test("NSDL's holdings that can't be found on their page are none that were sold", async () => {
  portals.nsdl.renamesLinks = true;
  await openPortal("nsdl", null);
  const page = await portalPage("nsdl");
  await signIn(page, "nsdl", { user: "sita01", password: "Neem-7" });
  await page.frameLocator("[name=links1]").getByText("Statement of Holding").waitFor();
  await clock.advance(60_000);
  expect(seen).toEqual([]);
  await closeByHand(page, "nsdl-canceled");
});

test("the provident fund's rows are added up once all have arrived", async () => {
  await openPortal("epfo", null);
  await signIn(await portalPage("epfo"), "epfo", { user: "100200300400", password: "Neem-7" });
  const figures = {
    member_name: "ASHA RAO",
    total_epf_balance: 150_000,
    epf_employee_share: 85_000,
    epf_employer_share: 65_000,
    current_establishment_name: "KAVERI TEXTILES",
    current_establishment_id: "BGBNG0012345",
    date_of_joining: "01-04-2016",
    uan: "100200300400",
    password: "Neem-7",
    verification: true,
    missing: [],
  };
  await expect.poll(() => seen).toEqual([["epfo-payload-ready", figures]]);
  await expect.poll(() => pageOfPortal(eyes, "epfo")).toBeUndefined();
  expect(seen).toHaveLength(1);
});

test("a row of the provident fund that never arrives ends the wait", async () => {
  const release = portals.hold("balance?row=1");
  await openPortal("epfo", null);
  const page = await portalPage("epfo");
  await signIn(page, "epfo", { user: "100200300400", password: "Neem-7" });
  await page.getByText("1,20,000").waitFor();
  expect(seen).toEqual([]);
  await clock.advance(30_000);
  const missing = ["scrape_ready_timeout"];
  await expect
    .poll(() => seen)
    .toMatchObject([["epfo-payload-ready", { verification: false, missing }]]);
  release();
});

test("typing at a portal keeps the vault open, and leaving it lets the vault lock", async () => {
  const session = SessionManager.getInstance();
  session.setSessionTimeout(5);
  session.createSession();
  await openPortal("nsdl", null);
  const page = await portalPage("nsdl");
  const field = page.locator("[name=uid]");
  await field.focus();
  // So long ago is the last sign of life.
  const isIdleFor = (seconds: number) => session.checkSessionTimeout(seconds - 5);
  for (let letter = 1; letter <= 5; letter++) {
    await clock.advance(4000);
    expect(isIdleFor(4)).toBe(true);
    // It reports once a second at most.
    await expect
      .poll(async () => {
        await field.press("a");
        return isIdleFor(4);
      })
      .toBe(false);
  }
  expect(session.isSessionActive()).toBe(true);
  await clock.advance(5000);
  await field.press("a");
  await closeByHand(page, "nsdl-canceled");
  expect(session.isSessionActive()).toBe(false);
});

test("whoever types before a slow page is complete isn't interrupted", async () => {
  const release = portals.hold("logo");
  const values = { username: "ravi01", password: "outdated" };
  const opened = openPortal("cdsl", { values, loginMode: "username" });
  const page = await portalPage("cdsl");
  const field = page.locator("#tPassword");
  await field.pressSequentially("Neem");
  release();
  await opened;
  await page.keyboard.type("-Tree-by-the-gate", { delay: 50 });
  expect(await field.inputValue()).toBe("Neem-Tree-by-the-gate");
  await closeByHand(page, "cdsl-canceled");
});

test("a password is filled in as it is, into the portal's own form and no other", async () => {
  const password = String.raw`a"b\'c`;
  const prefill = { values: { username: "ravi01", password }, loginMode: "username" } as const;
  await openPortal("cdsl", prefill);
  const page = await portalPage("cdsl");
  await expect.poll(() => page.locator("#tPassword").inputValue()).toBe(password);
  expect(await page.locator("#UserName").inputValue()).toBe("ravi01");
  await closeByHand(page, "cdsl-canceled");

  portals.cdsl.hidesForm = true;
  await openPortal("cdsl", prefill);
  const other = await portalPage("cdsl");
  await other.goto(portals.address("elsewhere"));
  // Time enough for a form that is being waited for to be filled in.
  await new Promise((resume) => setTimeout(resume, 500));
  await clock.advance(20_000);
  await other.locator("#UserName").fill("ravi01");
  await other.locator("#btn-login").click();
  const caught = await other.evaluate<string[]>("caught");
  expect(caught.filter((text) => text.includes("b\\"))).toEqual([]);
  await closeByHand(other, "cdsl-canceled");
});

test("what a foreign page sends from a portal's window doesn't count", async () => {
  await openPortal("cams", null);
  const page = await portalPage("cams");
  await page.goto(portals.address("elsewhere"));
  await clock.advance(60_000);
  await page.locator('[formcontrolname="email_id"]').fill("asha@example.in");
  await page.locator("#btn-login").click();
  await page.getByText("Your reference number is").waitFor();
  await new Promise((resume) => setTimeout(resume, 500));
  expect(seen).toEqual([]);
  await closeByHand(page, "cams-statement-canceled");
});

test("a login form that never shows is uncovered in the end", async () => {
  portals.cdsl.hidesForm = true;
  await openPortal("cdsl", null);
  const page = await portalPage("cdsl");
  await expect.poll(() => covered(page)).toBe(true);
  await clock.advance(9900);
  expect(await covered(page)).toBe(true);
  await clock.advance(200);
  await expect.poll(() => covered(page)).toBe(false);
  await closeByHand(page, "cdsl-canceled");
});

test("a page written to a file for developers holds no login, and only this user can read it", async () => {
  process.env.ZELVANTI_PORTAL_DUMPS = "1";
  onTestFinished(() => void delete process.env.ZELVANTI_PORTAL_DUMPS);
  const values = { username: "ravi01", password: "Neem-7" };
  await openPortal("cdsl", { values, loginMode: "username" });
  const page = await portalPage("cdsl");
  await expect.poll(() => page.locator("#tPassword").inputValue()).toBe("Neem-7");
  // As the page does when the form goes out.
  await page.evaluate(() => Object.assign(document.forms[0]?.secret, { value: "Neem-7" }));
  await clock.advance(8000);
  const dumps = join(platform().application.folders.userData, "portal-dumps");
  const settled = () => readdirSync(dumps).find((name) => name.includes("-settled-"));
  await expect.poll(settled).toBeTruthy();
  for (const name of readdirSync(dumps)) {
    const path = join(dumps, name);
    expect(readFileSync(path, "utf8")).not.toContain("Neem-7");
    expect(statSync(path).mode & 0o777).toBe(0o600);
  }
  await closeByHand(page, "cdsl-canceled");
});

test("the portals' windows close with the main window", async () => {
  const second = await openMainWindow();
  EventBroadcaster.getInstance().setMainWindow(second);
  await openPortal("cams", null);
  await openPortal("nsdl", null);
  await second.close();
  await expect
    .poll(() => seen.map(([name]) => name).sort())
    .toEqual(["cams-statement-canceled", "nsdl-canceled"]);
});
