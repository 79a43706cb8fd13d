/** How quickly a large answer reaches the page, against the page fetching the same bytes. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { PAGES_ORIGIN } from "../../common/pages";
import { createBrowserPlatform } from "../../core/platform/browser/browser-platform";
import { type Measurement, median } from "../measurement";

const SIZE = 20 * 1024 * 1024;
const ROUNDS = 9;

/** The platform's own way to the core, without the bridge above it. */
const BRIDGE = "globalThis.transport = globalThis.__zelvantiTransport;";

/** Taken in turns, so that a busy machine slows both alike. */
const PAGE_SCRIPT = `(async () => {
  const time = async (run) => {
    const begun = performance.now();
    const { byteLength } = await run();
    if (byteLength !== ${SIZE}) throw new Error("Not everything arrived");
    return performance.now() - begun;
  };
  const answers = [];
  const fetches = [];
  for (let round = 0; round < ${ROUNDS}; round++) {
    fetches.push(await time(async () => (await fetch("/large")).arrayBuffer()));
    answers.push(await time(() => transport.request("large", [])));
  }
  transport.send("measured", [answers, fetches]);
})()`;

export async function measure(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-bench-"));
  process.env.ZELVANTI_DATA_FOLDER = folder;
  const bridgeScript = join(folder, "bridge.js");
  writeFileSync(bridgeScript, BRIDGE);

  const { windows } = createBrowserPlatform(resolve("dist"), () => {});
  const large = new Uint8Array(SIZE).fill(7);
  const files: Record<string, [type: string, body: string | Buffer]> = {
    "/index.html": ["text/html", `<!doctype html><script src="page.js"></script>`],
    "/page.js": ["text/javascript", PAGE_SCRIPT],
    "/large": ["application/octet-stream", Buffer.from(large)],
  };
  windows.servePages(async (url) => {
    const [type, body] = files[new URL(url).pathname] ?? ["text/plain", ""];
    return { status: 200, headers: { "Content-Type": type }, body };
  });
  windows.onRequest(async () => large);
  const measured = new Promise<number[][]>((done) => {
    windows.onMessage((_channel, args) => done(args as number[][]));
  });
  const size = { width: 1024, height: 720 };
  const window = await windows.open({
    ...size,
    minWidth: size.width,
    minHeight: size.height,
    maxWidth: size.width,
    maxHeight: size.height,
    icon: null,
    bridgeScript,
    startArguments: [],
  });
  await window.load(`${PAGES_ORIGIN}/index.html`);
  const [answers = [], fetches = []] = await measured;
  await window.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  const ratio = median(answers) / median(fetches);
  return [{ name: "answer of 20 MB / the page's own fetch of it", ratio, aim: 1.5 }];
}
