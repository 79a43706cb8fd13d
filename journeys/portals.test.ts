/** What the portals' windows do for whoever signs in there, and what no other page ever gets or gives. */
import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { SessionManager } from "../core/keys/session";
import { EventBroadcaster } from "../core/notices/event-broadcaster";
import { platform } from "../core/platform/platform";
import { storedPrefill } from "../core/portals/stored-prefill";
import { openPortal } from "../core/portals/windows/portal-windows";
import { CDSL_INVESTORS } from "../standins/portals/people";
import { signIn } from "./portal-sign-in";
import {
  clock,
  closeByHand,
  eyes,
  openEyesAnew,
  openMainWindow,
  portalPage,
  portals,
  seen,
} from "./steered-portals";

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
  const refused = page.waitForResponse("**/confirmation");
  await page.locator("button").click();
  await refused;
  portals.cams.confirms = true;
  await field("email_id").fill("second@example.in");
  await field("password").fill(" second ");
  const closed = page.waitForEvent("close");
  // Somebody asks for the next statement while this window still shows that it was successful.
  let reopened: Promise<unknown> | undefined;
  const end = EventBroadcaster.getInstance().on("cams-statement-submitted", () => {
    reopened = openPortal("cams", null);
  });
  // The window may be gone before a click is over.
  const pressButton = () =>
    page
      .locator("button")
      .click()
      .catch(() => {});
  await pressButton();
  // The button can be pressed once more while the window is about to close.
  await expect.poll(() => seen.length).toBe(1);
  await pressButton();
  await closed;
  const submission = { email: "second@example.in", password: "second" };
  await expect.poll(() => seen).toEqual([["cams-statement-submitted", submission]]);
  end();
  await reopened;
  await closeByHand(await portalPage("cams"), "cams-statement-canceled");
});

test("a confirmation that comes too late isn't taken for that of the next request", async () => {
  await openPortal("cams", null);
  const page = await portalPage("cams");
  const ask = async (password: string) => {
    await page.locator('[formcontrolname="password"]').fill(password);
    await page.locator("button").click();
  };
  await page.locator('[formcontrolname="email_id"]').fill("asha@example.in");
  const release = portals.hold("confirmation");
  await ask("first");
  await expect.poll(() => portals.requests().at(-1)).toContain("confirmation");
  await clock.advance(31_000);
  // By then nobody waits for it any more.
  await clock.sleep(1000);
  release();
  await page.getByText("Your reference number is").waitFor();
  portals.cams.confirms = false;
  await ask("second");
  await clock.sleep(2000);
  portals.cams.confirms = true;
  await ask("third");
  const submission = { email: "asha@example.in", password: "third" };
  await expect.poll(() => seen).toEqual([["cams-statement-submitted", submission]]);
  await expect.poll(() => page.isClosed()).toBe(true);
});

test("a confirmation counts even if the portal's emptied form is sent off at once", async () => {
  await openPortal("cams", null);
  const page = await portalPage("cams");
  const submission = { email: "asha@example.in", password: "first" };
  await page.locator('[formcontrolname="email_id"]').fill(submission.email);
  await page.locator('[formcontrolname="password"]').fill(submission.password);
  await page.evaluate(() => {
    const [form] = document.forms;
    const refuse = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
    };
    const sendEmptied = () => {
      form?.reset();
      addEventListener("submit", refuse, { capture: true });
      form?.querySelector("button")?.click();
    };
    const answer = document.getElementById("answer") as HTMLElement;
    new MutationObserver(sendEmptied).observe(answer, { childList: true });
  });
  await page.locator("button").click();
  await expect.poll(() => seen).toEqual([["cams-statement-submitted", submission]]);
  await expect.poll(() => page.isClosed()).toBe(true);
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

test("a clock that was set back lets the vault lock while a portal doesn't answer", async () => {
  const session = SessionManager.getInstance();
  session.setSessionTimeout(5);
  session.createSession();
  const release = portals.hold("SwitchBO");
  await openPortal("cdsl", null);
  const page = await portalPage("cdsl");
  await signIn(page, "cdsl", { user: "ravi01", password: "Neem-7" });
  await expect.poll(() => portals.requests().at(-1)).toContain("SwitchBO");
  const before = clock.now();
  await clock.advance(-600_000);
  while (session.isSessionActive()) {
    await clock.advance(4000);
    // What happens once a second has happened by then.
    await clock.sleep(1000);
  }
  expect(clock.now()).toBeLessThan(before);
  // Answered earlier, the portal could bring everything home before the window is closed.
  await closeByHand(page, "cdsl-canceled");
  release();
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

test("a window that is closed while it opens is a canceled login, not a failure", async () => {
  const session = await eyes.newBrowserCDPSession();
  onTestFinished(openEyesAnew);
  await session.send("Target.setDiscoverTargets", { discover: true });
  session.on("Target.targetCreated", ({ targetInfo: { targetId } }) => {
    void session.send("Target.closeTarget", { targetId }).catch(() => {});
  });
  expect(await openPortal("cdsl", null)).toEqual({ success: true });
  expect(seen).toEqual([["cdsl-canceled", {}]]);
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
