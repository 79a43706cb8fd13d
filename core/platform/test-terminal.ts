/** A program at a terminal of its own, on Linux: other systems have no `script`, or another one of that name. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { onTestFinished } from "vitest";

/** From here on the terminal takes no output: Ctrl+S. */
export const HOLD = "\x13";
/** Ctrl+Q. */
export const LET_GO = "\x11";

/** What is `typed` comes before the program starts. */
export function startAtTerminal(program: string, typed: string, env: Record<string, string> = {}) {
  const terminal = spawn("script", ["-qec", 'read typed; "$NODE" "$PROGRAM"', "/dev/null"], {
    env: { ...process.env, NODE: process.execPath, PROGRAM: program, ...env },
    stdio: ["pipe", "pipe", "ignore"],
  });
  onTestFinished(() => void terminal.kill());
  let output = "";
  terminal.stdout.on("data", (part) => {
    output += part;
  });
  const type = (keys: string) => void terminal.stdin.write(keys);
  type(`${typed}\n`);
  const ended = once(terminal, "close").then(([status]) => ({ status, output }));
  return { type, output: () => output, ended };
}
