/** How soon the first page of very many transactions is drawn, against that of few, in every order. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { launch, type RunningApp } from "../../journeys/app";
import { wideStatement } from "../../standins/statements/small-statement";
import { drawStatement } from "../../standins/statements/statement-pdf";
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
    await importStatement(app, transactionCount);
    await app.open("/assets/mutual-funds/analytics/recent-transactions");
    await app.page.getByText(`${transactionCount.toLocaleString("en")} transactions`).waitFor();
    return await app.page.evaluate(sortByAll, ROUNDS);
  } finally {
    await app.close();
  }
}

async function importStatement(app: RunningApp, transactionCount: number): Promise<void> {
  const path = join(app.dataFolder, "statement.pdf");
  writeFileSync(path, await drawStatement(wideStatement(SCHEMES, transactionCount), "x1"));
  const file = await app.pick(path);
  const answer = await app.call<{ success: boolean }>("file.processStatement", file, "x1");
  if (!answer.success) throw new Error(`The statement wasn't imported: ${JSON.stringify(answer)}`);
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
