/** Builds the window's pages into `dist/ui`; the core serves them from there. */
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  root: here("."),
  base: "./",
  publicDir: here("../assets"),
  plugins: [react()],
  build: {
    outDir: here("../dist/ui"),
    emptyOutDir: true,
    target: "chrome120",
    // The pages may load nothing but files of their own, so nothing is written into them as data.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // In kB before compression; a journey weighs the first page as it is sent.
    chunkSizeWarningLimit: 650,
  },
});
