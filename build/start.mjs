// `npm start`: sets the machine up if need be, builds what has changed, and opens Zelvanti with its
// stand-ins.
import { printAside } from "../core/platform/printer.mjs";
import { prepare } from "./prepare.mjs";

prepare();
printAside();
await import("./build-changes.mjs");
await import("../dist/standins/start.js");
