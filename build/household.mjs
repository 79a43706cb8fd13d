// `npm run household`: sets the machine up if need be, builds what has changed, and opens Zelvanti with
// a whole household's records.
import { printAside } from "../core/platform/printer.mjs";
import { prepare } from "./prepare.mjs";

prepare();
printAside();
await import("./build-changes.mjs");
await import("../dist/journeys/household.js");
