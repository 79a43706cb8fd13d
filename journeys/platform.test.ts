/**
 * The shell around the windows, tried in the real browser: who reaches the core, what a portal can
 * and can't do, and that the window never leaves its pages.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { PAGES_ORIGIN } from "../common/pages";
import { createBrowserPlatform } from "../core/platform/browser/browser-platform";
import { LargeAnswers } from "../core/platform/browser/large-answers";
import { releaseFolderLock } from "../core/platform/folder-lock";
import type { AppWindow, Platform, PortalSender } from "../core/platform/platform";
import { closeLastWindow } from "./browser-process";
import { findFiles } from "./find-files";

const folder = mkdtempSync(join(tmpdir(), "zelvanti-platform-"));
const linksFile = join(folder, "links.txt");
const application = join(import.meta.dirname, "..", "dist");

let site: Server;
let siteUrl: string;
let platform: Platform;
let window: AppWindow;

const requests: { channel: string; args: unknown[] }[] = [];
const told: { channel: string; args: unknown[] }[] = [];
/** Each of its MB holds its own number, and ends with the same words. */
const large = Buffer.alloc(120 << 20);
const WORDS = "Deed of sale, Jayanagar";
for (let mb = 0; mb < 120; mb++) {
  large.fill(mb, mb << 20);
  large.write(WORDS, ((mb + 1) << 20) - WORDS.length);
}

const FOREIGN_PAGES: Record<string, string> = {
  "/": `<title>Portal</title><p id="who"></p><iframe name="inner" src="/frame"></iframe>
    <script>who.textContent = navigator.userAgent + "|" + typeof portal + "|" + document.cookie;
    document.cookie = "seen=yes"</script>`,
  "/frame": "<p>inside</p>",
  "/popup": "<p>popped up</p>",
  "/pushy": "<script>open('/popup'); open('/popup')</script>",
  "/flood": "<script>onload = () => setTimeout(() => { for (;;) location.hash += 1 })</script>",
};

/** A page of another origin that tries whatever it finds in its reach. */
const INTRUDER = `<script>
    const reach = Object.getOwnPropertyNames(globalThis).filter((name) => name.startsWith("__zelvanti"));
    for (const name of reach) try { globalThis[name]('["request",1,"intruder","[]"]') } catch {}
    parent.postMessage("tried " + reach.length, "*");</script>`;

/** The bridge script of these tests: it puts the raw transport where the test finds it. */
const PROBE = `globalThis.probe = globalThis.__zelvantiTransport; delete globalThis.__zelvantiTransport;`;

/** Runs in the page through its own transport, as a page script would. */
async function inPage<T>(script: string): Promise<T> {
  const id = String(Math.random());
  const answer = new Promise<T>((resolve, reject) => {
    waitingForPage.set(id, { resolve: resolve as (value: unknown) => void, reject });
  });
  void window.push("run", id, script);
  return answer;
}
const waitingForPage = new Map<
  string,
  { resolve: (value: unknown) => void; reject: (error: Error) => void }
>();

/** Resolves when the next page is there. */
function nextPage(): Promise<void> {
  return new Promise((ready) => waitingForNext.push(ready));
}
const waitingForNext: (() => void)[] = [];

const PAGE = `<!doctype html><title>Test</title><input type="file" id="file">
  <a id="away" href="https://example.com/away">away</a><script src="page.js"></script>`;
const PAGE_SCRIPT = `
  probe.listen("run", async (id, script) => {
    try { probe.send("ran", [id, await (0, eval)("(async () => {" + script + "})()")]) }
    catch (error) { probe.send("ran", [id, undefined, error.message]) }
  });
  probe.send("ready", []);`;

beforeAll(async () => {
  process.env.ZELVANTI_DATA_FOLDER = folder;
  process.env.ZELVANTI_OPENED_LINKS = linksFile;
  writeFileSync(linksFile, "");
  site = createServer((request, response) => {
    response.setHeader("Content-Type", "text/html");
    if (request.url === "/broken") return request.socket.destroy();
    response.end(FOREIGN_PAGES[request.url ?? ""] ?? "");
  }).listen(0, "127.0.0.1");
  await new Promise((ready) => site.once("listening", ready));
  siteUrl = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

  platform = createBrowserPlatform(application, () => {});
  const { windows } = platform;
  windows.servePages(async (url) => ({
    status: 200,
    headers: { "Content-Type": url.endsWith(".js") ? "text/javascript" : "text/html" },
    body: url.endsWith(".js") ? PAGE_SCRIPT : PAGE,
  }));
  windows.onRequest(async (channel, args) => {
    requests.push({ channel, args });
    if (channel === "fail") throw new TypeError("The vault is closed");
    if (channel === "late") await nextPage();
    return channel === "large" ? large : args[0];
  });
  windows.onMessage((channel, args) => {
    if (channel === "ready") return waitingForNext.splice(0).forEach((ready) => void ready());
    told.push({ channel, args });
    const [id, value, error] = args as [string, unknown, string?];
    const waiting = waitingForPage.get(id);
    if (error === undefined) waiting?.resolve(value);
    else waiting?.reject(new Error(error));
  });
  const bridgeScript = join(folder, "probe.js");
  writeFileSync(bridgeScript, PROBE);
  window = await windows.open({
    width: 1024,
    height: 720,
    minWidth: 768,
    minHeight: 600,
    maxWidth: 2560,
    maxHeight: 1600,
    icon: null,
    bridgeScript,
    startArguments: ["--test"],
  });
  const ready = nextPage();
  await window.load(`${PAGES_ORIGIN}/index.html`);
  await ready;
});

afterAll(async () => {
  await closeLastWindow(window, folder);
  site?.close();
  releaseFolderLock();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test("what crosses arrives as it left, and a failure keeps its message", async () => {
  const answer = await inPage(`
    const values = [undefined, null, [], new Date(5), new Uint8Array([1, 2])];
    const back = [];
    for (const value of values) back.push(await probe.request("echo", [value]));
    let failure; try { await probe.request("fail", []) } catch (error) { failure = error }
    return { back, name: failure.name, message: failure.message, start: probe.startArguments };`);
  expect(answer).toEqual({
    back: [undefined, null, [], new Date(5), new Uint8Array([1, 2])],
    name: "TypeError",
    message: "The vault is closed",
    start: ["--test"],
  });
});

const LARGE_IN_PAGE = `
  const bytes = await probe.request("large", []);
  const digest = await crypto.subtle.digest("SHA-256", bytes);
  return [bytes.length, new Uint8Array(digest)];`;
const WHOLE = [large.length, new Uint8Array(createHash("sha256").update(large).digest())];

test("120 MB reach the page whole, and no file gets to hold any of them", async () => {
  expect(await inPage(LARGE_IN_PAGE)).toEqual(WHOLE);
  expect(findFiles(folder, (content) => content.includes(WORDS))).toEqual([]);
});

test("they do so, too, when they can't be downloaded", async () => {
  const failed = await inPage(`
    const download = globalThis.fetch;
    globalThis.fetch = async (address) => {
      globalThis.fetch = download;
      const stop = new AbortController();
      await download(address, { signal: stop.signal });
      stop.abort();
      throw new TypeError("Failed to fetch");
    };`);
  expect(failed).toBeUndefined();
  expect(await inPage(LARGE_IN_PAGE)).toEqual(WHOLE);
});

test("what comes too late for its page isn't kept for anybody", async () => {
  const kept = vi.spyOn(LargeAnswers.prototype, "add");
  await inPage(`void probe.request("late", ["Deed of sale".repeat(20_000)])`);
  const ready = nextPage();
  await window.load(`${PAGES_ORIGIN}/index.html`);
  await ready;
  expect(await inPage("return 1")).toBe(1);
  expect(kept).not.toHaveBeenCalled();
});

test("an answer is never shown as a page, where it would be free of our policy", async () => {
  const shown = await inPage(`
    const download = globalThis.fetch;
    const address = await new Promise((resolve) => {
      globalThis.fetch = (address) => new Promise(() => resolve(address));
      void probe.request("large", []);
    });
    globalThis.fetch = download;
    const frame = document.createElement("iframe");
    const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
    frame.src = address;
    document.body.append(frame);
    await loaded;
    return frame.contentDocument.title;`);
  expect(shown).toBe("Test");
});

test("a frame, even one on a foreign page, reaches nothing", async () => {
  const before = requests.length;
  const tried = await inPage<string>(`
    const heard = new Promise((resolve) => addEventListener("message", (event) => resolve(event.data)));
    const frame = document.createElement("iframe");
    frame.src = "data:text/html," + encodeURIComponent(${JSON.stringify(INTRUDER)});
    document.body.append(frame);
    return heard;`);
  expect(tried).toMatch(/^tried \d/);
  await inPage(`
    const frame = document.createElement("iframe");
    document.body.append(frame);
    frame.contentWindow.__zelvantiCall?.('["request",1,"intruder","[]"]');`);
  await new Promise((resume) => setTimeout(resume, 200));
  expect(requests.slice(before)).toEqual([]);
});

test("links, new windows and navigations open outside, and the page stays", async () => {
  await inPage(`
    window.stays = true;
    document.getElementById("away").click();
    window.open("https://example.com/opened");
    window.open("file:///etc/passwd");
    location.href = "https://example.com/left";`);
  await expect
    .poll(() => readFileSync(linksFile, "utf8").trim().split("\n"))
    .toEqual([
      "https://example.com/away",
      "https://example.com/opened",
      "https://example.com/left",
    ]);
  expect(await inPage("return [window.stays, location.href]")).toEqual([
    true,
    `${PAGES_ORIGIN}/index.html`,
  ]);
});

test("a file made by the page has no local path", async () => {
  expect(await inPage(`return probe.pathOf(new File(["x"], "statement.pdf"))`)).toBe("");
});

test("the window can be sized, minimised and brought back", async () => {
  await window.maximize();
  expect(await window.isMaximized()).toBe(true);
  await window.setFullScreen(true);
  expect(await window.isFullScreen()).toBe(true);
  await window.minimize();
  expect(await window.isMinimized()).toBe(true);
  let focused = 0;
  window.on("focused", () => focused++);
  await window.show();
  expect([await window.isMinimized(), await window.isFullScreen()]).toEqual([false, false]);
  await inPage(`dispatchEvent(new Event("focus"))`);
  await expect.poll(() => focused).toBeGreaterThan(0);
});

async function openPortal(path: string) {
  const heard: unknown[][] = [];
  const senders: Record<string, PortalSender> = {};
  const portal = await platform.windows.openPortal({
    url: siteUrl + path,
    title: "Portal",
    width: 900,
    height: 700,
    userAgent: "Household browser",
    cover: { label: "One moment", statuses: [] },
    pageScript: `portal.send("here", location.pathname, typeof globalThis.who);
      if (location.pathname === "/") portal.send("odd", { $: "bytes", v: "%" })`,
    onMessage: (channel, args, from) => {
      heard.push([channel, ...args]);
      senders[String(args[0])] = from;
    },
  });
  return { portal, heard, senders };
}

test("a portal keeps to itself: own user agent, hidden page script, cookies gone on closing", async () => {
  const { portal, heard, senders } = await openPortal("/");
  const loaded = new Promise((resolve) => portal.on("page-loaded", resolve));
  await loaded;
  expect(await portal.run("who.textContent")).toBe("Household browser|undefined|");
  await expect.poll(() => heard).toContainEqual(["here", "/", "undefined"]);
  await expect.poll(() => heard).toContainEqual(["here", "/frame", "undefined"]);
  expect(heard).toContainEqual(["odd", { $: "bytes", v: "%" }]);

  const inner = portal.frames().find((frame) => frame.name === "inner");
  expect(await portal.run("document.body.textContent", inner?.id)).toBe("inside");
  await expect(portal.run("fetch('https://app.zelvanti.local/index.html')")).rejects.toThrow();

  await portal.run("void open('/popup')");
  await expect.poll(() => heard).toContainEqual(["here", "/popup", "undefined"]);
  expect(heard.filter(([, path]) => path === "/popup")).toHaveLength(1);
  const inside = { origin: siteUrl, isMainPage: false };
  expect(senders).toMatchObject({
    "/": { origin: siteUrl, isMainPage: true },
    "/frame": inside,
    "/popup": inside,
  });

  // Scripts run beside the page find what the page script has.
  expect(await portal.run("typeof portal")).toBe("object");
  expect(await portal.runInPage("typeof portal")).toBe("undefined");

  const covered = "document.getElementById('zelvanti-cover')?.textContent";
  expect(await portal.run(covered)).toBe("One moment");
  await portal.uncover();
  expect(await portal.run(covered)).toBeUndefined();
  await portal.close();
  expect(portal.isDestroyed()).toBe(true);

  const again = await openPortal("/");
  await new Promise((resolve) => again.portal.on("page-loaded", resolve));
  expect(await again.portal.run("who.textContent")).toBe("Household browser|undefined|");
  await again.portal.close();
});

test("all of a portal's window lies on the screen, however small that is, and nothing before its page", async () => {
  const { portal } = await openPortal("/");
  await new Promise((resolve) => portal.on("page-loaded", resolve));
  const beyond = await portal.run<number[]>(`[
    screen.availLeft - screenX, screenX + outerWidth - screen.availLeft - screen.availWidth,
    screen.availTop - screenY, screenY + outerHeight - screen.availTop - screen.availHeight]`);
  expect(Math.max(...beyond)).toBeLessThanOrEqual(0);
  await expect.poll(() => portal.run("history.length")).toBe(1);
  await portal.close();
});

test("a portal opens no windows of its own accord", async () => {
  const { portal, heard } = await openPortal("/pushy");
  await new Promise((resolve) => portal.on("page-loaded", resolve));
  await portal.run("void open('/frame')");
  await expect.poll(() => heard).toContainEqual(["here", "/frame", "undefined"]);
  expect(heard).not.toContainEqual(["here", "/popup", "undefined"]);
  await portal.close();
});

test("a portal's page that never comes to rest holds up nothing else", async () => {
  const { portal } = await openPortal("/flood");
  await new Promise((resolve) => portal.on("page-loaded", resolve));
  await new Promise((resume) => setTimeout(resume, 2000));
  expect(await window.isMinimized()).toBe(false);
  expect(await inPage("return 1")).toBe(1);
  await portal.close();
});

test("a failed load is no load", async () => {
  const { portal } = await openPortal("/frame");
  await new Promise((resolve) => portal.on("page-loaded", resolve));
  const loads: string[] = [];
  portal.on("page-loaded", (url) => loads.push(url));
  const failed = new Promise((resolve) => portal.on("load-failed", resolve));
  await portal.load(`${siteUrl}/broken`);
  expect(await failed).toBe(`${siteUrl}/broken`);
  await new Promise((resume) => setTimeout(resume, 300));
  expect(loads).toEqual([]);
  await portal.close();
});
