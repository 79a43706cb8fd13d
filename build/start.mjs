// `npm start`: sets the machine up if need be, builds what has changed, and opens Zelvanti with its
// stand-ins.
import { prepare } from "./prepare.mjs";

prepare();
await import("./build-changes.mjs");
await import("../dist/standins/start.js");
