/**
 * The system's report of a crashed process holds its memory, and with it the master password and the
 * vault's keys, even some time after a sign-out. On Windows Node.js itself asks for none.
 */
import { execFile } from "node:child_process";
import { writeFileSync } from "node:fs";

/** On Linux a process can still choose for itself, and the browser that it starts inherits the choice. */
export function switchCrashReportsOff(): void {
  if (process.platform !== "linux") return;
  // Zero wouldn't do: programs that take reports in place of a file get them all the same.
  execFile("prlimit", ["--pid", `${process.pid}`, "--core=1:1"], () => {});
  try {
    // Where that is refused, reports at least hold no memory.
    writeFileSync("/proc/self/coredump_filter", "0");
  } catch {}
}

/** On macOS only the starter can. The shell becomes the program, so nothing stands in between. */
export function withoutCrashReports(program: string, args: string[]): [string, string[]] {
  if (process.platform === "win32") return [program, args];
  return ["/bin/sh", ["-c", 'ulimit -S -c 0; exec "$0" "$@"', program, ...args]];
}
