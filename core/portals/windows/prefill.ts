/** Fills a portal's login form in with what is stored, so that only the one-time password is left to type. */
import { platform } from "../../platform/platform";
import type { PortalPrefill, PortalProviderConfig, PrefillStep } from "../providers/provider";
import { dumpPortalDom } from "./page-dumps";
import type { PortalPage } from "./portal-page";

/**
 * An empty password is one to be typed, so the cursor waits in its field. Every failure ends it without a
 * word: people can type as always.
 */
export async function runPrefill(
  page: PortalPage,
  config: PortalProviderConfig,
  { values, loginMode }: PortalPrefill,
): Promise<void> {
  const { prefill, otpSelector, credentialCapture } = config;
  const { clock } = platform();
  const selectors = prefill.fields ?? credentialCapture.fields;
  const fields: [selector: string, value: string][] = [];
  for (const [name, selector] of Object.entries(selectors)) {
    const value = values[name];
    if (value) fields.push([selector, value]);
  }
  // A slow page can be used long before it has loaded.
  const isTaken = () =>
    page.run(
      hasTypedField,
      fields.map(([selector]) => selector),
    );
  if (otpSelector && (await page.has(otpSelector))) return;
  if (await isTaken()) return;
  const mode = loginMode && config.loginModes?.[loginMode];
  if (mode) {
    await page.run(choose, mode.choice);
    await clock.sleep(400);
  }
  const isThere = await page.waitForSelector(mode?.field ?? prefill.waitForSelector, {
    timeoutMs: prefill.waitTimeoutMs,
    pollIntervalMs: prefill.waitPollIntervalMs,
  });
  if (!isThere) return;
  await dumpPortalDom(page, config, "form-ready");
  for (const step of prefill.steps ?? []) {
    await takeStep(page, step);
    await clock.sleep(step.delayAfterMs);
  }
  if (await isTaken()) return;
  const { source, flags } = config.loginPage;
  await page.run(fillIn, fields, source, flags);
  const isPasswordAskedFor = values.password === "" && loginMode !== "pan";
  const focus = (isPasswordAskedFor && selectors.password) || (mode?.field ?? prefill.focus);
  if (focus) await page.run(focusOn, focus);
}

/** The choice may show a little late; without it the form is filled in all the same. */
async function takeStep(page: PortalPage, step: PrefillStep): Promise<void> {
  const [selector, label] =
    "click" in step ? [step.click, ""] : ["mat-radio-button", step.clickRadioByLabel];
  for (let attempt = 1; attempt <= 6; attempt++) {
    if (await page.run(findRadio, selector, label, false)) {
      await platform().clock.sleep(200);
      return void (await page.run(findRadio, selector, label, true));
    }
    await platform().clock.sleep(500);
  }
}

// --- in the page ---------------------------------------------------------------------------------

function choose(selector: string): void {
  const element = document.querySelector<HTMLElement>(selector);
  element?.click();
  element?.dispatchEvent(new Event("change", { bubbles: true }));
}

/** Answers whether it is there; clicks it only when told to. */
function findRadio(selector: string, label: string, isToBeChosen: boolean): boolean {
  const wanted = label.toLowerCase();
  const labelled = [...document.querySelectorAll(selector)].find((element) =>
    element.textContent?.toLowerCase().includes(wanted),
  );
  const radio = labelled?.querySelector<HTMLInputElement>('input[type="radio"]');
  if (!radio || !isToBeChosen) return Boolean(radio);
  radio.click();
  return radio.dispatchEvent(new Event("change", { bubbles: true }));
}

/** The values are secrets: they go into the login page or nowhere. */
function fillIn(fields: [string, string][], loginPage: string, flags: string): void {
  if (!new RegExp(loginPage, flags).test(location.href)) return;
  for (const [selector, value] of fields) {
    const field = document.querySelector<HTMLInputElement>(selector);
    if (!field) continue;
    Object.assign(field, { value, filledIn: value });
    for (const name of ["input", "change"]) field.dispatchEvent(new Event(name, { bubbles: true }));
  }
}

function hasTypedField(selectors: string[]): boolean {
  return selectors.some((selector) => "isTyped" in (document.querySelector(selector) ?? {}));
}

/** Not away from where somebody is typing, nor back to what is typed already. */
function focusOn(selector: string): void {
  const field = document.querySelector<HTMLElement>(selector);
  if ([document.activeElement, field].some((each) => each && "isTyped" in each)) return;
  field?.focus();
}
