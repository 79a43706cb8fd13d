/**
 * Runs the small program beside the application that unlocks with the device's own means. Each
 * request is a process of its own: one line in, one answer out.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { join, resolve } from "node:path";
import { systemClock } from "./clock";
import { withoutDebugger } from "./debugger";
import type { DeviceUnlock, OsName, ProgramOutcome } from "./platform";
import { setting } from "./settings";

/** Where the installer puts each system's program, inside the folder beside the application. */
const INSTALLED: Record<OsName, string> = {
  darwin: "Zelvanti Unlock.app/Contents/MacOS/zelvanti-unlock",
  win32: "zelvanti-unlock.exe",
};

/** The local double that a development start uses, in the project's folder. */
const DEVELOPMENT = "standins/device-unlock/program.mjs";

export interface DeviceUnlockOptions {
  isPackaged: boolean;
  osName: OsName;
  /** The folder beside the application: what the installer put there, or the project itself. */
  resources: string;
  dataFolder: string;
}

export interface EndingDeviceUnlock extends DeviceUnlock {
  /**
   * Starts no program any more. A question goes with the application at once, as nobody needs its
   * answer; a program that is just keeping a key has time for that until the limit.
   */
  end(limitMs: number): Promise<void>;
}

interface Run {
  child: ChildProcess;
  isQuestion: boolean;
  ended: Promise<ProgramOutcome>;
}

export function openDeviceUnlock(options: DeviceUnlockOptions): EndingDeviceUnlock {
  const { isPackaged, osName, resources, dataFolder } = options;
  const running = new Set<Run>();
  let isEnding = false;
  // A failure could still be written down as one.
  const noAnswer = new Promise<ProgramOutcome>(() => {});
  return {
    programPath: () =>
      isPackaged
        ? join(resources, INSTALLED[osName])
        : resolve(setting("ZELVANTI_DEVICE_UNLOCK") ?? join(resources, DEVELOPMENT)),
    run(program, line, limitMs, isQuestion = false) {
      if (isEnding) return noAnswer;
      const child = startProgram(program, {
        ...process.env,
        // What the application settled on, for the double.
        ZELVANTI_DATA_FOLDER: dataFolder,
        ZELVANTI_OS: osName,
      });
      const ended = ask(child, line, limitMs).finally(() => running.delete(run));
      const run = { child, isQuestion, ended };
      running.add(run);
      return ended.then((outcome) => (isEnding && child.killed ? noAnswer : outcome));
    },
    async end(limitMs) {
      isEnding = true;
      const runs = [...running];
      for (const { child, isQuestion } of runs) if (isQuestion) child.kill("SIGKILL");
      const allEnded = Promise.all(runs.map(({ ended }) => ended));
      await Promise.race([allEnded, systemClock.sleep(limitMs)]);
      for (const { child } of running) child.kill("SIGKILL");
    },
  };
}

function startProgram(program: string, env: NodeJS.ProcessEnv): ChildProcess {
  const isScript = program.endsWith(".mjs");
  return spawn(isScript ? process.execPath : program, isScript ? withoutDebugger(program) : [], {
    env,
    windowsHide: true,
  });
}

function ask(child: ChildProcess, line: string, limitMs: number): Promise<ProgramOutcome> {
  const output: Buffer[] = [];
  const errorOutput: Buffer[] = [];

  return new Promise((settle) => {
    const finish = (outcome: ProgramOutcome) => {
      clearTimeout(limit);
      for (const part of output) part.fill(0);
      settle(outcome);
    };
    const limit = setTimeout(() => {
      child.kill("SIGKILL");
      finish({ ended: "at-limit", exitCode: null, output: "", errorOutput: "" });
    }, limitMs);
    child.once("error", (error) => {
      const { code = "unknown" } = error as NodeJS.ErrnoException;
      const reason = `${error.message} (code: ${code})`;
      finish({ ended: "not-started", exitCode: null, output: "", errorOutput: reason });
    });
    child.once("close", (exitCode) =>
      finish({
        ended: "by-itself",
        exitCode,
        output: Buffer.concat(output).toString("utf8"),
        errorOutput: Buffer.concat(errorOutput).toString("utf8"),
      }),
    );
    // A system that has no more pipes to give starts nothing; the error above tells.
    child.stdout?.on("data", (part) => output.push(part));
    child.stderr?.on("data", (part) => errorOutput.push(part));
    // A program that ends without reading its request says so by its exit code.
    child.stdin?.on("error", () => {});
    child.stdin?.end(`${line}\n`);
  });
}
