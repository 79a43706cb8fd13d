/** The development start: the application with local doubles of the outside world around it. */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { userDataFolder } from "../core/platform/computer";
import { withoutCrashReports } from "../core/platform/crash-reports";
import { withoutDebugger } from "../core/platform/debugger";
import { loadSettingsFile } from "../core/platform/settings";
import { outliveTerminal } from "../core/platform/terminal";
import { startOutsideWorld } from "./outside-world";
import { serveSamples } from "./samples/server";
import { takeInstalledVersion } from "./updates/installed";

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
// Only an installed build looks for it, also a played one.
world.updates.offer("1.1.0");
const [program, args] = withoutCrashReports(
  process.execPath,
  withoutDebugger(core, ...process.argv.slice(2)),
);
let child = open();
// This process outlives the application, which ends in its own good time. On Windows a signal has
// reached both already, and handing it on would end the application at once.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
  process.on(signal, () => process.platform !== "win32" && child.kill(signal));
outliveTerminal();

function open(settings: Record<string, string> = {}): ChildProcess {
  const opened = spawn(program, args, {
    stdio: "inherit",
    // The log has its file. Settings that are there already go first: they may name the real services.
    env: { ZELVANTI_PRINT_LOG: "0", ...world.settings, ...process.env, ...settings },
  });
  opened.on("exit", (status) => {
    const version = takeInstalledVersion(dataFolder);
    if (version) child = open({ ZELVANTI_VERSION: version });
    else
      void Promise.all([world.close(), samples.close()]).finally(() => process.exit(status ?? 1));
  });
  return opened;
}
