/** How soon the first page of very many transactions is drawn, against that of few, in every order. */
import { launch } from "../../journeys/app";
import { importStatement } from "../../journeys/statements";
import { wideStatement } from "../../standins/statements/small-statement";
import { type Measurement, median } from "../measurement";

const SCHEMES = 100;
const FEW = 1000;
const MANY = 100_000;
const ROUNDS = 9;

export async function measure(): Promise<Measurement[]> {
  const few = await timesOf(FEW);
  const many = await timesOf(MANY);
  return Object.entries(many).map(([column, times]) => ({
    name: `first of 100,000 transactions by "${column}" drawn / first of 1,000`,
    ratio: median(times) / median(few[column]!),
    aim: 3,
  }));
}

/** Of every column, how long it took to sort by it. */
async function timesOf(transactionCount: number): Promise<Record<string, number[]>> {
  const app = await launch({ vault: "new" });
  try {
    await importStatement(app, wideStatement(SCHEMES, transactionCount));
    await app.open("/assets/mutual-funds/analytics/recent-transactions");
    await app.page.getByText(`${transactionCount.toLocaleString("en")} transactions`).waitFor();
    return await app.page.evaluate(sortByAll, ROUNDS);
  } finally {
    await app.close();
  }
}

/** From each click to the moment at which the new page has been painted. */
async function sortByAll(rounds: number): Promise<Record<string, number[]>> {
  const times: Record<string, number[]> = {};
  for (let round = 0; round < rounds; round++)
    for (const head of document.querySelectorAll("th")) {
      const begun = performance.now();
      head.click();
      do await new Promise(requestAnimationFrame);
      while (head.closest("[aria-busy=true]"));
      await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
      times[head.textContent] = [...(times[head.textContent] ?? []), performance.now() - begun];
    }
  return times;
}
