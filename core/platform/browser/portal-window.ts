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

/**
 * `over` is the window above whose middle it opens. Only one may open at a time: the browser names a new
 * context nowhere but in the list of all.
 */
export async function openPortalWindow(
  browser: Browser,
  options: PortalOptions,
  over: Place | null,
): Promise<PortalWindow> {
  const session = await browser.newBrowserCDPSession();
  const contexts = async () => (await session.send("Target.getBrowserContexts")).browserContextIds;
  const others = await contexts();
  const context = await browser.newContext({
    viewport: null,
    ...(options.userAgent ? { userAgent: options.userAgent } : {}),
  });
  const portal = new BrowserPortal(context, options);
  let page: Page | undefined;
  try {
    const browserContextId = (await contexts()).find((id) => !others.includes(id));
    [page] = await Promise.all([
      context.waitForEvent("page", { timeout: 0 }),
      session.send("Target.createTarget", {
        url: FIRST_PAGE,
        newWindow: true,
        browserContextId,
        ...(over && middleOf(over, options)),
      }),
    ]);
    await page.waitForLoadState("load", { timeout: 0 });
    await portal.start(page, over);
  } catch (error) {
    // Somebody may have closed it already, which is no failure.
    const isClosed = page?.isClosed();
    await portal.close();
    if (!isClosed) throw error;
  } finally {
    await session.detach().catch(() => {});
  }
  return portal;
}

/**
 * In a window that opens empty the address bar has the keyboard, and sends a login that is typed at once
 * to a search engine.
 */
const FIRST_PAGE = "data:text/html,<title>Zelvanti</title>";

function middleOf(around: Place, { width, height }: Pick<Place, "width" | "height">): Place {
  const left = around.left + Math.floor((around.width - width) / 2);
  const top = around.top + Math.floor((around.height - height) / 2);
  return { left, top, width, height };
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

  async start(main: Page, over: Place | null): Promise<void> {
    this.context.on("page", (page) => void this.prepare(page).catch(() => {}));
    this.main = main;
    this.main.on("close", () => void this.close());
    this.session = await this.prepare(this.main);
    await this.watchFrames();
    await this.place(over);
    await this.drawCover();
    // "Back" leads nowhere from the portal's first page. Just when that appears the browser may refuse.
    const forget = () => this.session.send("Page.resetNavigationHistory").catch(() => {});
    this.main.once("domcontentloaded", forget);
    void this.load(this.options.url).then(forget);
  }

  /** All of it on the screen, where a small one has less room than its page would need. */
  private async place(over: Place | null): Promise<void> {
    const { session, options } = this;
    const { windowId, bounds } = await session.send("Browser.getWindowForTarget");
    const [inner, room] = await this.run<[inner: [number, number], room: Place]>(
      `[[innerWidth, innerHeight], { left: screen.availLeft, top: screen.availTop,
        width: screen.availWidth, height: screen.availHeight }]`,
    );
    const width = options.width + Math.max(0, (bounds.width ?? 0) - inner[0]);
    const height = options.height + Math.max(0, (bounds.height ?? 0) - inner[1]);
    const size = { width: Math.min(width, room.width), height: Math.min(height, room.height) };
    const { left, top } = middleOf(over ?? room, size);
    await session.send("Browser.setWindowBounds", {
      windowId,
      bounds: {
        ...size,
        left: Math.max(room.left, Math.min(left, room.left + room.width - size.width)),
        top: Math.max(room.top, Math.min(top, room.top + room.height - size.height)),
      },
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
