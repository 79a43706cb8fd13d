/** Reading a long list of holdings from a portal's page against a script that does nothing else. */
import { chromium } from "playwright-core";
import { findBrowser } from "../../core/platform/browser/find-browser.mjs";
import { openPortalWindow } from "../../core/platform/browser/portal-window";
import { holdingsIn, readScreen } from "../../core/portals/providers/nsdl";
import { PortalPage } from "../../core/portals/windows/portal-page";
import { serve } from "../../standins/controls";
import { nsdlCapture } from "../../standins/portals/captures";
import { NsdlSite } from "../../standins/portals/nsdl-site";
import { compare, type Measurement } from "../measurement";

const HOLDINGS = 2000;

/**
 * Serves a made-up page of holdings, opens it in a real browser window and has two scripts read it
 * there: the provider's own and one that only collects the cells' texts.
 */
export async function measure(): Promise<Measurement[]> {
  const server = await serve((_request, response) => {
    response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(holdingsPage());
  });
  // Chromium won't start as root with its sandbox on, so it is turned off for user 0 only. Where
  // getuid doesn't exist, as on Windows, the comparison is with undefined and the sandbox stays
  // on.
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    chromiumSandbox: process.getuid?.() !== 0,
  });
  const size = { width: 960, height: 720 };
  const window = await openPortalWindow(browser, { url: server.url, title: "", ...size }, null);
  // Neither script may run before the page has loaded.
  await new Promise<void>((resolve) => window.on("page-loaded", () => resolve()));
  const page = new PortalPage(window, server.url);
  try {
    // The first side also checks the count, since a reading that missed holdings would seem quick.
    return [
      {
        name: `${HOLDINGS} holdings at NSDL / a script that answers their cells' texts`,
        ratio: await compare(
          async () => {
            const found = holdingsIn(await page.run(readScreen))?.length;
            if (found !== HOLDINGS) throw new Error(`Found ${found} holdings`);
          },
          async () => void (await page.run(readCells)),
        ),
        aim: 4,
      },
    ];
  } finally {
    // The browser goes first, so no page is still connected when the server closes.
    await browser.close();
    await server.close();
  }
}

/**
 * Asks the double for its page directly, without a login or a request over the network. The user
 * in the capture and the one in the visit are the same.
 */
function holdingsPage(): string {
  const site = new NsdlSite();
  // Pairs of a twelve-character code and a number of units: index 7 gives INE000000007 with 7.5.
  // The half keeps the first holding from having no units. The pairs become an object below, so
  // the codes must differ.
  const units = Array.from({ length: HOLDINGS }, (_, index) => [
    `INE${String(index).padStart(9, "0")}`,
    index + 0.5,
  ]);
  site.shows = nsdlCapture({ loginId: "sita01" }, "IN30051312345678", Object.fromEntries(units));
  const query = new URLSearchParams("SCREEN=2601");
  const path = "/secureweb/accesscontroller.do";
  const visit = { path, query, form: new URLSearchParams(), visitor: { user: "sita01" } };
  return String(site.answer(visit));
}

/**
 * Runs inside the page and touches every cell once, without making sense of it.
 */
const readCells = () => [...document.querySelectorAll("td")].map((cell) => cell.textContent);
