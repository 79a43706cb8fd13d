// `npm run sample`: sets the machine up if need be, builds what has changed, and writes a sample
// statement to `samples`.
import { prepare } from "./prepare.mjs";

prepare();
await import("./build-changes.mjs");
await import("../dist/standins/sample.js");
