/** What people do in the portals' windows, with the doubles' login pages. */
import type { Browser, Page } from "playwright-core";
import type { PortalProvider } from "../common/records/portals";

/** The page in this portal's window, if it is open. */
export function pageOfPortal(browser: Browser, provider: PortalProvider): Page | undefined {
  const pages = browser.contexts().flatMap((context) => context.pages());
  const found = pages.find((page) => page.url().includes(`//${provider}.`));
  // Only what hangs meets it, however busy the machine is.
  found?.setDefaultTimeout(120_000);
  return found;
}

const FIELDS = {
  cdsl: ["#UserName", "#tPassword", "#btn-login"],
  nsdl: ['[name="uid"]', "#pass", '[name="B1"]'],
  epfo: ["#username", "#password", "#login"],
} as const;

/** Types as people do. What is left out stays as the window has filled it in. */
export async function signIn(
  page: Page,
  provider: keyof typeof FIELDS,
  login: { user?: string; password?: string },
): Promise<void> {
  const [user, password, button] = FIELDS[provider];
  await page.locator(button).waitFor();
  const type = async (selector: string, text?: string) => {
    const field = page.locator(selector);
    // The form may be there before the window has filled it in.
    if (text === undefined) while (!(await field.inputValue())) await page.waitForTimeout(50);
    else {
      await field.fill("");
      await field.pressSequentially(text);
    }
  };
  await type(user, login.user);
  await type(password, login.password);
  // A test may hold what the portal loads next.
  const options = { noWaitAfter: true };
  await page.locator(button).click(options);
  if (provider === "epfo") return;
  await page.locator("#otp").fill("123456");
  await page.locator("#otp").press("Enter", options);
}
