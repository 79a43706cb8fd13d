// Runs in the core before its own first line: loads what takes longest, then waits to be told which
// computer it is.
import { createRequire } from "node:module";

createRequire(import.meta.url)("playwright-core");

// A test that is killed during the start would leave it and its browser running for ever.
process.once("disconnect", () => process.exit(1));
Object.assign(process.env, await new Promise((resolve) => process.once("message", resolve)));
process.on("message", (message) => {
  Object.assign(process.env, message.settings);
  // Stands in for the signal on Windows. Unheard, that would end the process.
  if (message === "SIGINT" && !process.emit("SIGINT")) process.exit(1);
});
