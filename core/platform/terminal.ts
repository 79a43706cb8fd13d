/** The terminal at which a process was started can close long before that has ended. */
import { closeSync } from "node:fs";

/** For a process that answers SIGHUP by ending in its own good time. */
export function outliveTerminal(): void {
  // A closed terminal takes no more lines. As an uncaught error that would skip the clean-up.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {});
  // Node.js ends by resetting its terminal, and crashes when that has gone. The system's report of a
  // crash would hold the memory of this process.
  process.once("SIGHUP", () => {
    process.once("exit", () => {
      for (const terminal of [0, 1, 2]) closeSync(terminal);
    });
  });
}
