/** Builds the window's pages into `dist/ui`; the core serves them from there. */
import { readdirSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** Fonts, character maps and picture decoders, which the renderer of PDF files loads when one needs them. */
const pdfFiles: Plugin = {
  name: "pdf-files",
  generateBundle() {
    const renderer = dirname(createRequire(import.meta.url).resolve("pdfjs-dist/package.json"));
    for (const folder of ["cmaps", "standard_fonts", "wasm"])
      for (const file of readdirSync(join(renderer, folder)))
        if (!file.endsWith(".wasm"))
          this.emitFile({
            type: "asset",
            fileName: `pdf/${folder}/${file}`,
            source: readFileSync(join(renderer, folder, file)),
          });
  },
};

export default defineConfig({
  root: here("."),
  base: "./",
  publicDir: here("../assets"),
  plugins: [react(), pdfFiles],
  build: {
    outDir: here("../dist/ui"),
    emptyOutDir: true,
    target: "chrome120",
    // The pages may load nothing but files of their own, so nothing is written into them as data.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // In kB before compression; a journey weighs the first page as it is sent.
    chunkSizeWarningLimit: 680,
  },
});
