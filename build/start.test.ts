/** `npm start` at a terminal that takes no output, with stand-ins for the build and the application. */
import { spawn } from "node:child_process";
import { cpSync, existsSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

/** Ctrl+S and Ctrl+Q. */
const [HOLD, LET_GO] = ["\x13", "\x11"];

// Other systems have no such program, or another one of that name.
test.runIf(process.platform === "linux")(
  "a terminal that takes no output holds up neither the build nor the start, and gets all lines later",
  async () => {
    const root = mkdtempSync(join(tmpdir(), "zelvanti-start-"));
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
    const terminal = spawn("script", ["-qec", 'read typed; "$NODE" build/start.mjs', "/dev/null"], {
      cwd: root,
      env: { ...process.env, NODE: process.execPath },
      stdio: ["pipe", "pipe", "ignore"],
    });
    onTestFinished(() => void terminal.kill());
    let output = "";
    terminal.stdout.on("data", (part) => {
      output += part;
    });

    terminal.stdin.write(`${HOLD}\n`);
    await expect.poll(() => existsSync(started)).toBe(true);
    expect(output).toBe("");
    terminal.stdin.write(LET_GO);
    await expect.poll(() => output).toContain("A warning of the build\r\nIt is open\r\n");
  },
);
