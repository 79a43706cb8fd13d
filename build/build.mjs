// Builds everything into `dist`: the pages, the core, the stand-ins with their start, and the two
// scripts that run in the window before its pages do.
import { mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "vite";
import { fingerprint, noteBuild } from "./fingerprint.mjs";
import { putInPlace } from "./put-in-place.mjs";
import { viteFolder } from "./vite-folder.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
// Built aside and put in place as a whole, so that nothing ever starts from half a build.
const outDir = mkdtempSync(join(root, ".build-"));
process.on("exit", () => rmSync(outDir, { recursive: true, force: true }));

const sources = viteFolder(root);
const resolve = { preserveSymlinks: true };

/** Programs that run on Node.js. */
const PROGRAMS = {
  "core/main": "core/main.ts",
  "core/image-thread": "core/store/image-thread-program.ts",
  "core/statement-thread": "core/funds/statements/statement-thread-program.ts",
  "standins/start": "standins/start.ts",
  "journeys/household": "journeys/open-household.ts",
  "standins/computer": "standins/computer/program.ts",
  "standins/sample": "standins/statements/make-samples.ts",
  "bench/run": "bench/run.ts",
};

/** @param {string} entry @param {string} file */
const pageScript = (entry, file) =>
  build({
    root: sources,
    resolve,
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: {
      outDir,
      emptyOutDir: false,
      target: "chrome120",
      minify: false,
      lib: { entry, formats: ["iife"], name: "zelvantiScript", fileName: () => file },
    },
  });

const programs = () =>
  build({
    root: sources,
    resolve,
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    ssr: { noExternal: ["date-fns"] },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: false,
      target: "node20",
      minify: false,
      sourcemap: true,
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: { input: PROGRAMS, output: { entryFileNames: "[name].js" } },
    },
  });

const pages = () =>
  build({
    root: join(sources, "ui"),
    publicDir: join(sources, "assets"),
    resolve,
    configFile: join(sources, "ui", "vite.config.ts"),
    logLevel: "warn",
    build: { outDir: join(outDir, "ui") },
  });

// Taken before anything is read: a file that changes meanwhile is built the next time.
const madeFrom = fingerprint();
await Promise.all([
  pages(),
  programs(),
  pageScript("core/platform/browser/page-transport.ts", "platform/page-transport.js"),
  pageScript("ui/shell/bridge/main.ts", "bridge/bridge.js"),
]);

noteBuild(outDir, madeFrom);
putInPlace(outDir, join(root, "dist"));
