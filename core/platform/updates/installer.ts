/** Hands a checked package to the program that installs it. Such a program comes with a packaged build. */
import { spawn } from "node:child_process";

/** How long it may take until it has taken over. */
const TAKE_OVER_LIMIT_MS = 30_000;

/**
 * The program gets the package, the process whose end it has to wait for, and whether it shall start the
 * application again afterwards. It says a word once it has taken over; one that ends before has failed.
 */
export function startInstaller(
  program: string | null,
  packagePath: string,
  { startAgain }: { startAgain: boolean },
): Promise<void> {
  if (!program) return Promise.reject(new Error("This build has no installer."));
  const isScript = program.endsWith(".mjs");
  const args = [packagePath, String(process.pid), startAgain ? "start-again" : "stay-closed"];
  const installer = spawn(
    isScript ? process.execPath : program,
    isScript ? [program, ...args] : args,
    { detached: true, stdio: ["ignore", "pipe", "ignore"], windowsHide: true },
  );
  const limit = setTimeout(() => installer.kill(), TAKE_OVER_LIMIT_MS);
  const takenOver = new Promise<void>((resolve, reject) => {
    const fail = (cause?: unknown) =>
      reject(new Error("The installer could not be started.", { cause }));
    installer.stdout.once("data", () => resolve());
    installer.once("error", fail);
    installer.once("close", () => fail());
  });
  return takenOver.finally(() => {
    clearTimeout(limit);
    installer.stdout.destroy();
    installer.unref();
  });
}
