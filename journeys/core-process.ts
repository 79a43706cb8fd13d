/** Starts the built core. That takes a while, so one can get ready while a test does something else. */
import { type ChildProcess, spawn } from "node:child_process";
import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { withoutDebugger } from "../core/platform/debugger";

/** Tests and measurements both run in the project's folder. */
export const PROGRAM = resolve("dist", "core", "main.js");
const WAITING = pathToFileURL(resolve("journeys", "wait-for-settings.mjs")).href;

let ready: ChildProcess | null = null;

/** The next start is quicker then. */
export function warmUp(): void {
  ready ??= spawnWaiting();
}

export function startCore(settings: Record<string, string>): ChildProcess {
  const core = ready ?? spawnWaiting();
  ready = null;
  core.send(settings);
  return core;
}

/** As Ctrl+C does at its terminal. Windows has no signals: one from outside ends a process on the spot. */
export function interrupt(core: ChildProcess): void {
  if (process.platform === "win32") core.send("SIGINT", () => {});
  else core.kill("SIGINT");
}

function spawnWaiting(): ChildProcess {
  // Of our own settings only the browser belongs to the machine.
  const own = Object.entries(process.env).filter(
    ([name]) => name === "ZELVANTI_BROWSER" || !name.startsWith("ZELVANTI_"),
  );
  return spawn(process.execPath, withoutDebugger("--import", WAITING, PROGRAM), {
    env: Object.fromEntries(own),
    stdio: ["ignore", "pipe", "pipe", "ipc"],
    serialization: "advanced",
  });
}
