/** How soon a long PDF shows its first page, against a PDF that has only one. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { launch } from "../../journeys/app";
import { longStatement } from "../../standins/statements/small-statement";
import { drawStatement } from "../../standins/statements/statement-pdf";
import { type Measurement, median } from "../measurement";

/**
 * Times how long a click on a PDF takes to show a drawn first page, for a statement of 10,000
 * transactions and one of 5, both in the same running app. The two files are written and added
 * before the documents page opens. Rounds then switch between the names, and the medians of the
 * two lists give the single ratio.
 */
const TRANSACTIONS = 10_000;
const ROUNDS = 9;

export async function measure(): Promise<Measurement[]> {
  const app = await launch({ vault: "new" });
  try {
    for (const [name, transactions] of [
      ["long.pdf", TRANSACTIONS],
      ["short.pdf", 5],
    ] as const) {
      const path = join(app.dataFolder, name);
      writeFileSync(path, await drawStatement(longStatement(transactions)));
      await app.call("documentFolder.addToRoot", await app.pick(path));
    }
    await app.open("/vault/documents");
    const { page } = app;
    await page.getByRole("button", { name: "long.pdf", exact: true }).waitFor();
    // The keys serve twice: as the order within a round and as the exact button names to click.
    const times: Record<string, number[]> = { "long.pdf": [], "short.pdf": [] };
    for (let round = 0; round < ROUNDS; round++)
      for (const name of Object.keys(times)) times[name]?.push(await openAndClose(page, name));
    const ratio = median(times["long.pdf"]!) / median(times["short.pdf"]!);
    const name = "first page of a statement of 10,000 transactions / a PDF of one page";
    return [{ name, ratio, aim: 2 }];
  } finally {
    await app.close();
  }
}

/** From the click on the file to its drawn first page. */
async function openAndClose(page: Page, name: string): Promise<number> {
  const file = page.getByRole("button", { name, exact: true });
  const time = await file.evaluate(async (button) => {
    // The clock runs inside the page, so Playwright's own messages to the browser aren't counted.
    // The page is looked at once per frame, which is also the finest step in the result.
    const begun = performance.now();
    (button as HTMLElement).click();
    while (!document.querySelector('[aria-label="Page 1"][aria-busy="false"]'))
      await new Promise(requestAnimationFrame);
    return performance.now() - begun;
  });
  await page.keyboard.press("Escape");
  // Until the dialog is gone, its finished page 1 would still match the query and end the next
  // timing at once.
  await page.getByRole("dialog").waitFor({ state: "detached" });
  return time;
}
