/** Builds programs the way the application itself is built, for tests. */
import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";

export interface BuiltPrograms {
  /** A folder of its own, so that test runs don't share it. */
  folder: string;
  remove(): void;
}

/** By the files that they become, each with the one that it begins with. */
export async function buildPrograms(programs: Record<string, string>): Promise<BuiltPrograms> {
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-program-"));
  symlinkSync(resolve("node_modules"), join(folder, "node_modules"), "junction");
  await build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    // Hundreds of small files, which would take longer to read than all the rest.
    ssr: { noExternal: ["date-fns"] },
    build: {
      ssr: true,
      outDir: folder,
      emptyOutDir: false,
      target: "node20",
      minify: false,
      rolldownOptions: { input: programs, output: { entryFileNames: "[name]" } },
    },
  });
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}
