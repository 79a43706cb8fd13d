/** The provident fund's portal: a row for each employment, whose balance the page fetches by itself. */
import { AnalyticsService } from "../../app/analytics";
import { logger } from "../../app/log";
import { firstNumberIn } from "../../notices/captured-values";
import type { EpfoScrapePayload } from "../../notices/captures";
import { dumpPortalDom } from "../windows/page-dumps";
import type { PortalCapture, PortalCredentials, PortalProviderConfig, Visit } from "./provider";

const WAIT = { timeoutMs: 30_000, pollIntervalMs: 500 };

export const epfo: PortalProviderConfig = {
  id: "epfo",
  windowTitle: "EPFO Passbook — Zelvanti",
  windowSize: { width: 900, height: 700 },
  userAgent:
    "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36",
  loginPage: /\/login/,
  credentialCapture: {
    triggerSelector: "#login",
    fields: { uan: "#username", password: "#password" },
  },
  prefill: { waitForSelector: "#username", waitTimeoutMs: 30_000, waitPollIntervalMs: 200 },
  canceled: "epfo-canceled",
  analyticsOpened: "epf_epfo_portal_opened",
  startCapture: (visit) => new EpfoScrape(visit),
};

class EpfoScrape implements PortalCapture {
  private login: PortalCredentials = {};
  private isStarted = false;

  constructor(private readonly visit: Visit) {}

  onCredentials(credentials: PortalCredentials): void {
    this.login = credentials;
  }

  /** The first page behind the login is the member's. */
  async onLoad({ href }: URL): Promise<void> {
    if (this.isStarted || epfo.loginPage.test(href)) return;
    this.isStarted = true;
    await this.handleScrapeFlow();
  }

  private async handleScrapeFlow(): Promise<void> {
    const { page } = this.visit;
    await dumpPortalDom(page, epfo, "scrape-before-wait");
    const member = await page.waitUntil(async () => {
      const read = await page.runInPage(readMemberPage);
      return read && isSettled(read) ? read : null;
    }, WAIT);
    const isReady = member !== null;
    logger.info("Portal: Scrape ready wait finished", { provider: "epfo", ready: isReady });
    await dumpPortalDom(page, epfo, isReady ? "scrape-after-wait" : "scrape-after-wait-timeout");
    if (page.isGone) return;

    const { uan, password } = this.login;
    const fields = { ...(member && figuresOf(member)), uan, password };
    const missing = isReady ? missingIn(fields) : ["scrape_ready_timeout"];
    const verification = missing.length === 0;
    if (!verification) logger.warn("Portal: Verification failed", { missing });
    AnalyticsService.getInstance().track("epf_epfo_data_fetched", { verification });
    this.visit.deliver("epfo-payload-ready", { ...fields, verification, missing });
    this.visit.close();
  }
}

type Figures = Omit<EpfoScrapePayload, "verification" | "missing">;
type MemberPage = NonNullable<ReturnType<typeof readMemberPage>>;

function isSettled({ rows }: MemberPage): boolean {
  return rows.length > 0 && rows.every((row) => row.isSettled);
}

export function figuresOf({ rows, total, name, establishment }: MemberPage): Figures {
  const sumOf = (column: "balance" | "employee" | "employer") =>
    rows.reduce((sum, row) => sum + (firstNumberIn(row[column]) ?? 0), 0);
  const lacksBalance = rows.some((row) => row.hasFailed && firstNumberIn(row.balance) === null);
  const ownTotal = firstNumberIn(total);
  // One that is no more than what has loaded lacks the same.
  const shownTotal = lacksBalance && (ownTotal ?? 0) <= sumOf("balance") ? null : ownTotal;
  // The page's own total has no parts.
  const shareOf = (column: "employee" | "employer") =>
    lacksBalance && shownTotal !== null ? null : sumOf(column);
  return {
    member_name: name || null,
    total_epf_balance: shownTotal ?? sumOf("balance"),
    epf_employee_share: shareOf("employee"),
    epf_employer_share: shareOf("employer"),
    current_establishment_name: establishment[0] || null,
    current_establishment_id: establishment[1] || null,
    date_of_joining: establishment[3] || null,
    ...(lacksBalance && shownTotal === null && { lacksBalance }),
  };
}

export function missingIn({ uan, password, member_name, total_epf_balance }: Figures): string[] {
  const isTotal = typeof total_epf_balance === "number" && total_epf_balance >= 0;
  const good = {
    uan: Boolean(uan?.trim()),
    password: Boolean(password?.trim()),
    member_name: Boolean(member_name?.trim()),
    total_epf_balance: isTotal,
  };
  return Object.entries(good).flatMap(([name, isGood]) => (isGood ? [] : name));
}

// --- in the page ---------------------------------------------------------------------------------

/**
 * Runs among the page's own scripts: what is known of a row stands in their query library. Null while
 * that isn't there.
 */
function readMemberPage() {
  const page = window as unknown as Record<
    "jQuery" | "$",
    ((element: Element) => { data(name: string): unknown }) | undefined
  >;
  const query = page.jQuery ?? page.$;
  if (!query) return null;
  const dataOf = (element: Element, name: string) => String(query(element).data(name) ?? "");
  const isFetched = (element: Element) => dataOf(element, "fetch") === "1";
  const textOf = (element: Element | null | undefined) => element?.textContent?.trim() ?? "";
  const firstText = (...selectors: string[]) =>
    selectors.map((selector) => textOf(document.querySelector(selector))).find(Boolean) ?? "";

  const rows = [...document.querySelectorAll('[name="mid-list"]')].map((row) => {
    const reloads = [...row.querySelectorAll('[name="reload"]')];
    const refreshes = [...row.querySelectorAll('[name="reload"] [name="refresh"], .fa-refresh')];
    const hasFailed = row.querySelector('[name="mid-info"] .fa-info-circle') !== null;
    const balance = row.querySelector('[name="mid-bal"] span');
    return {
      hasFailed,
      isSettled:
        hasFailed ||
        reloads.length + refreshes.length === 0 ||
        [...reloads, ...refreshes].some(isFetched),
      balance: textOf(balance),
      employee: balance ? dataOf(balance, "ee") : "",
      employer: balance ? dataOf(balance, "er") : "",
    };
  });
  return {
    rows,
    name: firstText(".navbar-text-nav.custom-user-label", ".custom-user-label"),
    total: firstText("#bal-total1", ".border-text-member-balance .custom-total-balance"),
    establishment: [...document.querySelectorAll(".cbody10 .col-sm-9 p.text-muted")].map(textOf),
  };
}
