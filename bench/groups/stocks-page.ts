/** How soon another view of the stocks page is drawn, against the bare request behind it. */
import type { Page } from "playwright-core";
import type { DematRequests, StockViews } from "../../common/records/stocks";
import { launch } from "../../journeys/app";
import { share } from "../../standins/data-service/catalogue";
import { cdslCapture } from "../../standins/portals/captures";
import { type Measurement, median } from "../measurement";
import { changeView } from "../view-change";

/**
 * Times switching between the two views of the stocks page in the running app, and the request for
 * the same data made directly from that page. Prices for 1,000 securities are put in the data
 * service first, then a capture of 20 accounts is saved, and only then does the page open. Each
 * round draws and requests one view, then the other, and each view gets a ratio of medians.
 */
const ACCOUNTS = 20;
const HOLDINGS = 500;
const ROUNDS = 15;

export async function measure(): Promise<Measurement[]> {
  const app = await launch({ vault: "new" });
  try {
    for (let number = 0; number < 2 * HOLDINGS; number++)
      app.world.dataService.addStock(
        share(isinOf(number), 100.05 + number, 99.9 + number, `Company ${number} Limited`),
      );
    const { outcome, error } = await app.emitCapture("cdsl-payload-ready", manyAccounts());
    if (outcome !== "saved") throw new Error(`The accounts weren't saved: ${outcome} ${error}`);
    await app.open("/assets/stocks");
    // This heading belongs to the holdings view, so the page starts there. The views below must
    // therefore begin with the other one, or the first click would change nothing.
    await app.page.getByRole("heading", { name: `Holdings (${2 * HOLDINGS})` }).waitFor();
    return await compareViews(app.page);
  } finally {
    await app.close();
  }
}

async function compareViews(page: Page): Promise<Measurement[]> {
  const views = [
    { view: "DPAccount", button: "view by demat account", heading: `Demat Accounts (${ACCOUNTS})` },
    { view: "Stock", button: "view by holdings", heading: `Holdings (${2 * HOLDINGS})` },
  ] as const;
  const times = views.map((view) => ({ ...view, drawn: [] as number[], bare: [] as number[] }));
  for (let round = 0; round < ROUNDS; round++)
    for (const { view, button, heading, drawn, bare } of times) {
      // Playwright sends the function to the page as source text, so `requestView` can't use
      // constants or imports of this module. `Bridge` is only a type and is gone by then.
      drawn.push(await page.evaluate(changeView, [button, heading]));
      bare.push(await page.evaluate(requestView, view));
    }
  return times.map(({ heading, drawn, bare }) => ({
    name: `${heading} drawn / the bare request for them`,
    ratio: median(drawn) / median(bare),
    aim: 2,
  }));
}

async function requestView(viewType: keyof StockViews): Promise<number> {
  const { demat } = (globalThis as unknown as Bridge).zelvanti.api;
  // The account ids are fetched before the clock starts, so only the detailed request counts.
  const dpIds = (await demat.getAccountsSummary()).flatMap(({ dpIds }) => dpIds);
  const begun = performance.now();
  await demat.getStockDetailedView({ dpIds, viewType });
  return performance.now() - begun;
}

interface Bridge {
  zelvanti: { api: { demat: DematRequests } };
}

/**
 * Number 7 becomes INE000701001. Four digits are enough for the numbers 0 to 999.
 */
const isinOf = (number: number) => `INE${String(number).padStart(4, "0")}01001`;

/** Every second security lies in every second account. */
function manyAccounts() {
  // Even accounts hold securities 0, 2 up to 998 and odd ones 1, 3 up to 999. Together they cover
  // all 1,000, the count that the holdings heading is awaited with. Adding 10 keeps every account
  // number equally long, with endings from 10 to 29.
  const accounts = Array.from({ length: ACCOUNTS }, (_, account) => {
    const units = Array.from({ length: HOLDINGS }, (_, index) => [
      isinOf(2 * index + (account % 2)),
      1 + ((index * 13) % 90),
    ]);
    return [`12000000000000${10 + account}`, Object.fromEntries(units)];
  });
  return cdslCapture({ loginId: "ravi01", password: "Neem-7" }, Object.fromEntries(accounts));
}
