// `npm run bench`: builds and measures.
import { spawnSync } from "node:child_process";
import { fileURLToPath } from "node:url";
import { prepare } from "./prepare.mjs";

prepare();
await import("./build.mjs");
const program = fileURLToPath(new URL("../dist/bench/run.js", import.meta.url));
const run = spawnSync(process.execPath, [program, ...process.argv.slice(2)], { stdio: "inherit" });
process.exit(run.status ?? 1);
