/**
 * The depository NSDL. Behind the login stands a frame set: who it is, the menu, and the content, which
 * is led first to the e-mail address and then to the holdings. Each step is tried again with every frame
 * that loads, so their order doesn't matter.
 */
import { logger } from "../../app/log";
import { firstNumberIn } from "../../notices/captured-values";
import type { CapturedHolding, NsdlCapturePayload, PortalLogin } from "../../notices/captures";
import type { PortalFrame } from "../../platform/platform";
import { resolveDpName } from "./participant-name";
import type { PortalCapture, PortalCredentials, PortalProviderConfig, Visit } from "./provider";

const E_MAIL_SCREEN = "2525";
const HOLDINGS_SCREEN = "2601";
const OTP = '#otp, input[name="otp"], form[action*="TwoFactorOtp"]';

export const nsdl: PortalProviderConfig = {
  id: "nsdl",
  windowTitle: "NSDL — Zelvanti",
  windowSize: { width: 960, height: 720 },
  loginPage: /^[^?#]*(homelogin|ideasotpbasedlogin)/i,
  credentialCapture: {
    triggerSelector: 'input[name="B1"]',
    fields: { username: 'input[name="uid"]', password: "#pass" },
    passwordFields: { password: "#pass" },
  },
  prefill: {
    waitForSelector: 'input[name="uid"]',
    waitTimeoutMs: 15_000,
    waitPollIntervalMs: 300,
  },
  canceled: "nsdl-canceled",
  analyticsOpened: "stocks_nsdl_portal_opened",
  startCapture: (visit) => new NsdlPortalSession(visit),
};

type DpDetails = NonNullable<NsdlCapturePayload["dpDetails"]>;

class NsdlPortalSession implements PortalCapture {
  private pendingLogin: PortalLogin | null = null;
  private login: PortalLogin | null = null;
  private identity: (Pick<DpDetails, "dpId" | "clientId"> & { name: string }) | null = null;
  private dpName: Promise<string> | null = null;
  private email: string | null = null;
  /** The screens that this page was asked for. */
  private readonly asked = new Set<string>();
  private isCompleted = false;

  constructor(private readonly visit: Visit) {}

  onCredentials({ username = "", password = "" }: PortalCredentials): void {
    if (username || password) this.pendingLogin = { loginId: username.trim(), password };
  }

  /** A frame set that is loaded anew has to be led through its screens again. */
  onStart(): void {
    this.asked.clear();
  }

  async onLoad({ pathname }: URL): Promise<void> {
    if (!pathname.toLowerCase().includes("logonaction") || !this.pendingLogin) return;
    if (!(await this.visit.page.has(OTP).catch(() => true))) return;
    this.login = this.pendingLogin;
    this.pendingLogin = null;
    // What was read for somebody before doesn't belong to it.
    this.identity = null;
    this.dpName = null;
    this.email = null;
  }

  async onFrameLoad(frame: PortalFrame): Promise<void> {
    if (this.isCompleted) return;
    const path = new URL(frame.url).pathname.toLowerCase();
    const isAt = (name: string, ...parts: string[]) =>
      frame.name === name || parts.some((part) => path.includes(part));
    if (isAt("links3", "session.jsp")) {
      await this.readIdentity(frame);
      await this.askForEmail();
    }
    if (isAt("links", "invsotlinks", "links.html")) {
      await this.askForEmail();
      await this.askForHoldings();
    }
    if (isAt("links1", "accesscontroller", "showinvestorsoh", "viewupdateemail"))
      await this.readContent(frame);
  }

  private async readContent(frame: PortalFrame): Promise<void> {
    const screen = await this.visit.page.runInFrame(frame, readScreen);
    if (this.email === null && screen.isEmail) {
      if (screen.email.includes("@")) this.email = screen.email.trim();
      else logger.warn("NSDL capture: email not found on page");
      return this.askForHoldings();
    }
    if (!screen.isHoldings) return;
    if (this.email === null) {
      logger.info("NSDL capture: SoH visible before email — waiting for email step");
      return this.askForEmail();
    }
    const holdings = holdingsIn(screen);
    if (holdings) return this.finishCapture(holdings);
    logger.warn("NSDL capture: the holdings can't be read on this page");
  }

  // --- the way through the screens -----------------------------------------------------------------

  private async askForEmail(): Promise<void> {
    if (this.identity && this.email === null) await this.askFor(E_MAIL_SCREEN);
  }

  private async askForHoldings(): Promise<void> {
    if (this.email !== null) await this.askFor(HOLDINGS_SCREEN);
  }

  private async askFor(screen: string): Promise<void> {
    if (this.asked.has(screen) || this.isCompleted) return;
    // Frames load at the same time, and one request is enough.
    this.asked.add(screen);
    if (!(await this.navigateContentScreen(screen).catch(() => false))) this.asked.delete(screen);
  }

  /** By the menu where it has such a link, else straight in the content frame. */
  private async navigateContentScreen(screen: string): Promise<boolean> {
    const { page } = this.visit;
    const named = (name: string) => page.frames().find((frame) => frame.name === name);
    const menu = named("links");
    if (menu && (await page.runInFrame(menu, followScreenLink, screen))) return true;
    const content = named("links1");
    if (!content) {
      logger.debug("NSDL capture: nav deferred — links/links1 not ready");
      return false;
    }
    await page.runInFrame(content, goTo, `/SecureWeb/AccessController.do?SCREEN=${screen}`);
    return true;
  }

  // --- who it is -----------------------------------------------------------------------------------

  private async readIdentity(frame: PortalFrame): Promise<void> {
    if (this.identity) return;
    const { dpId, clientId, name } = await this.visit.page.runInFrame(frame, readIdentityPage);
    if (!dpId || !clientId) {
      logger.warn("NSDL capture: shell identity incomplete");
      return;
    }
    this.identity = { dpId: dpId.toUpperCase(), clientId, name };
    this.dpName = resolveDpName(this.identity.dpId);
  }

  private async finishCapture(holdings: CapturedHolding[]): Promise<void> {
    if (this.isCompleted) return;
    this.isCompleted = true;
    const { login, identity, email, visit } = this;
    const dpName = (await this.dpName) ?? "";
    const dpDetails = identity && {
      boid: identity.dpId + identity.clientId,
      dpId: identity.dpId,
      clientId: identity.clientId,
      dpName,
      registeredFor: "",
      category: "",
    };
    logger.info("NSDL capture: complete", {
      hasLogin: login !== null,
      hasDpName: dpName !== "",
      holdings: holdings.length,
    });
    visit.deliver("nsdl-payload-ready", {
      credentials: login,
      holdingDetails: { portfoliodetail: holdings },
      dpDetails,
      userProfile: email === null ? null : { username: identity?.name ?? "", phone: "", email },
    });
    visit.close();
  }
}

/** Null when the page may hold some that can't be read: an empty list would delete what is stored. */
export function holdingsIn({ text, priceDate, rows }: HoldingsScreen): CapturedHolding[] | null {
  const isinCloseDate = isoDateOf(priceDate);
  const holdings = rows.flatMap(
    ({ link, target, description, balance, price }): CapturedHolding[] => {
      const isinCode = /^IN[A-Z0-9]{10}$/.test(link) ? link : isinIn(target) || link;
      if (!isinCode) return [];
      return [
        {
          isinCode,
          isinDesc: description,
          currentBalance: firstNumberIn(balance) ?? undefined,
          isinClosePrice: firstNumberIn(price) ?? undefined,
          isinCloseDate,
        },
      ];
    },
  );
  if (holdings.length > 0) return holdings;
  const [, total] = /Total Value of Holdings(.*)/is.exec(text) ?? [];
  const isEmpty = /No Transaction Recorded/i.test(text) || firstNumberIn(total) === 0;
  return isEmpty ? [] : null;
}

const isinIn = (target: string) => /isin=([a-z0-9]+)/i.exec(target)?.[1]?.toUpperCase();

const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];

/** "2025-03-05" of "5-Mar-2025". */
function isoDateOf(text: string): string | undefined {
  const [, day = "", month = "", year] = /^(\d{1,2})-([A-Z][a-z]{2})-(\d{4})$/.exec(text) ?? [];
  const number = MONTHS.indexOf(month) + 1;
  return number ? `${year}-${String(number).padStart(2, "0")}-${day.padStart(2, "0")}` : undefined;
}

// --- in the page ---------------------------------------------------------------------------------

type HoldingsScreen = Pick<ReturnType<typeof readScreen>, "text" | "priceDate" | "rows">;

/** The content frame, whichever screen it shows. */
export function readScreen() {
  const neat = (text: string | null | undefined) => (text ?? "").replace(/\s+/g, " ").trim();
  // Drawing a long list only to read its text would take most of the time.
  // biome-ignore lint/performance/useDomNodeTextContent: what can't be seen doesn't count
  const readText = () => document.body?.innerText ?? "";
  const title = document.title.toLowerCase();
  const [email, originalEmail] = ["emailid", "origemailid"].map((name) =>
    document.querySelector<HTMLInputElement>(`input[name="${name}"]`),
  );
  const links = [
    ...document.querySelectorAll<HTMLAnchorElement>('a[href*="showInvestorSOTView.do?isin="]'),
  ];
  const isHoldings =
    title.includes("investor soh") ||
    /statement of holding/i.test(document.querySelector("h1")?.textContent ?? "") ||
    document.querySelector("#downloadSOH, #downloadSOHBtn") !== null ||
    /No Transaction Recorded|Total Value of Holdings/i.test(readText());
  const rows = links.flatMap((link) => {
    const cells = link.closest("tr")?.cells;
    if (!cells || cells.length < 4) return [];
    const description = cells[1]?.cloneNode(true) as Element;
    for (const field of description.querySelectorAll("input")) field.remove();
    return [
      {
        link: neat(link.textContent).toUpperCase(),
        target: link.getAttribute("href") ?? "",
        description: neat(description.textContent),
        balance: neat(cells[3]?.textContent),
        price: neat(cells[4]?.textContent),
      },
    ];
  });
  const dates = [...document.querySelectorAll("td.welcomeBar font.variables")].map((element) =>
    neat(element.textContent),
  );
  return {
    /** Only where there are no rows. */
    text: rows.length > 0 ? "" : readText(),
    isEmail: Boolean(email) || title.includes("email"),
    email: email?.value || originalEmail?.value || "",
    isHoldings,
    priceDate: dates.find((date) => /^\d{1,2}-[A-Z][a-z]{2}-\d{4}$/.test(date)) ?? "",
    rows,
  };
}

function readIdentityPage() {
  const neat = (element: Element | null | undefined) =>
    (element?.textContent ?? "").replace(/\s+/g, " ").trim();
  const valueIn = (label: string) => {
    const name = [...document.querySelectorAll(".labelName")].find((each) => neat(each) === label);
    const values = [...(name?.closest("tr")?.querySelectorAll(".label") ?? [])].map(neat);
    return values.find((value) => value !== "" && value !== ":") ?? "";
  };
  return {
    dpId: valueIn("DP Id"),
    clientId: valueIn("Client Id"),
    name: neat(document.querySelector(".labelu")),
  };
}

function followScreenLink(screen: string): boolean {
  const target = `[href*="SCREEN=${screen}"]`;
  const link =
    document.querySelector<HTMLElement>(`a.hlink${target}`) ??
    document.querySelector<HTMLElement>(`a${target}`);
  link?.click();
  return link !== null;
}

function goTo(path: string): void {
  location.href = path;
}
