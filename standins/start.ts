/** The development start: the application with local doubles of the outside world around it. */
import { spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { userDataFolder } from "../core/platform/computer";
import { withoutCrashReports } from "../core/platform/crash-reports";
import { loadSettingsFile } from "../core/platform/settings";
import { outliveTerminal } from "../core/platform/terminal";
import { startOutsideWorld } from "./outside-world";
import { serveSamples } from "./samples/server";

const applicationFolder = join(import.meta.dirname, "..");
const core = join(applicationFolder, "core", "main.js");

loadSettingsFile(applicationFolder);
const dataFolder = userDataFolder();
try {
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
} catch {} // The application itself says what is wrong there.
const samples = await serveSamples(join(applicationFolder, ".."));
console.log(`Samples of all controls: ${samples.url}`);
const world = await startOutsideWorld({ keepIn: join(dataFolder, "google-double.bin") });
const [program, args] = withoutCrashReports(process.execPath, [core, ...process.argv.slice(2)]);
const child = spawn(program, args, {
  stdio: "inherit",
  // The log has its file. Settings that are there already go first: they may name the real services.
  env: { ZELVANTI_PRINT_LOG: "0", ...world.settings, ...process.env },
});
// This process outlives the application, which ends in its own good time. On Windows a signal has
// reached both already, and handing it on would end the application at once.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
  process.on(signal, () => process.platform !== "win32" && child.kill(signal));
outliveTerminal();
child.on("exit", (status) => {
  void Promise.all([world.close(), samples.close()]).finally(() => process.exit(status ?? 1));
});
