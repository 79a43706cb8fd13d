/** A new Windows machine, played: its packages, its shell and npm are stand-ins. */
import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { testWithShell } from "../core/platform/played-system";

const INSTALLING =
  "Installing what Zelvanti is built with. The first time this takes a few minutes …\n";

/** Answers what the set-up prints. With a shell, the packages have to be installed, and npm is its script. */
function prepareOnWindows(credentialStore: string, shell?: string): string {
  const root = mkdtempSync(join(tmpdir(), "zelvanti-machine-"));
  for (const path of ["build/prepare.mjs", "core/platform/browser/find-browser.mjs"])
    cpSync(path, join(root, path));
  const packages = JSON.stringify({ packages: {} });
  const files = {
    "package.json": JSON.stringify({ engines: { node: ">=20.19" } }),
    "package-lock.json": packages,
    "node_modules/.package-lock.json": shell ? "" : packages,
    "node_modules/better-sqlite3-multiple-ciphers/index.js":
      "module.exports = () => ({ close() {} });",
    "node_modules/@napi-rs/keyring/index.js": credentialStore,
    "cmd.exe": `#!/bin/sh\n${shell}`,
  };
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content, { mode: 0o755 });
  }
  const program = `Object.defineProperty(process, "platform", { value: "win32" });
    (await import("./build/prepare.mjs")).prepare();`;
  const env = {
    ...process.env,
    comspec: join(root, "cmd.exe"),
    ZELVANTI_BROWSER: process.execPath,
  };
  const args = ["--input-type=module", "--eval", program];
  const { stdout, stderr } = spawnSync(process.execPath, args, { cwd: root, env });
  return `${stdout}${stderr}`;
}

test("a credential store that doesn't load for want of a library says which one", () => {
  const store = 'throw new Error("Cannot find native binding. npm has a bug …");';
  expect(prepareOnWindows(store)).toBe(
    "Please install Microsoft's Visual C++ runtime from https://aka.ms/vs/17/release/vc_redist.x64.exe, then start again.\n",
  );
});

testWithShell("an installation that works gives no warning", () => {
  expect(prepareOnWindows("", "exit 0")).toBe(INSTALLING);
});

testWithShell("packages that a running Zelvanti has loaded are no matter of permissions", () => {
  const text =
    "npm error EPERM: operation not permitted, unlink 'C:\\zelvanti\\better_sqlite3.node'";
  expect(prepareOnWindows("", `echo "${text}" >&2; exit 1`)).toBe(
    `${INSTALLING}The packages could not be installed.\nPlease close Zelvanti first.\n`,
  );
});
