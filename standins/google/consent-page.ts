/** The page on which a person chooses an account and grants or refuses each permission. */
import { escapeHtml } from "../html";
import { type Account, DRIVE_SCOPE, SCOPES } from "./accounts";

export function consentPage(people: Account[], query: URLSearchParams): string {
  const asked = (query.get("scope") ?? "").split(" ").filter((scope) => scope in SCOPES);
  return page(
    "Choose an account",
    `<p>to continue to <b>Zelvanti</b></p>
    <form method="post">
      <fieldset><legend>Account</legend>
        ${people.map(accountChoice).join("")}
        <label class="row"><input type="radio" name="email" value="">
          <span><input type="email" name="other" placeholder="Use another account"
            aria-label="Another account" oninput="this.closest('label').querySelector('input').checked = true"></span></label>
      </fieldset>
      <fieldset><legend>Zelvanti wants to</legend>
        ${asked.map(scopeChoice).join("")}
      </fieldset>
      <div class="buttons">
        <button name="answer" value="cancel" formnovalidate>Cancel</button>
        <button name="answer" value="continue" class="main">Continue</button>
      </div>
    </form>`,
  );
}

export function refusalPage(reason: string): string {
  return page(
    "Access blocked",
    `<p>This sign-in request is not valid.</p><p><b>Error 400: ${escapeHtml(reason)}</b></p>`,
  );
}

function accountChoice({ email, name }: Account, index: number): string {
  return `<label class="row"><input type="radio" name="email" value="${escapeHtml(email)}"
    ${index === 0 ? "checked" : ""}><span>${escapeHtml(name)}<small>${escapeHtml(email)}</small></span></label>`;
}

/** Whoever only presses "Continue" gives no access to Drive. */
function scopeChoice(scope: string): string {
  const checked = scope === DRIVE_SCOPE ? "" : "checked";
  return `<label class="row"><input type="checkbox" name="scope" value="${escapeHtml(scope)}" ${checked}>
    <span>${escapeHtml(SCOPES[scope]?.says ?? scope)}</span></label>`;
}

function page(title: string, body: string): string {
  return `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title} – Google (stand-in)</title>
<meta name="viewport" content="width=device-width">
<style>
  body { font: 16px/1.5 system-ui, sans-serif; background: #f0f4f9; color: #1f1f1f; margin: 0;
    display: grid; place-items: center; min-height: 100vh }
  main { background: #fff; border-radius: 24px; padding: 32px 40px; width: min(440px, 90vw) }
  h1 { font-weight: 400; margin: 0 } p { margin: 4px 0 20px }
  fieldset { border: 0; padding: 0; margin: 0 0 20px } legend { font-weight: 600; padding: 0 }
  .row { display: flex; gap: 12px; align-items: center; padding: 8px 0; border-bottom: 1px solid #e3e3e3;
    cursor: pointer }
  small { display: block; color: #5f6368 }
  input[type=email] { font: inherit; border: 1px solid #c4c7c5; border-radius: 8px; padding: 6px 10px; width: 260px }
  .buttons { display: flex; justify-content: flex-end; gap: 12px }
  button { font: inherit; border: 0; border-radius: 20px; padding: 8px 24px; background: none;
    color: #0b57d0; cursor: pointer }
  .main { background: #0b57d0; color: #fff }
  footer { color: #5f6368; font-size: 13px; margin-top: 24px }
</style>
<main><h1>${title}</h1>${body}<footer>A local double of Google's sign-in. Nothing leaves this computer.</footer></main></html>`;
}
