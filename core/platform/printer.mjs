// Plain JavaScript, because the build prints by it, too.
import { spawn } from "node:child_process";

/** Ctrl+C reaches it before the last lines do. And Node.js crashes when it ends at a terminal that has gone. */
const PRINTER = `
  process.on("SIGINT", () => {});
  process.on("exit", () => require("node:fs").closeSync(1));
  process.stdout.on("error", () => process.exit());
  process.stdin.pipe(process.stdout);`;

/** Only a terminal that takes no output needs longer: until the printer has surely started, and for a line. */
const PRINTER_STARTED_MS = 2000;
const LINE_MS = 200;

/** @type {import("node:child_process").ChildProcess | undefined} */
let printer;
let begun = 0;

/**
 * From here on another process prints this one's lines. A terminal takes no output while somebody has
 * selected text there (Windows 10) or pressed Ctrl+S, and whoever writes to it stands still.
 */
export function printAside() {
  const terminals = [process.stdout, process.stderr].filter(({ isTTY }) => isTTY);
  if (terminals.length === 0) return;
  begun = performance.now();
  printer = spawn(process.execPath, ["-e", PRINTER], {
    stdio: ["pipe", terminals[0].fd, "ignore"],
  });
  printer.unref();
  // Without a printer nothing is printed; all else goes on.
  for (const part of [printer, printer.stdin]) part.on("error", () => {});
  for (const terminal of terminals) terminal.write = printer.stdin.write.bind(printer.stdin);
}

/** For whoever ends this process: the terminal's next question comes after its last lines. */
export function linesPrinted() {
  return new Promise((resolve) => {
    if (!printer) return resolve();
    printer.once("exit", resolve);
    printer.stdin.end();
    setTimeout(resolve, Math.max(LINE_MS, begun + PRINTER_STARTED_MS - performance.now()));
  });
}
