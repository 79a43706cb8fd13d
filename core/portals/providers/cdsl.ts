/** The depository CDSL: one login may reach several demat accounts, each read in its turn. */
import { searchable } from "../../../common/text";
import { logger } from "../../app/log";
import { isPanLikeLogin, normalizePanLogin } from "../../notices/captured-values";
import type { CdslCapturePayload, PortalLogin, PortalUserProfile } from "../../notices/captures";
import { platform } from "../../platform/platform";
import { HOLDINGS_EVENT } from "../windows/page-script";
import { patiently } from "../windows/portal-page";
import type { PortalCapture, PortalCredentials, PortalProviderConfig, Visit } from "./provider";

const MOST_ACCOUNTS = 10;
const SWITCH_LIMIT_MS = 10_000;
/** The portal's pages finish by script what they have loaded. */
const PAUSE_MS = 400;

export const cdsl: PortalProviderConfig = {
  id: "cdsl",
  windowTitle: "CDSL — Zelvanti",
  windowSize: { width: 900, height: 700 },
  loginPage: /\/myeasitoken\/home\/login/i,
  credentialCapture: {
    triggerSelector: "#btn-login",
    fields: { username: "#UserName", password: "#tPassword" },
    passwordFields: { password: "#tPassword" },
    panLogin: { tabSelector: "#option2", fieldSelector: "#PAN", flagSelector: "#IsPanLogin" },
  },
  prefill: {
    waitForSelector: "#UserName",
    waitTimeoutMs: 10_000,
    waitPollIntervalMs: 300,
    fields: { username: "#UserName", password: "#tPassword", pan: "#PAN" },
  },
  loginModes: {
    pan: { choice: "#option2", field: "#PAN" },
    username: { choice: "#option1", field: "#UserName" },
  },
  otpSelector: '#otp, form[action*="VerifyOTP"]',
  canceled: "cdsl-canceled",
  analyticsOpened: "stocks_cdsl_portal_opened",
  startCapture: (visit) => new CdslPortalSession(visit),
};

type Account = CdslCapturePayload["boids"][number];

class CdslPortalSession implements PortalCapture {
  private pendingLogin: PortalLogin | null = null;
  private login: PortalLogin | null = null;
  /** Of the account that the portal shows now. */
  private dpDetails: Account["dpDetails"] | null = null;
  private profile: PortalUserProfile | null = null;
  private groupedBoids: string[] = [];
  private captured: Account[] = [];
  /** What was already opened for the account shown now. */
  private readonly opened = new Set<"UserProfile" | "accountdetails">();
  private stopSwitchLimit: (() => void) | null = null;
  private isFinished = false;

  constructor(private readonly visit: Visit) {}

  onCredentials({ username = "", password = "" }: PortalCredentials): void {
    const loginId = isPanLikeLogin(username) ? normalizePanLogin(username) : username;
    this.pendingLogin = { loginId, password };
  }

  /** Until it has been read, nothing may be filed under the account before it. */
  onStart(path: string): void {
    if (isHome(path)) this.dpDetails = null;
  }

  async onLoad({ href, pathname }: URL): Promise<void> {
    const path = pathname.toLowerCase();
    const { page } = this.visit;
    if (path.includes("verifyotp") || (await page.has(cdsl.otpSelector ?? "").catch(() => false)))
      this.commitLogin();
    if (isHome(path)) {
      this.commitLogin();
      await this.readAccount();
      await this.readProfile();
      await this.openOnce("UserProfile");
    }
    if (path.includes("userprofile")) {
      await this.readProfile();
      await this.openOnce("accountdetails");
    }
    if (href.toLowerCase().includes("accountdetails")) await this.askForHoldings();
  }

  /** The portal has accepted it by now. What was read for somebody before doesn't belong to it. */
  private commitLogin(): void {
    if (!this.pendingLogin) return;
    this.login = this.pendingLogin;
    this.pendingLogin = null;
    this.dpDetails = null;
    this.profile = null;
    this.groupedBoids = [];
    this.captured = [];
    this.opened.clear();
    this.stopSwitchLimit?.();
  }

  private async readAccount(): Promise<void> {
    try {
      const { groupedBoids, ...texts } = await this.visit.page.run(readAccountPage);
      const details = {
        boid: trimmed(texts.boid),
        dpName: trimmed(texts.dpName),
        registeredFor: trimmed(texts.registeredFor),
        category: trimmed(texts.category),
      };
      // One without its number belongs to no account.
      this.dpDetails = details.boid ? details : null;
      if (groupedBoids.length > 0) this.groupedBoids = [...new Set(groupedBoids.map(trimmed))];
      logger.debug("Portal: CDSL grouped accounts", { count: this.groupedBoids.length });
    } catch (error) {
      logger.warn("Portal: CDSL account details could not be read", error);
    }
  }

  /** Whoever's account was shown first gives the login its name; later pages only fill gaps. */
  private async readProfile(): Promise<void> {
    const found = await this.visit.page.run(readProfilePage);
    const [beforeLogin = "", login] = found.welcome.split("Logged as:");
    const username = (
      login === undefined ? found.welcome : searchable(beforeLogin).replace(/[\s.]+$/, "")
    ).trim();
    const known = this.profile;
    this.profile = {
      username: known?.username || username,
      phone: known?.phone || found.phone.trim(),
      email: known?.email || found.email.trim(),
    };
  }

  private async openOnce(target: "UserProfile" | "accountdetails"): Promise<void> {
    if (this.opened.has(target)) return;
    this.opened.add(target);
    await platform().clock.sleep(PAUSE_MS);
    await this.visit.page.run(followLink, target);
  }

  /** The portal asks itself for the holdings; the page is made to ask once more, and we listen. */
  private async askForHoldings(): Promise<void> {
    const { page } = this.visit;
    const { clock } = platform();
    await clock.sleep(PAUSE_MS);
    // Not earlier: an answer with the first few alone would look like all of them.
    await page.runInPage(hookAnswers, HOLDINGS_EVENT);
    await page.run(showAllHoldings);
    await clock.sleep(PAUSE_MS);
    await page.run(refreshHoldings);
    logger.info("Portal: CDSL Account Details capture injected; refresh triggered");
  }

  onHoldings(answer: unknown): unknown {
    if (this.isFinished) return;
    this.stopSwitchLimit?.();
    const { dpDetails, captured, visit } = this;
    if (!dpDetails) {
      logger.warn(
        "Portal: CDSL holdings captured but no DP details for current BOID — finalizing without looping further",
      );
      return this.finalizeAndComplete();
    }
    captured.push({ dpDetails, holdingDetails: answer as Account["holdingDetails"] });
    const remaining = this.remainingBoids();
    const [next] = remaining;
    if (!next || captured.length >= MOST_ACCOUNTS) return this.finalizeAndComplete();

    logger.info("Portal: CDSL switching to the next account", {
      captured: captured.length,
      left: remaining.length - 1,
    });
    this.opened.clear();
    this.stopSwitchLimit = platform().clock.after(patiently(SWITCH_LIMIT_MS), () => {
      logger.warn("Portal: CDSL BOID switch timed out — finalizing with BOIDs captured so far", {
        captured: captured.length,
      });
      this.finalizeAndComplete();
    });
    return visit.page.load(`/myeasitoken/BO/SwitchBO?boid=${encodeURIComponent(next)}`);
  }

  private remainingBoids(): string[] {
    const done = new Set(this.captured.map((account) => account.dpDetails.boid));
    return this.groupedBoids.filter((boid) => !done.has(boid));
  }

  private finalizeAndComplete(): void {
    if (this.isFinished) return;
    this.isFinished = true;
    this.stopSwitchLimit?.();
    const { login, profile, captured, visit } = this;
    const unread = this.remainingBoids();
    logger.info("Portal: CDSL multi-BOID capture complete", { count: captured.length });
    visit.deliver("cdsl-payload-ready", {
      credentials: login,
      userProfile: profile,
      boids: captured,
      ...(unread.length > 0 && { unread }),
    });
    visit.close();
  }
}

const isHome = (path: string) => path.toLowerCase().includes("bo/home");

/** Labels and their values are parted by colons. */
const trimmed = (text: string) => searchable(text).replace(/^[\s:]+|[\s:]+$/g, "");

// --- in the page ---------------------------------------------------------------------------------

function readAccountPage() {
  const textOf = (element: Element | null | undefined) => element?.textContent ?? "";
  const afterColon = (text: string) => text.slice(text.lastIndexOf(":") + 1);
  const byId = (id: string) => textOf(document.getElementById(id));
  const label = [...document.querySelectorAll("#uerinfoPane2 label.control-label")].find(
    (element) => textOf(element).replace(/^[\s:]+|[\s:]+$/g, "") === "Registered for",
  );
  return {
    boid: byId("lblBOID"),
    dpName: afterColon(byId("lblDPName")),
    category: afterColon(byId("lblCategory")),
    registeredFor: afterColon(
      textOf(label?.closest(".col-sm-12")?.querySelector("span.control-label")),
    ),
    groupedBoids: [...document.querySelectorAll("#modalGroupDetails .groupbo")]
      .map(textOf)
      .filter((text) => text.trim() !== ""),
  };
}

function readProfilePage() {
  const valueIn = (id: string) => {
    const field = document.getElementById(id) as HTMLInputElement | null;
    return field?.value || field?.getAttribute("value") || "";
  };
  return {
    welcome: document.getElementById("welcome_text")?.textContent ?? "",
    phone: valueIn("txtMob"),
    email: valueIn("txtEmail"),
  };
}

function followLink(target: string): void {
  document.querySelector<HTMLElement>(`a[href*=${JSON.stringify(target)} i]`)?.click();
}

/** Runs among the page's own scripts, whose requests it listens to. */
function hookAnswers(eventName: string): void {
  const page = window as unknown as Record<string, unknown>;
  if (page.__cdslCaptureInstalled__) return;
  page.__cdslCaptureInstalled__ = true;
  const capture = (answer: unknown) => {
    const detail = JSON.stringify(answer ?? null);
    document.dispatchEvent(new CustomEvent(eventName, { detail }));
  };
  page.__cdslCaptureApiResponse__ = capture;
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (this: XMLHttpRequest, ...args: unknown[]) {
    if (String(args[1]).includes("GetAccountDetails"))
      this.addEventListener(
        "load",
        () => {
          try {
            const { response } = this;
            capture(typeof response === "string" ? JSON.parse(response) : response);
          } catch {} // No answer that we could read.
        },
        { once: true },
      );
    return open.apply(this, args as Parameters<typeof open>);
  };
}

function showAllHoldings(): void {
  const choice = document.querySelector<HTMLSelectElement>('select[name="accdet_length"]');
  if (!choice) return;
  choice.value = "100";
  choice.dispatchEvent(new Event("change", { bubbles: true }));
}

function refreshHoldings(): void {
  document.getElementById("btnRefresh")?.click();
}
