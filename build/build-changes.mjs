// Builds, unless `dist` was made from the very same files: for whoever only wants to see the application.
// Tests and measurements always build.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { fingerprint, MADE_FROM } from "./fingerprint.mjs";

const note = join(fileURLToPath(new URL("../dist", import.meta.url)), MADE_FROM);
const isCurrent = existsSync(note) && readFileSync(note, "utf8") === fingerprint();
if (!isCurrent) await import("./build.mjs");
