// `npm start`: sets the machine up if need be, builds, and opens Zelvanti with its stand-ins.
import { prepare } from "./prepare.mjs";

prepare();
await import("./build.mjs");
await import("../dist/standins/start.js");
