// Builds, unless `dist` was made from the very same files: for whoever only wants to see the application.
// Tests and measurements always build.
import { fileURLToPath } from "node:url";
import { isCurrent } from "./fingerprint.mjs";

if (!isCurrent(fileURLToPath(new URL("../dist", import.meta.url)))) await import("./build.mjs");
