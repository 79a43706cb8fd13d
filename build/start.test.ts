/** `npm start` at a terminal that takes no output, with stand-ins for the build and the application. */
import { cpSync, existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../core/platform/test-platform";
import { HOLD, LET_GO, startAtTerminal } from "../core/platform/test-terminal";

test.runIf(process.platform === "linux")(
  "a terminal that takes no output holds up neither the build nor the start, and gets all lines later",
  async () => {
    const root = freshFolder();
    const started = join(root, "started");
    for (const path of ["build/start.mjs", "core/platform/printer.mjs"])
      cpSync(path, join(root, path));
    const files = {
      "build/prepare.mjs": "export function prepare() {}",
      "build/build-changes.mjs": 'console.warn("A warning of the build")',
      "dist/standins/start.js": `
        console.log("It is open");
        require("node:fs").writeFileSync(${JSON.stringify(started)}, "");
        setInterval(() => {}, 1000);`,
    };
    for (const [path, content] of Object.entries(files)) {
      mkdirSync(dirname(join(root, path)), { recursive: true });
      writeFileSync(join(root, path), content);
    }
    const terminal = startAtTerminal(join(root, "build", "start.mjs"), HOLD);
    await expect.poll(() => existsSync(started)).toBe(true);
    expect(terminal.output()).toBe("");
    terminal.type(LET_GO);
    await expect.poll(terminal.output).toContain("A warning of the build\r\nIt is open\r\n");
  },
);
