/** Builds a program that tests start and kill, the way the application itself is built. */
import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { afterAll } from "vitest";

const folders: string[] = [];
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

/** Answers the built file. It lies in a folder of its own, so that test runs don't share it. */
export async function buildTestProgram(entry: string): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-program-"));
  folders.push(folder);
  symlinkSync(resolve("node_modules"), join(folder, "node_modules"), "junction");
  await build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    build: {
      ssr: entry,
      outDir: folder,
      emptyOutDir: false,
      target: "node20",
      minify: false,
      rolldownOptions: { output: { entryFileNames: "program.mjs" } },
    },
  });
  return join(folder, "program.mjs");
}
