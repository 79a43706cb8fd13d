// `npm run household`: sets the machine up if need be, builds what has changed, and opens Zelvanti with
// a whole household's records.
import { prepare } from "./prepare.mjs";

prepare();
await import("./build-changes.mjs");
await import("../dist/standins/household.js");
