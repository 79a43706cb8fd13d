/**
 * Stands in for the program that installs a package. It puts nothing in place: it notes the package's
 * version, and whoever started the application starts it again as that one (`installed.ts`), since the
 * outside world around it has to live on.
 */
import { closeSync, openSync, readSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";

const [, , packagePath, , afterwards] = process.argv;
const start = Buffer.alloc(100);
const file = openSync(packagePath, "r");
readSync(file, start);
closeSync(file);
const [version] = start.toString().split("\n");

const note = { version, startAgain: afterwards === "start-again" };
writeFileSync(join(dirname(packagePath), "..", "installed.json"), JSON.stringify(note));
console.log("ready");
