// `npm start`: sets the machine up if need be, builds, and opens Zelvanti with its stand-ins.
import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";
import { prepare } from "./prepare.mjs";

prepare();
await import("./build.mjs");
const program = fileURLToPath(new URL("../dist/standins/start.js", import.meta.url));
const child = spawn(process.execPath, [program, ...process.argv.slice(2)], { stdio: "inherit" });
// The application ends in its own good time; until then this process only waits.
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => child.kill(signal));
child.on("exit", (status) => process.exit(status ?? 1));
