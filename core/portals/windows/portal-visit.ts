/**
 * One visit to a portal, from the covered window to its end. All that belongs to it is kept here, so
 * nothing of it can reach the next one.
 */
import { AnalyticsService } from "../../app/analytics";
import { logger } from "../../app/log";
import { keepAwake } from "../../keys/stay-signed-in";
import type { EventPayloads } from "../../notices/event-broadcaster";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import {
  type PortalFrame,
  type PortalSender,
  type PortalWindow,
  platform,
} from "../../platform/platform";
import { portalWindowAddress } from "../../platform/settings";
import type {
  PayloadName,
  PortalCapture,
  PortalCredentials,
  PortalPrefill,
  PortalProviderConfig,
  Visit,
} from "../providers/provider";
import { dumpFrameDom, dumpPortalPage } from "./page-dumps";
import { type PageMessage, pageScriptFor } from "./page-script";
import { COVER, PortalLoadingShell } from "./portal-loading-shell";
import { PortalPage } from "./portal-page";
import { runPrefill } from "./prefill";

/** For how long after the last input a login that is being worked on keeps the vault open. */
const PATIENCE_MS = 120_000;

export class PortalVisit implements Visit {
  private window: PortalWindow | null = null;
  private capture: PortalCapture | null = null;
  private shell: PortalLoadingShell | null = null;
  private openPage: PortalPage | null = null;
  private isClosing = false;
  private isDelivered = false;
  private loginsSent = 0;
  private lastInput = 0;
  private stopKeepingAwake: (() => void) | null = null;
  private readonly origin: string;

  constructor(
    readonly config: PortalProviderConfig,
    private readonly prefill: PortalPrefill | null,
    private readonly onEnd: () => void,
  ) {
    this.origin = new URL(portalWindowAddress(config.id)).origin;
  }

  get page(): PortalPage {
    if (!this.openPage) throw new Error("The portal's window isn't open yet");
    return this.openPage;
  }

  private get isOver(): boolean {
    return this.isClosing || (this.window?.isDestroyed() ?? false);
  }

  /** Resolves when the first page has loaded or the window was closed, and rejects when it can't load. */
  async open(): Promise<void> {
    const { id, windowTitle, windowSize, userAgent, credentialCapture } = this.config;
    logger.info("Portal: Opening", { provider: id, platform: platform().application.osName });
    const window = await platform().windows.openPortal({
      url: portalWindowAddress(id),
      title: windowTitle,
      ...windowSize,
      userAgent,
      cover: COVER,
      pageScript: pageScriptFor(credentialCapture),
      onMessage: (name, args, from) => this.hear(name as PageMessage, args, from),
    });
    this.window = window;
    // Closed while it opened, before anybody could hear of it.
    if (window.isDestroyed()) return this.end();
    const page = new PortalPage(window, this.origin);
    this.openPage = page;
    this.capture = this.config.startCapture(this);
    window.on("closed", () => this.end());
    window.on("page-loaded", (url) => this.attempt("Page load", () => this.onLoad(url)));
    window.on("frame-loaded", (frame) => this.attempt("Frame load", () => this.onFrame(frame)));
    const firstLoad = this.firstLoad(window);
    // Signed out while it opened.
    if (this.isClosing) return window.close();
    const { waitForSelector, waitTimeoutMs, waitPollIntervalMs } = this.config.prefill;
    const mode = this.prefill?.loginMode && this.config.loginModes?.[this.prefill.loginMode];
    this.shell = new PortalLoadingShell(window, page, {
      loginPage: this.config.loginPage,
      readySelector: mode?.field ?? waitForSelector,
      timeoutMs: waitTimeoutMs,
      pollIntervalMs: waitPollIntervalMs,
    });
    const failure = await firstLoad;
    if (!failure || this.isOver) return;
    await window.close();
    throw new Error(`The portal's page could not be loaded (${failure}).`);
  }

  private firstLoad(window: PortalWindow): Promise<string | null> {
    return new Promise((resolve) => {
      window.on("page-loaded", () => resolve(null));
      window.on("closed", () => resolve(null));
      window.on("load-failed", (url, description) => {
        const { id: provider } = this.config;
        const address = withoutQuery(url);
        logger.error("Portal: Page load failed", { provider, description, url: address });
        resolve(description.replace("net::", ""));
      });
    });
  }

  // --- what happens in the window ----------------------------------------------------------------

  private async onLoad(address: string): Promise<void> {
    const { page, capture, config, prefill } = this;
    if (!page.isPortal(address)) return;
    const isLoginPage = config.loginPage.test(address);
    dumpPortalPage(page, config, address);
    if (isLoginPage) {
      const { origin, pathname } = new URL(portalWindowAddress(config.id));
      AnalyticsService.getInstance().track(config.analyticsOpened, { url: origin + pathname });
    }
    await capture?.onLoad?.(new URL(address));
    if (isLoginPage && prefill)
      await runPrefill(page, config, this.withGoodPassword(prefill)).catch(() => {});
  }

  /** The first login may have failed by its captcha. Refused a few times more, a password locks the account. */
  private withGoodPassword({ values, loginMode }: PortalPrefill): PortalPrefill {
    return { values: this.loginsSent < 2 ? values : { ...values, password: "" }, loginMode };
  }

  private async onFrame(frame: PortalFrame): Promise<void> {
    if (!this.page.isPortal(frame.url)) return;
    await dumpFrameDom(this.page, this.config, frame);
    await this.capture?.onFrameLoad?.(frame);
  }

  /** Frames, pop-ups and other sites have nothing to say. */
  private hear(name: PageMessage, [value, isRepeated]: unknown[], from: PortalSender): void {
    if (!from.isMainPage || from.origin !== this.origin || this.isOver) return;
    if (name === "loaded") {
      logger.info("Portal: page script loaded", { provider: this.config.id });
      this.attempt("Page start", () => this.capture?.onStart?.(value as string));
    }
    if (name === "input") this.noteInput();
    if (name === "holdings")
      this.attempt("Account details", () => this.capture?.onHoldings?.(value));
    if (name !== "credentials") return;
    if (!isRepeated) this.loginsSent++;
    this.keepAwakeUntilDelivered();
    this.attempt("Login", () => this.capture?.onCredentials(value as PortalCredentials));
  }

  private attempt(what: string, work: () => unknown): void {
    void (async () => work())().catch((error) => {
      if (!this.isOver)
        logger.warn(`Portal: ${what} handling failed`, { provider: this.config.id, error });
    });
  }

  // --- the vault stays open while somebody works here ----------------------------------------------

  private noteInput(): void {
    this.lastInput = platform().clock.now();
    keepAwake();
  }

  /** The portal may take its time, and the captures steer through its pages by themselves. */
  private keepAwakeUntilDelivered(): void {
    const { clock } = platform();
    this.stopKeepingAwake ??= clock.every(1000, () => {
      // A clock that was set back must not keep an idle vault open for that much longer.
      if (Math.abs(clock.now() - this.lastInput) < PATIENCE_MS) keepAwake();
    });
  }

  // --- its end -----------------------------------------------------------------------------------

  deliver<Name extends PayloadName>(name: Name, payload: EventPayloads[Name]): void {
    if (this.isOver || this.isDelivered) return;
    this.isDelivered = true;
    this.stopKeepingAwake?.();
    const events = EventBroadcaster.getInstance();
    if (name === "cams-statement-submitted")
      events.broadcast(name, payload as EventPayloads["cams-statement-submitted"]);
    else events.emitToBackendOnly(name, payload);
  }

  /** Answers whether it can still be used: one that is just opening can, one that is about to close can't. */
  async focus(): Promise<boolean> {
    if (this.isOver || this.isDelivered) return false;
    return (
      (await this.window?.focus().then(
        () => true,
        () => false,
      )) ?? true
    );
  }

  close(): void {
    this.isClosing = true;
    void this.window?.close();
  }

  private end(): void {
    this.isClosing = true;
    this.stopKeepingAwake?.();
    this.shell?.dismiss("window-closed");
    this.onEnd();
    if (!this.isDelivered) EventBroadcaster.getInstance().broadcast(this.config.canceled, {});
  }
}

/** A query can hold a login. */
function withoutQuery(address: string): string {
  return address.split(/[?#]/)[0] ?? "";
}
