/** What the portals' doubles share: how a request looks, and plain pages. */
import { escapeHtml } from "../html";

export interface Visit {
  /** In small letters. */
  path: string;
  query: URLSearchParams;
  form: URLSearchParams;
  /** Kept from page to page. */
  visitor: Record<string, string>;
}

/** A page, a redirect or data; null for a page that isn't there. */
export type SiteAnswer = string | { to: string } | { json: unknown } | null;

export interface Site {
  readonly loginPath: string;
  answer(visit: Visit): SiteAnswer;
}

/** What a login takes for a wrong password and a wrong one-time password. */
export const WRONG = "wrong";

export const LOGIN_HINT = `<p><b>This is a stand-in.</b> Type any user name and any password;
  "${WRONG}" is a wrong one. The one-time password that follows works the same way.</p>`;

export function page(title: string, body: string): string {
  return `<!doctype html><html lang="en"><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<style>
  body { font: 15px/1.5 system-ui, sans-serif; margin: 32px auto; max-width: 720px; color: #1f2937 }
  label { display: block; margin: 12px 0 } input, select, button { font: inherit; padding: 4px 8px }
  table { border-collapse: collapse } td, th { border: 1px solid #d1d5db; padding: 4px 10px }
  [hidden] { display: none !important }
</style><body>${body}`;
}
