/**
 * Serves a page that shows the shared controls of the window in every state, without a core behind
 * them. Loading it builds it, so it shows the controls as their files are now; `/index.html` is the
 * last build once more.
 */
import { extname, join } from "node:path";
import type { Rollup } from "vite";
import { viteFolder } from "../../build/vite-folder.mjs";
import { type RunningServer, serve } from "../controls";

const CONTENT_TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".woff2": "font/woff2",
};

/** `root` is the folder of the project's sources. */
export function serveSamples(root: string): Promise<RunningServer> {
  let files = new Map<string, string | Uint8Array>();
  const folder = join(viteFolder(root), "standins", "samples");
  return serve(async ({ url = "/" }, response) => {
    if (url === "/") files = await build(folder);
    const path = url === "/" ? "index.html" : url.slice(1);
    const file = files.get(path);
    if (file === undefined) return void response.writeHead(404).end();
    response.writeHead(200, { "Content-Type": CONTENT_TYPES[extname(path)] ?? "" }).end(file);
  });
}

async function build(folder: string) {
  const vite = await import("vite");
  const { output } = (await vite.build({
    configFile: false,
    root: folder,
    resolve: { preserveSymlinks: true },
    base: "./",
    logLevel: "error",
    publicDir: false,
    define: { "process.env.NODE_ENV": '"development"' },
    build: { write: false, minify: false, target: "chrome120", assetsInlineLimit: 0 },
  })) as Rollup.RollupOutput;
  return new Map(
    output.map((file) => [file.fileName, file.type === "chunk" ? file.code : file.source]),
  );
}
