/** What any screen can open: web pages, the web viewer, the form for support and a mail beside it. */
import { APP_CONFIG } from "./app-config";
import { desktopBridge } from "./bridge/desktop-shell";

/** Nobody has to wait for it: what opens, opens elsewhere. */
export async function openExternal(url: string): Promise<void> {
  const answer = await desktopBridge()
    ?.api.background?.openExternal(url)
    .catch(() => null);
  if (!answer?.success) window.open(url, "_blank", "noopener");
}

/** Reads the vault from any browser, with the Google account and the master password. */
export const ZELVANTI_WEB_URL = APP_CONFIG.URLS.ZELVANTI_WEB;
export const ZELVANTI_WEB_HOST = new URL(ZELVANTI_WEB_URL).host;
export const TOOLTIP = "Access your Zelvanti data from the web";

export function openZelvantiWeb(): void {
  openExternal(ZELVANTI_WEB_URL);
}

export interface ContactSupportOptions {
  /** Which screen it was opened from. */
  source?: string;
  category?: string;
  initialSubject?: string;
  /** A rich-text document as JSON text, or plain text. */
  initialBody?: string;
  bodyAutoFocus?: "start" | "end";
  /** Without it the reply goes to the vault's main account. */
  replyEmail?: string;
}

export const OPEN_CONTACT_SUPPORT_EVENT = "zelvanti:open-contact-support";

/** Opens the form over whatever is shown, signed in or not. */
export function openContactSupport(options: ContactSupportOptions = {}): void {
  window.dispatchEvent(new CustomEvent(OPEN_CONTACT_SUPPORT_EVENT, { detail: options }));
}

export function buildMailtoFallback(subject: string, body: string, replyEmail: string): string {
  const text = replyEmail ? `${body}\n\n—\nReply to: ${replyEmail}` : body;
  const lines = text.replaceAll("\n", "\r\n");
  const fields = { ...(subject && { subject }), ...(text && { body: lines }) };
  // Mail programs take a plus for a plus, not for a blank.
  const query = new URLSearchParams(fields).toString().replaceAll("+", "%20");
  return `mailto:${APP_CONFIG.URLS.SUPPORT_EMAIL}?${query}`;
}
