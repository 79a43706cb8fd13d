/** Keeps a portal's window covered until its login form can be used, or too much time has passed. */
import { logger } from "../../app/log";
import { type PortalCover, type PortalWindow, platform } from "../../platform/platform";
import { type PortalPage, patiently } from "./portal-page";

const LABEL = "Opening portal…";
const STATUS_TEXTS: [afterMs: number, status: string][] = [
  [2000, "Taking longer than usual…"],
  [
    10_000,
    "This is unusually long. The portal server may be slow—if it doesn’t load, try again later.",
  ],
];

export const FIRST_COVER: PortalCover = { label: LABEL, status: "" };

interface Login {
  loginPage: RegExp;
  readySelector: string;
  timeoutMs: number;
  pollIntervalMs: number;
}

type Reason = "selector-visible" | "left-prefill-page" | "timeout" | "window-closed";

export class PortalLoadingShell {
  private dismissed = false;
  private readonly timers: (() => void)[];

  constructor(
    private readonly window: PortalWindow,
    private readonly page: PortalPage,
    private readonly login: Login,
  ) {
    const { clock } = platform();
    this.timers = STATUS_TEXTS.map(([afterMs, status]) =>
      clock.after(afterMs, () => this.draw({ label: LABEL, status })),
    );
    // Whatever the page does meanwhile.
    const timeoutMs = patiently(login.timeoutMs);
    this.timers.push(clock.after(timeoutMs, () => this.dismiss("timeout")));
    void this.watch();
  }

  private async watch(): Promise<void> {
    while (!this.dismissed) {
      const reason = await this.reasonToGo().catch(() => null);
      if (reason) this.dismiss(reason);
      else await platform().clock.sleep(this.login.pollIntervalMs);
    }
  }

  private async reasonToGo(): Promise<Reason | null> {
    const { page, login } = this;
    if (!page.isPortal(page.url)) return null;
    if (!login.loginPage.test(page.url)) return "left-prefill-page";
    return (await page.run(isVisible, login.readySelector)) ? "selector-visible" : null;
  }

  dismiss(reason: Reason): void {
    if (this.dismissed) return;
    this.dismissed = true;
    for (const stop of this.timers) stop();
    const { readySelector } = this.login;
    logger.info("Portal: loading shell dismissed", { reason, readySelector });
    this.draw(null);
  }

  /** A page that is just changing gets it again by itself. */
  private draw(cover: PortalCover | null): void {
    if (!this.page.isGone) void this.window.cover(cover).catch(() => {});
  }
}

function isVisible(selector: string): boolean {
  const element = document.querySelector(selector);
  if (!element) return false;
  const { width, height } = element.getBoundingClientRect();
  const { display, visibility, opacity } = getComputedStyle(element);
  return (
    width > 0 && height > 0 && display !== "none" && visibility !== "hidden" && opacity !== "0"
  );
}
