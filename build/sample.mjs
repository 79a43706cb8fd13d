// `npm run sample`: sets the machine up if need be, builds, and writes a sample statement to `samples`.
import { prepare } from "./prepare.mjs";

try {
  prepare();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
await import("./build.mjs");
await import("../dist/standins/sample.js");
