/** How soon another view of the mutual funds page is drawn, against the bare request behind it. */
import type { Page } from "playwright-core";
import { launch } from "../../journeys/app";
import { importStatement } from "../../journeys/statements";
import { wideStatement } from "../../standins/statements/small-statement";
import { type Measurement, median } from "../measurement";
import { changeView } from "../view-change";

const SCHEMES = 300;
const TRANSACTIONS = 100_000;
const ROUNDS = 7;

/**
 * Imports one large statement, then measures the change of view twice, first with the chart that
 * the page begins with and then with the list.
 */
export async function measure(): Promise<Measurement[]> {
  const app = await launch({ vault: "new" });
  try {
    await importStatement(app, wideStatement(SCHEMES, TRANSACTIONS));
    await app.open("/assets/mutual-funds");
    // The page has to stand in the family view before the first round, since compareViews() starts
    // from there.
    await app.page.getByRole("heading", { name: "Family Accounts (1)" }).waitFor();
    const measurements = [await compareViews(app.page, "chart")];
    await app.page.getByRole("button", { name: "List View" }).click();
    return [...measurements, await compareViews(app.page, "list")];
  } finally {
    await app.close();
  }
}

/**
 * Each round goes to the schemes, back to the family and then asks for the same data without
 * drawing it. It ends in the view in which it began, so it can be called again for the other
 * display.
 */
async function compareViews(page: Page, display: string): Promise<Measurement> {
  const drawn: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    drawn.push(
      await page.evaluate(changeView, ["view by scheme", `Mutual Fund Schemes (${SCHEMES})`]),
    );
    // The way back isn't counted. Without it the next round would find the schemes already drawn.
    await page.evaluate(changeView, ["view by family", "Family Accounts (1)"]);
    bare.push(await page.evaluate(requestView));
  }
  const name = `${SCHEMES} schemes drawn as a ${display} / the bare request for them`;
  return { name, ratio: median(drawn) / median(bare), aim: 2 };
}

/**
 * Runs inside the page, so it can use nothing from this module but types, which are gone by then.
 * Its time is taken by the page's own clock and includes the way to the core and back.
 */
async function requestView(): Promise<number> {
  const { mutualFunds } = (globalThis as unknown as Bridge).zelvanti.api;
  // Fetched before the clock starts, because only the detailed view is to be timed. At least one
  // account must have been imported.
  const [account] = await mutualFunds.getAccountsSummary();
  const begun = performance.now();
  await mutualFunds.getDetailedView({
    selectedAccounts: [account!.identifier],
    viewType: "Scheme",
  });
  return performance.now() - begun;
}

/**
 * Describes just the two calls that requestView() makes; it doesn't check that the page has them.
 */
interface Bridge {
  zelvanti: {
    api: {
      mutualFunds: {
        getAccountsSummary(): Promise<{ identifier: string }[]>;
        getDetailedView(query: object): Promise<unknown>;
      };
    };
  };
}
