import { spawnSync } from "node:child_process";
import { cpSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";

test("a project can be built whatever its folder is called", () => {
  const folder = mkdtempSync(join(tmpdir(), "100% C# "));
  const folders = ["assets", "bench", "build", "common", "core", "journeys", "standins", "ui"];
  for (const name of ["package.json", ...folders])
    cpSync(name, join(folder, name), { recursive: true });
  symlinkSync(resolve("node_modules"), join(folder, "node_modules"), "junction");
  const { status, stderr } = spawnSync(process.execPath, [join(folder, "build", "build.mjs")]);
  expect(status, `${stderr}`).toBe(0);
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});
