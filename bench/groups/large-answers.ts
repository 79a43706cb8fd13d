/** How quickly a paper's bytes reach the page, against a plain page that fetches as many from a server here. */
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { launch, openSystemBrowser } from "../../journeys/app";
import { serve } from "../../standins/controls";
import { type Measurement, median } from "../measurement";

const SIZES_MB = [15, 60];
const ROUNDS = 9;

/**
 * For each size, puts one paper into the vault and has the same bytes served over HTTP. The app's
 * page and a plain page then fetch them in turns.
 */
export async function measure(): Promise<Measurement[]> {
  const desk = mkdtempSync(join(tmpdir(), "zelvanti-desk-"));
  const app = await launch({ vault: "new" });
  const browser = await openSystemBrowser();
  // The server looks here at each request, so a new size needs no new server.
  let content: Buffer = Buffer.alloc(0);
  // Any address but /paper gets an empty answer, which is the plain page itself.
  const server = await serve(({ url }, response) => void response.end(url === "/paper" && content));
  try {
    const page = await browser.newPage();
    // The page must come from this server, since the fetch below names only a path.
    await page.goto(server.url);
    const measurements: Measurement[] = [];
    for (const size of SIZES_MB) {
      // Shifting by 20 bits turns megabytes into bytes: 15 becomes 15,728,640.
      content = randomBytes(size << 20);
      const path = join(desk, `Deed of ${size} MB.pdf`);
      writeFileSync(path, content);
      // Added once for each size and not timed; the rounds then read it by its id.
      const { documentId } = await app.call<{ documentId: string }>(
        "documentFolder.addToRoot",
        await app.pick(path),
      );
      const times: number[] = [];
      const floor: number[] = [];
      for (let round = 0; round < ROUNDS; round++) {
        times.push(
          await timeInPage(
            app.page,
            content.length,
            `zelvanti.api.document.getContent("${documentId}").then(({ data }) => data)`,
          ),
        );
        floor.push(
          await timeInPage(
            page,
            content.length,
            `fetch("/paper").then((answer) => answer.arrayBuffer())`,
          ),
        );
      }
      measurements.push({
        name: `a paper of ${size} MB into the page / a plain page's own fetch of it`,
        ratio: median(times) / median(floor),
        aim: 2,
      });
    }
    return measurements;
  } finally {
    // App, browser and server are closed before the folder with the papers is removed.
    await Promise.all([app.close(), browser.close(), server.close()]);
    rmSync(desk, { recursive: true });
  }
}

/**
 * The last argument is source text, pasted into the script that the page runs. It must be an
 * expression for a promise of something with a byteLength.
 */
function timeInPage(page: Page, length: number, bytes: string): Promise<number> {
  // The clock runs inside the page, so the way from here to the page isn't counted. An answer of
  // another length throws, because a shortened one would pass as a quick one.
  return page.evaluate<number>(`(async () => {
    const begun = performance.now();
    const { byteLength } = await ${bytes};
    if (byteLength !== ${length}) throw new Error("Not everything arrived");
    return performance.now() - begun;
  })()`);
}
