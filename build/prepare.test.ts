/** A new Windows machine, played: its packages, its shell and npm are stand-ins. */
import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { testWithShell } from "../core/platform/played-system";

const INSTALLING = "Installing what Zelvanti is built with.";

/** Answers what the set-up prints before it gives up. */
function prepareOnWindows(files: Record<string, string>, shell = ""): string {
  const root = mkdtempSync(join(tmpdir(), "zelvanti-machine-"));
  for (const path of ["build/prepare.mjs", "core/platform/browser/find-browser.mjs"])
    cpSync(path, join(root, path));
  const packages = JSON.stringify({ packages: {} });
  const machine = {
    "package.json": JSON.stringify({ engines: { node: ">=20.19" } }),
    "package-lock.json": packages,
    "node_modules/.package-lock.json": packages,
    "node_modules/better-sqlite3-multiple-ciphers/index.js":
      "module.exports = () => ({ close() {} });",
    ...files,
  };
  for (const [path, content] of Object.entries(machine)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content, { mode: 0o755 });
  }
  const program = `Object.defineProperty(process, "platform", { value: "win32" });
    (await import("./build/prepare.mjs")).prepare();`;
  const env = { ...process.env, comspec: join(root, shell) };
  const args = ["--input-type=module", "--eval", program];
  const { status, stdout, stderr } = spawnSync(process.execPath, args, { cwd: root, env });
  expect(status).toBe(1);
  return `${stdout}${stderr}`;
}

test("a credential store that doesn't load for want of a library says which one", () => {
  const keyring = 'throw new Error("Cannot find native binding. npm has a bug …");';
  expect(prepareOnWindows({ "node_modules/@napi-rs/keyring/index.js": keyring })).toBe(
    "Please install Microsoft's Visual C++ runtime from https://aka.ms/vs/17/release/vc_redist.x64.exe, then start again.\n",
  );
});

testWithShell("packages that a running Zelvanti has loaded are no matter of permissions", () => {
  const text =
    "npm error EPERM: operation not permitted, unlink 'C:\\zelvanti\\better_sqlite3.node'";
  const output = prepareOnWindows(
    { "node_modules/.package-lock.json": "", "cmd.exe": `#!/bin/sh\necho "${text}" >&2\nexit 1` },
    "cmd.exe",
  );
  expect(output).toContain(INSTALLING);
  expect(output).toMatch(
    /…\nThe packages could not be installed\.\nPlease close Zelvanti first\.\n$/,
  );
});
