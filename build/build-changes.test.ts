/** A start builds only what has changed, with a stand-in for the build itself. */
import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../core/platform/test-platform";

const BUILD = `
  import { mkdirSync, writeFileSync } from "node:fs";
  import { fingerprint, noteBuild } from "./fingerprint.mjs";
  for (const part of ["core", "ui"]) {
    mkdirSync("dist/" + part, { recursive: true });
    writeFileSync("dist/" + part + "/main.js", "");
  }
  noteBuild("dist", fingerprint());
  console.log("built");`;

test.each<[change: string, make: (root: string) => void, settings?: Record<string, string>]>([
  ["a changed file", (root) => writeFileSync(join(root, "core", "main.ts"), "2")],
  [
    "a file in a new folder",
    (root) => cpSync(join(root, "core"), join(root, "new"), { recursive: true }),
  ],
  ["a file that has gone", (root) => rmSync(join(root, "core", "main.ts"))],
  ["other packages", (root) => writeFileSync(join(root, "package-lock.json"), "{}")],
  ["a setting of the pages", () => {}, { VITE_TERMS: "https://zelvanti.example/new" }],
  [
    "a build that lost some of its files",
    (root) => rmSync(join(root, "dist", "ui"), { recursive: true }),
  ],
])("%s is built once", (_change, make, settings) => {
  const root = freshFolder();
  for (const folder of ["build", "core"]) mkdirSync(join(root, folder));
  for (const name of ["build-changes.mjs", "fingerprint.mjs"])
    cpSync(join("build", name), join(root, "build", name));
  writeFileSync(join(root, "build", "build.mjs"), BUILD);
  writeFileSync(join(root, "core", "main.ts"), "1");
  const start = (env = {}) =>
    spawnSync(process.execPath, [join(root, "build", "build-changes.mjs")], {
      cwd: root,
      env: { ...process.env, ...env },
      encoding: "utf8",
    }).stdout;

  expect([start(), start()]).toEqual(["built\n", ""]);
  make(root);
  expect([start(settings), start(settings)]).toEqual(["built\n", ""]);
});
