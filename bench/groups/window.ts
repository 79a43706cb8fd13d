/** How quickly the window is there, and how quickly it gets an answer from the core. */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { findBrowser } from "../../core/platform/browser/find-browser.mjs";
import { launch } from "../../journeys/app";
import { startOutsideWorld } from "../../standins/outside-world";
import { type Measurement, median } from "../measurement";

/**
 * Compares the app with a bare browser window in two ways: time until the largest content is
 * painted, and time for one small request from the page. Each of five rounds starts the bare
 * window first, in a child process that reports its figures as JSON, and then the app. A request's
 * time is the mean of the last 1,800 out of 2,000, which leaves out the first 200 as a warm-up.
 * The ratios use the medians over the rounds.
 */
const STARTS = 5;
const REQUESTS = 2000;

/** When the page's largest content was painted, in milliseconds since 1970. */
const WHEN_PAINTED = `new Promise((resolve) => {
  new PerformanceObserver((list) => {
    const last = list.getEntries().at(-1);
    setTimeout(() => resolve(performance.timeOrigin + last.startTime), 500);
  }).observe({ type: "largest-contentful-paint", buffered: true });
})`;

/** One small request after another; answers the middle time of one. */
const timeRequests = (call: string) => `(async () => {
  const times = [];
  for (let request = 0; request < ${REQUESTS}; request++) {
    const begun = performance.now();
    await ${call};
    times.push(performance.now() - begun);
  }
  return times.slice(${REQUESTS / 10}).reduce((sum, time) => sum + time) / (${REQUESTS * 0.9});
})()`;

export async function measure(): Promise<Measurement[]> {
  // Started once, before any clock, so that its own start counts for no round.
  const world = await startOutsideWorld();
  const starts: number[] = [];
  const bareStarts: number[] = [];
  const requests: number[] = [];
  const bareRequests: number[] = [];
  for (let round = 0; round < STARTS; round++) {
    const bare = await bareWindow();
    bareStarts.push(bare.start);
    bareRequests.push(bare.request);

    // `Date.now` fits here because the page answers with its time origin plus the paint time, also
    // in milliseconds since 1970. The half second that the page waits before answering isn't part
    // of that figure.
    const begun = Date.now();
    const app = await launch({ world });
    starts.push((await app.page.evaluate<number>(WHEN_PAINTED)) - begun);
    requests.push(await app.page.evaluate<number>(timeRequests("zelvanti.api.app.getVersion()")));
    await app.close();
  }
  await world.close();
  return [
    {
      name: "start to first page / bare page in the same browser",
      ratio: median(starts) / median(bareStarts),
      aim: 1.5,
    },
    {
      name: "small request / bare exposed function",
      ratio: median(requests) / median(bareRequests),
      aim: 1.3,
    },
  ];
}

/** The floor: a process that does nothing but open a plain page in a window of its own. */
async function bareWindow(): Promise<{ start: number; request: number }> {
  // Taken before the spawn, so the start of the child process counts too.
  const begun = Date.now();
  // Runs this same program again with a flag. Standard output is piped to carry the result, while
  // errors go straight to the parent's own.
  const child = spawn(process.execPath, [process.argv[1] as string, "--bare-window"], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  let output = "";
  child.stdout.on("data", (part) => {
    output += part;
  });
  // `close` comes after the output has ended, so the JSON is complete by then. A child that
  // printed nothing makes `JSON.parse` throw.
  await new Promise((resolve) => child.once("close", resolve));
  const { painted, request } = JSON.parse(output);
  return { start: painted - begun, request };
}

/** What the child process of `bareWindow` runs. */
export async function openBareWindow(): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), "zelvanti-bare-"));
  // Chromium doesn't start with its sandbox as root, so user id 0 goes without. Windows has no
  // `getuid`, and the undefined result keeps the sandbox on.
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser() ?? undefined,
    chromiumSandbox: process.getuid?.() !== 0,
    viewport: null,
  });
  const page = context.pages()[0] ?? (await context.newPage());
  // A call to `ask` goes from the page to this process and back, which makes it the least that a
  // request to a core outside the page can cost.
  await page.exposeFunction("ask", () => "1.0.0");
  await page.goto("data:text/html,<h1>Zelvanti</h1>");
  const painted = await page.evaluate<number>(WHEN_PAINTED);
  const request = await page.evaluate<number>(timeRequests("ask()"));
  // The parent parses all of standard output, so nothing else may be printed there.
  process.stdout.write(JSON.stringify({ painted, request }));
  await context.close();
  // Only after the context has closed, as the browser uses the profile until then.
  rmSync(profile, { recursive: true, force: true });
}
