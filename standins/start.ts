/** The development start: the application with local doubles of the outside world around it. */
import { spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { userDataFolder } from "../core/platform/computer";
import { loadSettingsFile } from "../core/platform/settings";
import { startOutsideWorld } from "./outside-world";

const applicationFolder = join(import.meta.dirname, "..");
const core = join(applicationFolder, "core", "main.js");

loadSettingsFile(applicationFolder);
const dataFolder = userDataFolder();
mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
const world = await startOutsideWorld({ keepIn: join(dataFolder, "google-double.bin") });
const child = spawn(process.execPath, [core, ...process.argv.slice(2)], {
  stdio: "inherit",
  // Settings that name the real services go first.
  env: { ...world.settings, ...process.env },
});
// This process outlives the application, which ends in its own good time.
for (const signal of ["SIGINT", "SIGTERM"] as const) process.on(signal, () => child.kill(signal));
child.on("exit", (status) => {
  void world.close().finally(() => process.exit(status ?? 1));
});
