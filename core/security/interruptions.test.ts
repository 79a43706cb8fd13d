import { execFile } from "node:child_process";
import { cpSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { beforeAll, describe, expect, it } from "vitest";
import type { OsName } from "../platform/platform";
import { buildTestProgram } from "../store/test-program";
import type { DyingCoreAnswer, DyingCoreTask } from "./dying-core";

const OLD = "Correct-Horse-9";
const NEW = "Battery-Staple-7";

let program: string;

beforeAll(async () => {
  program = await buildTestProgram(resolve(import.meta.dirname, "dying-core.ts"));
});

const systems: OsName[] = ["darwin", "win32"];

describe.concurrent.each(systems)("a core killed on %s", (osName) => {
  it("while it creates a vault leaves the way free for another one", async () => {
    await killAtEveryWrite(osName, newFolder, [["setUp", OLD]], async (folder) => {
      const { answers } = await run({
        folder,
        osName,
        steps: [["setUpIfAsked", OLD], ["signOut"], ["signIn", OLD]],
      });
      expect(answers).toEqual([true, null, true]);
    });
  });

  it("while it changes the password leaves a vault that opens with the old or the new one", async () => {
    const vault = newFolder();
    await run({ folder: vault, osName, steps: [["setUp", OLD]] });
    const steps: DyingCoreTask["steps"] = [
      ["signIn", OLD],
      ["adoptPassword", NEW],
    ];
    const copy = () => copyOf(vault);
    await killAtEveryWrite(osName, copy, steps, async (folder) => {
      const byDevice = run({
        folder: copyOf(folder),
        osName,
        steps: [["unlock"], ["signOut"], ["unlock"]],
      });
      const byPassword = run({
        folder,
        osName,
        steps: [["signIn", NEW], ["signOut"], ["signIn", OLD], ["signOut"], ["unlock"]],
      });
      expect((await byDevice).answers).toEqual([true, null, true]);
      // Whichever is typed first is the password from then on, for the device too.
      expect((await byPassword).answers).toEqual([true, null, false, null, true]);
    });
  });
});

async function killAtEveryWrite(
  osName: OsName,
  prepare: () => string,
  steps: DyingCoreTask["steps"],
  check: (folder: string) => Promise<void>,
): Promise<void> {
  const { writes, answers } = await run({ folder: prepare(), osName, steps });
  expect(answers).not.toContain(false);
  expect(writes).toBeGreaterThan(5);
  // Before the first write there is nothing to interrupt.
  const moments = Array.from({ length: writes - 1 }, (_, index) => index + 2);
  const next = async () => {
    for (let diesAt = moments.pop(); diesAt; diesAt = moments.pop()) {
      const folder = prepare();
      await expect(run({ folder, osName, steps, diesAt })).rejects.toThrow("SIGKILL");
      await check(folder);
    }
  };
  await Promise.all([next(), next()]);
}

function newFolder(): string {
  return mkdtempSync(join(tmpdir(), "zelvanti-killed-"));
}

function copyOf(folder: string): string {
  const copy = newFolder();
  cpSync(folder, copy, { recursive: true });
  return copy;
}

function run(task: DyingCoreTask): Promise<DyingCoreAnswer> {
  return new Promise((answer, fail) => {
    execFile(process.execPath, [program, JSON.stringify(task)], (error, output, errorOutput) => {
      if (error) fail(new Error(error.signal ?? errorOutput));
      else answer(JSON.parse(output));
    });
  });
}
