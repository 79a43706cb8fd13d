/**
 * What was meant for the person's ordinary browser. On macOS an opened link, or a click on the browser's
 * icon, reaches any running instance of that browser, and this may be the one that shows our window.
 */
import type { BrowserContext } from "playwright-core";
import { PAGES_ORIGIN } from "../../../common/pages";
import { openWithSystem } from "../files";
import { findBrowser } from "./find-browser.mjs";

const EMPTY_PAGE = /^(chrome|edge):\/\/new-?tab/;

/**
 * Closes each such page as soon as there is one, and opens it in the ordinary browser. A page that one of
 * ours opened is told apart by its opener, or by having no address yet.
 */
export async function passOnPages(context: BrowserContext): Promise<void> {
  const [first] = context.pages();
  const browser = context.browser();
  if (!first || !browser) return;
  const page = await context.newCDPSession(first);
  const { browserContextId } = (await page.send("Target.getTargetInfo")).targetInfo;
  await page.detach();
  const session = await browser.newBrowserCDPSession();
  session.on("Target.targetCreated", ({ targetInfo: { type, targetId, url, ...from } }) => {
    // Portals' windows have a context of their own.
    if (type !== "page" || from.openerId || from.browserContextId !== browserContextId) return;
    // Files as well: a saved page is opened like a link.
    const isAddress = /^(https?|file):/i.test(url) && !url.startsWith(PAGES_ORIGIN);
    if (!isAddress && !EMPTY_PAGE.test(url)) return;
    void session.send("Target.closeTarget", { targetId }).catch(() => {});
    void openOrdinaryBrowser(isAddress ? [url] : []);
  });
  await session.send("Target.setDiscoverTargets", { discover: true });
}

/** Without our profile the program hands over to the ordinary instance, or becomes it. */
async function openOrdinaryBrowser(args: string[]): Promise<void> {
  const program = findBrowser();
  if (program) await openWithSystem({ program, args, isStatusTrue: false });
}
