/**
 * The library that drives the browser. It is one file of three megabytes, which an `import` would read
 * once more in search of names; `require` makes every start of the application some 0.1 s shorter.
 */
import { createRequire } from "node:module";

const library: typeof import("playwright-core") = createRequire(import.meta.url)("playwright-core");

export const { chromium, errors } = library;
