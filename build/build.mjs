// Builds everything into `dist`: the pages, the core, the stand-ins with their start, and the two
// scripts that run in the window before its pages do.
import { fileURLToPath } from "node:url";
import { build } from "vite";

const root = fileURLToPath(new URL("..", import.meta.url));

/** Programs that run on Node.js. */
const PROGRAMS = {
  "core/main": "core/main.ts",
  "standins/start": "standins/start.ts",
  "standins/computer": "standins/computer/program.ts",
  "standins/sample": "standins/statements/make-samples.ts",
  "bench/run": "bench/run.ts",
};

/** @param {string} entry @param {string} file */
const pageScript = (entry, file) =>
  build({
    root,
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: {
      outDir: "dist",
      emptyOutDir: false,
      target: "chrome120",
      minify: false,
      lib: { entry, formats: ["iife"], name: "zelvantiScript", fileName: () => file },
    },
  });

const programs = () =>
  build({
    root,
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: {
      ssr: true,
      outDir: "dist",
      emptyOutDir: false,
      target: "node20",
      minify: false,
      sourcemap: true,
      rolldownOptions: { input: PROGRAMS, output: { entryFileNames: "[name].js" } },
    },
  });

const pages = () =>
  build({
    configFile: fileURLToPath(new URL("../ui/vite.config.ts", import.meta.url)),
    logLevel: "warn",
  });

await Promise.all([
  pages(),
  programs(),
  pageScript("core/platform/browser/page-transport.ts", "platform/page-transport.js"),
  pageScript("ui/shell/bridge/main.ts", "bridge/bridge.js"),
]);
