/**
 * A window on a foreign site. Each opening has cookies of its own that are gone when it closes. The
 * page script runs in a world that the site can't see, and can do nothing but send messages.
 */
import type { Browser, BrowserContext, CDPSession, Page } from "playwright-core";
import type { PortalCover, PortalFrame, PortalOptions, PortalWindow } from "../platform";
import { hasDisplay } from "./browser";
import { Listeners } from "./listeners";
import { coverScript, UNCOVER_SCRIPT } from "./portal-cover";

const WORLD = "zelvanti-portal";
const SEND_NAME = "__portalSend";

type Message = [channel: string, args: unknown[], origin: string, isFrame: boolean];

/** Gives the page script its one function, and runs it once in each document. */
function wrapPageScript(pageScript: string): string {
  return `(() => {
    if (globalThis.portal) return;
    const send = globalThis[${JSON.stringify(SEND_NAME)}];
    globalThis.portal = Object.freeze({
      send: (channel, ...args) =>
        send(JSON.stringify([String(channel), args, location.origin, window !== top])),
    });
    ${pageScript}
  })();`;
}

/** Where a window lies on the screen. */
export interface Place {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** `over` is the window above whose middle it opens. */
export async function openPortalWindow(
  browser: Browser,
  options: PortalOptions,
  over: Place | null,
): Promise<PortalWindow> {
  const context = await browser.newContext({
    viewport: null,
    ...(options.userAgent ? { userAgent: options.userAgent } : {}),
  });
  const portal = new BrowserPortal(context, options);
  try {
    await portal.start(over);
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
  /** The main page's own frames, without itself. */
  private readonly inner = new Map<string, PortalFrame>();
  private main!: Page;
  private session!: CDPSession;
  private mainFrame = "";
  private cover: PortalCover | null;
  private readonly openedAt = Date.now();
  private destroyed = false;

  constructor(
    private readonly context: BrowserContext,
    private readonly options: PortalOptions,
  ) {
    this.cover = options.cover ?? null;
    if (options.onMessage) this.on("message", options.onMessage);
  }

  async start(over: Place | null): Promise<void> {
    this.context.on("page", (page) => void this.prepare(page).catch(() => {}));
    this.main = await this.context.newPage();
    this.main.on("close", () => void this.close());
    this.session = await this.prepare(this.main);
    await this.watchFrames();
    await this.place(over);
    await this.drawCover();
    // "Back" leads nowhere from the first page.
    void this.load(this.options.url)
      .then(() => this.session.send("Page.resetNavigationHistory"))
      .catch(() => {});
  }

  private async place(over: Place | null): Promise<void> {
    const { session } = this;
    const { windowId, bounds } = await session.send("Browser.getWindowForTarget");
    const inner = await this.run<[number, number]>("[innerWidth, innerHeight]");
    const width = this.options.width + Math.max(0, (bounds.width ?? 0) - inner[0]);
    const height = this.options.height + Math.max(0, (bounds.height ?? 0) - inner[1]);
    // A larger one begins at the same corner, so that its upper edge can always be reached.
    const middle = over && {
      left: over.left + Math.max(0, Math.floor((over.width - width) / 2)),
      top: over.top + Math.max(0, Math.floor((over.height - height) / 2)),
    };
    await session.send("Browser.setWindowBounds", {
      windowId,
      bounds: { width, height, ...middle },
    });
  }

  /** The library tells when a frame has another address, but not when that has finished loading. */
  private async watchFrames(): Promise<void> {
    const { session, inner } = this;
    const { frameTree } = await session.send("Page.getFrameTree");
    this.mainFrame = frameTree.frame.id;
    session.on("Page.frameNavigated", ({ frame: { id, parentId, name = "", url } }) => {
      if (parentId) return void inner.set(id, { id, name, url });
      // The browser doesn't tell of every frame that goes with its page.
      inner.clear();
      void this.drawCover().catch(() => {});
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      const frame = inner.get(frameId);
      if (frame) inner.set(frameId, { ...frame, url });
    });
    session.on("Page.frameDetached", ({ frameId }) => void inner.delete(frameId));
    session.on("Page.lifecycleEvent", ({ frameId, name }) => {
      const frame = inner.get(frameId);
      if (name === "load" && frame && !isErrorPage(frame.url))
        this.listeners.emit("frame-loaded", frame);
    });
    await session.send("Page.enable");
    await session.send("Page.setLifecycleEventsEnabled", { enabled: true });
  }

  /** Every page of the portal, pop-ups too, gets the same treatment, once. */
  private prepare(page: Page): Promise<CDPSession> {
    const begun = this.prepared.get(page) ?? this.prepareOnce(page);
    this.prepared.set(page, begun);
    return begun;
  }

  private async prepareOnce(page: Page): Promise<CDPSession> {
    page.on("load", () => {
      if (page === this.main && !isErrorPage(page.url()))
        this.listeners.emit("page-loaded", page.url());
    });
    page.on("requestfailed", (request) => {
      if (page !== this.main) return;
      const failure = request.failure()?.errorText ?? "failed";
      const left = failure === "net::ERR_ABORTED";
      if (request.isNavigationRequest() && !request.frame().parentFrame() && !left)
        this.listeners.emit("load-failed", request.url(), failure);
    });
    // Whoever sits before the portal answers its questions; unheard ones would be answered with "no".
    if (hasDisplay()) page.on("dialog", () => {});
    const session = await this.context.newCDPSession(page);
    await this.installPageScript(session, page);
    await this.keepDownloads(session);
    await this.catchUp(session);
    return session;
  }

  private async installPageScript(session: CDPSession, page: Page): Promise<void> {
    const { pageScript } = this.options;
    if (!pageScript) return;
    session.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name !== SEND_NAME) return;
      const [channel, args, origin, isFrame] = JSON.parse(payload) as Message;
      const isMainPage = page === this.main && !isFrame;
      this.listeners.emit("message", channel, args, { origin, isMainPage });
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

  /** A pop-up may have begun to load before it was announced. */
  private async catchUp(session: CDPSession): Promise<void> {
    const { pageScript } = this.options;
    if (!pageScript) return;
    const { frameTree } = await session.send("Page.getFrameTree");
    const begun = framesIn(frameTree).filter(({ url }) => !isErrorPage(url));
    await Promise.all(begun.map(({ id }) => runBeside(session, id, wrapPageScript(pageScript))));
  }

  async load(url: string): Promise<void> {
    await this.main.goto(url, { waitUntil: "commit" }).catch(() => {});
  }

  url(): string {
    return this.main.url();
  }

  run<T>(script: string, frameId = this.mainFrame): Promise<T> {
    return runBeside(this.session, frameId, script);
  }

  runInPage<T>(script: string): Promise<T> {
    return evaluate(this.session, script);
  }

  frames(): PortalFrame[] {
    return [...this.inner.values()];
  }

  private async drawCover(): Promise<void> {
    if (this.cover) await this.run(coverScript(this.cover, this.openedAt));
  }

  async uncover(): Promise<void> {
    this.cover = null;
    await this.run(UNCOVER_SCRIPT);
  }

  async focus(): Promise<void> {
    await this.main.bringToFront();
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
  frame: { id: string; url: string };
  childFrames?: FrameTree[];
}

const framesIn = ({ frame, childFrames = [] }: FrameTree): FrameTree["frame"][] => [
  frame,
  ...childFrames.flatMap(framesIn),
];

async function runBeside<T>(session: CDPSession, frameId: string, script: string): Promise<T> {
  const world = { frameId, worldName: WORLD };
  const { executionContextId } = await session.send("Page.createIsolatedWorld", world);
  return evaluate(session, script, executionContextId);
}

/** Not by the library, whose own helpers in the page could be replaced there. */
async function evaluate<T>(
  session: CDPSession,
  expression: string,
  contextId?: number,
): Promise<T> {
  const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
    expression,
    contextId,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (exceptionDetails)
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value as T;
}
