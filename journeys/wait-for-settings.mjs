// Runs in the core before its own first line: loads what takes longest, then waits to be told which
// computer it is.
import "playwright-core";

Object.assign(process.env, await new Promise((resolve) => process.once("message", resolve)));
