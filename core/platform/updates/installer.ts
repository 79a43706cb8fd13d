/** Hands a checked package to the program that installs it. Such a program comes with a packaged build. */
import { spawn } from "node:child_process";

/**
 * The program gets the package, the process whose end it has to wait for, and whether it shall start the
 * application again afterwards. Resolves as soon as it runs.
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
    { detached: true, stdio: "ignore", windowsHide: true },
  );
  installer.unref();
  return new Promise((resolve, reject) => {
    installer.once("spawn", resolve);
    installer.once("error", (cause) =>
      reject(new Error("The installer could not be started.", { cause })),
    );
  });
}
