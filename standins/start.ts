/** The development start: the application with local doubles of the outside world around it. */
import { spawn } from "node:child_process";
import { join } from "node:path";
import { startOutsideWorld } from "./outside-world";

const core = join(import.meta.dirname, "..", "core", "main.js");

const world = await startOutsideWorld();
const child = spawn(process.execPath, [core, ...process.argv.slice(2)], {
  stdio: "inherit",
  // Settings that name the real services go first.
  env: { ...world.settings, ...process.env },
});
// A key press in the terminal reaches the application by itself; this process outlives it.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => child.kill("SIGTERM"));
child.on("exit", (status) => {
  void world.close().finally(() => process.exit(status ?? 1));
});
