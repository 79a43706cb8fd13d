// `npm run household`: sets the machine up if need be, builds, and opens Zelvanti with a whole
// household's records.
import { prepare } from "./prepare.mjs";

try {
  prepare();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
await import("./build.mjs");
await import("../dist/standins/household.js");
