/** Keeps a portal's window covered until its login form can be used, or too much time has passed. */
import { logger } from "../../app/log";
import { type PortalCover, type PortalWindow, platform } from "../../platform/platform";
import { type PortalPage, patiently } from "./portal-page";

export const COVER: PortalCover = {
  label: "Opening portal…",
  statuses: [
    { afterMs: 2000, text: "Taking longer than usual…" },
    {
      afterMs: 10_000,
      text: "This is unusually long. The portal server may be slow—if it doesn’t load, try again later.",
    },
  ],
};

interface Login {
  loginPage: RegExp;
  readySelector: string;
  timeoutMs: number;
  pollIntervalMs: number;
}

type Reason = "selector-visible" | "left-prefill-page" | "timeout" | "window-closed";

export class PortalLoadingShell {
  private dismissed = false;
  private readonly stopLimit: () => void;

  constructor(
    private readonly window: PortalWindow,
    private readonly page: PortalPage,
    private readonly login: Login,
  ) {
    // Whatever the page does meanwhile.
    const timeoutMs = patiently(login.timeoutMs);
    this.stopLimit = platform().clock.after(timeoutMs, () => this.dismiss("timeout"));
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
    this.stopLimit();
    const { readySelector } = this.login;
    logger.info("Portal: loading shell dismissed", { reason, readySelector });
    if (!this.page.isGone) void this.window.uncover().catch(() => {});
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
