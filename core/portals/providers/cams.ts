/** The registrar CAMS sends a fund statement to whoever asks for it. Nothing is read there. */
import { platform } from "../../platform/platform";
import type { PortalCapture, PortalCredentials, PortalProviderConfig, Visit } from "./provider";

const EMAIL = 'input[formcontrolname="email_id"]';

export const cams: PortalProviderConfig = {
  id: "cams",
  windowTitle: "CAMS Statement — Zelvanti",
  windowSize: { width: 900, height: 700 },
  loginPage: /^[^?#]*\/Consolidated-Account-Statement/,
  credentialCapture: {
    triggerSelector: 'button[type="submit"]',
    fields: { email: EMAIL, password: 'input[formcontrolname="password"]' },
  },
  prefill: {
    waitForSelector: EMAIL,
    waitTimeoutMs: 60_000,
    waitPollIntervalMs: 500,
    fields: {
      email: EMAIL,
      bs_date: 'input[formcontrolname="from_date"]',
      as_date: 'input[formcontrolname="to_date"]',
    },
    steps: [
      { click: 'mat-radio-button[value="detailed"]', delayAfterMs: 800 },
      { click: 'mat-radio-button[value="SP"]', delayAfterMs: 800 },
      { clickRadioByLabel: "With zero balance", delayAfterMs: 500 },
    ],
    focus: EMAIL,
  },
  canceled: "cams-statement-canceled",
  analyticsOpened: "cams_statement_portal_opened",
  startCapture: (visit) => new StatementRequest(visit),
};

/** Waits for the portal's confirmation, and passes on what will open the statement. */
class StatementRequest implements PortalCapture {
  private newest: PortalCredentials | null = null;

  constructor(private readonly visit: Visit) {}

  async onCredentials(credentials: PortalCredentials): Promise<void> {
    const { visit } = this;
    this.newest = credentials;
    const isCurrent = () => this.newest === credentials;
    const isOver = await visit.page.waitUntil(
      async () => !isCurrent() || (await visit.page.run(isConfirmed)),
      { timeoutMs: 30_000, pollIntervalMs: 500 },
    );
    if (!isCurrent()) return;
    this.newest = null;
    if (!isOver) return;
    const { email = "", password = "" } = credentials;
    visit.deliver("cams-statement-submitted", { email, password });
    await platform().clock.sleep(1500);
    visit.close();
  }
}

/** The confirmation of an earlier request may still stand there. It counts once its text has changed. */
function isConfirmed(): boolean {
  const page = window as { textAtLogin?: string };
  const confirmationIn = (text = "") =>
    text.includes("Success") && /Your reference number is[\s:]*.*/.exec(text)?.[0];
  // biome-ignore lint/performance/useDomNodeTextContent: what can't be seen doesn't count
  const shown = confirmationIn(document.body.innerText);
  if (!shown) page.textAtLogin = "";
  return Boolean(shown) && shown !== confirmationIn(page.textAtLogin);
}
