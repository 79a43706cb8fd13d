// `npm run sample`: sets the machine up if need be, builds, and writes a sample statement to `samples`.
import { prepare } from "./prepare.mjs";

prepare();
await import("./build.mjs");
await import("../dist/standins/sample.js");
