/**
 * A window on a foreign site. Each opening has cookies of its own that are gone when it closes. The
 * page script runs in a world that the site can't see, and can do nothing but send messages.
 */
import type { Browser, BrowserContext, CDPSession, Frame, Page } from "playwright-core";
import type { PortalFrame, PortalOptions, PortalWindow } from "../platform";
import { hasDisplay } from "./browser";
import { Listeners } from "./listeners";

const WORLD = "zelvanti-portal";
const SEND_NAME = "__portalSend";

/** Gives the page script its one function, and runs it once in each document. */
function wrapPageScript(pageScript: string): string {
  return `(() => {
    if (globalThis.portal) return;
    const send = globalThis[${JSON.stringify(SEND_NAME)}];
    globalThis.portal = Object.freeze({
      send: (channel, ...args) => send(JSON.stringify([String(channel), args])),
    });
    ${pageScript}
  })();`;
}

const COVER_ID = "zelvanti-cover";

/** Lays a plain sheet with a sentence over the page, or takes it away. */
const COVER_SCRIPT = `(text) => {
  document.getElementById(${JSON.stringify(COVER_ID)})?.remove();
  if (text === null || !document.documentElement) return;
  const sheet = document.createElement("div");
  sheet.id = ${JSON.stringify(COVER_ID)};
  sheet.textContent = text;
  sheet.style.cssText = "all:initial;position:fixed;inset:0;z-index:2147483647;display:flex;" +
    "align-items:center;justify-content:center;background:#fff;color:#334155;font:16px system-ui";
  document.documentElement.append(sheet);
}`;

export async function openPortalWindow(
  browser: Browser,
  options: PortalOptions,
): Promise<PortalWindow> {
  const context = await browser.newContext({
    viewport: null,
    ...(options.userAgent ? { userAgent: options.userAgent } : {}),
  });
  const portal = new BrowserPortal(context, options);
  try {
    await portal.start();
  } catch (error) {
    await context.close();
    throw error;
  }
  return portal;
}

class BrowserPortal implements PortalWindow {
  private readonly listeners = new Listeners();
  readonly on = this.listeners.on;
  private readonly prepared = new WeakMap<Page, Promise<CDPSession>>();
  private readonly frameIds = new WeakMap<Frame, string>();
  private framesSeen = 0;
  private main: Page | null = null;
  private coverText: string | null = null;
  private destroyed = false;

  constructor(
    private readonly context: BrowserContext,
    private readonly options: PortalOptions,
  ) {}

  async start(): Promise<void> {
    this.on("message", (payload: string) => {
      const [channel, args] = JSON.parse(payload) as [string, unknown[]];
      this.options.onMessage?.(channel, args);
    });
    this.context.on("page", (page) => void this.prepare(page).catch(() => {}));
    this.main = await this.context.newPage();
    this.main.on("close", () => void this.close());
    const session = await this.prepare(this.main);
    const { windowId } = await session.send("Browser.getWindowForTarget");
    const { width, height } = this.options;
    await session.send("Browser.setWindowBounds", { windowId, bounds: { width, height } });
    void this.load(this.options.url);
  }

  /** Every page of the portal, pop-ups too, gets the same treatment, once. */
  private prepare(page: Page): Promise<CDPSession> {
    const begun = this.prepared.get(page) ?? this.prepareOnce(page);
    this.prepared.set(page, begun);
    return begun;
  }

  private async prepareOnce(page: Page): Promise<CDPSession> {
    page.on("load", () => {
      if (!isErrorPage(page.url())) this.listeners.emit("page-loaded", page.url());
    });
    page.on("framenavigated", (frame) => void this.follow(page, frame));
    page.on("requestfailed", (request) => {
      const failure = request.failure()?.errorText ?? "failed";
      const left = failure === "net::ERR_ABORTED";
      if (request.isNavigationRequest() && !request.frame().parentFrame() && !left)
        this.listeners.emit("load-failed", request.url(), failure);
    });
    // Whoever sits before the portal answers its questions; unheard ones would be answered with "no".
    if (hasDisplay()) page.on("dialog", () => {});
    const session = await this.context.newCDPSession(page);
    await this.installPageScript(session);
    await this.keepDownloads(session);
    // A pop-up may have begun to load before it was announced.
    await Promise.all(page.frames().map((frame) => this.runPageScript(session, frame)));
    return session;
  }

  private async installPageScript(session: CDPSession): Promise<void> {
    const { pageScript } = this.options;
    if (!pageScript) return;
    session.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name === SEND_NAME) this.listeners.emit("message", payload);
    });
    await Promise.all([
      session.send("Runtime.enable"),
      session.send("Page.enable"),
      session.send("Runtime.addBinding", { name: SEND_NAME, executionContextName: WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: wrapPageScript(pageScript),
        worldName: WORLD,
      }),
    ]);
  }

  /** What people download goes where their browser puts it, not into a folder that ends with the window. */
  private async keepDownloads(session: CDPSession): Promise<void> {
    const { browserContextId } = (await session.send("Target.getTargetInfo")).targetInfo;
    const behavior = "default";
    await session.send("Browser.setDownloadBehavior", { behavior, browserContextId });
  }

  private async runPageScript(session: CDPSession, frame: Frame): Promise<void> {
    const { pageScript } = this.options;
    if (!pageScript || isErrorPage(frame.url())) return;
    const { frameTree } = await session.send("Page.getFrameTree");
    const frameId = findFrame(frameTree, frame);
    if (!frameId) return;
    const { executionContextId } = await session.send("Page.createIsolatedWorld", {
      frameId,
      worldName: WORLD,
    });
    await session.send("Runtime.evaluate", {
      expression: wrapPageScript(pageScript),
      contextId: executionContextId,
    });
  }

  /** Notices each finished load of a frame, and keeps the cover on through page changes. */
  private async follow(page: Page, frame: Frame): Promise<void> {
    const url = frame.url();
    try {
      if (page === this.main && frame === page.mainFrame() && this.coverText !== null)
        await this.cover(this.coverText);
      await frame.waitForLoadState("load");
    } catch {
      return; // The frame went away while it loaded.
    }
    if (frame.parentFrame() && frame.url() === url && !isErrorPage(url))
      this.listeners.emit("frame-loaded", this.describe(frame));
  }

  async load(url: string): Promise<void> {
    // Failures are told by "load-failed".
    await this.main?.goto(url, { waitUntil: "commit" }).catch(() => {});
  }

  url(): string {
    return this.main?.url() ?? "";
  }

  async run<T>(script: string, frameId?: string): Promise<T> {
    const frames = this.main?.frames() ?? [];
    const frame = frameId ? frames.find((one) => this.frameIds.get(one) === frameId) : frames[0];
    if (!frame) throw new Error("The frame is no longer there");
    return (await frame.evaluate(script)) as T;
  }

  frames(): PortalFrame[] {
    return (this.main?.frames() ?? []).map((frame) => this.describe(frame));
  }

  private describe(frame: Frame): PortalFrame {
    const id = this.frameIds.get(frame) ?? `frame-${++this.framesSeen}`;
    this.frameIds.set(frame, id);
    return { id, name: frame.name(), url: frame.url() };
  }

  async cover(text: string | null): Promise<void> {
    this.coverText = text;
    await this.main?.evaluate(`(${COVER_SCRIPT})(${JSON.stringify(text)})`);
  }

  async focus(): Promise<void> {
    await this.main?.bringToFront();
  }

  async close(): Promise<void> {
    if (this.destroyed) return;
    this.destroyed = true;
    await this.context.close().catch(() => {});
    this.listeners.emit("closed");
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }
}

/** After a failed load the browser shows a page of its own, which also "loads". */
function isErrorPage(url: string): boolean {
  return url.startsWith("chrome-error:");
}

interface FrameTree {
  frame: { id: string; name?: string; url: string };
  childFrames?: FrameTree[];
}

function findFrame(tree: FrameTree, frame: Frame): string | null {
  const { id, name = "", url } = tree.frame;
  if (url === frame.url() && (name === frame.name() || !frame.parentFrame())) return id;
  for (const child of tree.childFrames ?? []) {
    const found = findFrame(child, frame);
    if (found) return found;
  }
  return null;
}
