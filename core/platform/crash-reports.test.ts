/*
 * Starts Node.js through the returned command and reads two lines: its last argument, unharmed by
 * the shell, and the limit its own child inherits, 0.
 */
import { spawnSync } from "node:child_process";
import { expect, test } from "vitest";
import { withoutCrashReports } from "./crash-reports";

test.skipIf(process.platform === "win32")(
  "the starter's way switches them off and changes nothing else",
  () => {
    const ask =
      'console.log(process.argv.at(-1)); require("child_process").execSync("ulimit -c", { stdio: "inherit" })';
    const start = withoutCrashReports(process.execPath, ["-e", ask, "a  '$HOME\" b"]);
    expect(spawnSync(...start).stdout.toString()).toBe("a  '$HOME\" b\n0\n");
  },
);
