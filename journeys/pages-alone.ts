/** Pages without the application around them: the samples, and small ones made for a single test. */
import type { Page } from "playwright-core";
import { build, type Rollup } from "vite";
import { serveSamples } from "../standins/samples/server";
import { openSystemBrowser } from "./app";

export interface SamplesPage {
  page: Page;
  /** As it was when it opened. */
  startAnew(): Promise<unknown>;
  close(): Promise<void>;
}

export async function openSamples(): Promise<SamplesPage> {
  const server = await serveSamples(process.cwd());
  const browser = await openSystemBrowser();
  const page = await browser.newPage();
  await page.goto(server.url);
  return {
    page,
    startAnew: () => page.goto(`${server.url}/index.html`),
    async close() {
      await browser.close();
      await server.close();
    },
  };
}

/** A page as one script, for `addScriptTag`. */
export async function buildPage(entry: string): Promise<string> {
  const bundles = await build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    define: { "process.env.NODE_ENV": '"development"' },
    build: { write: false, lib: { entry, formats: ["iife"], name: "page" } },
  });
  return (bundles as Rollup.RollupOutput[])[0]!.output[0].code;
}
