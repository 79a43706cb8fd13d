import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openDeviceUnlock } from "./device-unlock";
import { freshFolder } from "./test-platform";

let folder: string;
beforeEach(() => {
  folder = freshFolder();
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** Notes its number, and ends once it has kept a key, if ever. */
function start(lastsMs: number, isQuestion: boolean) {
  const program = join(folder, "program.mjs");
  const [id, key] = [join(folder, "id"), join(folder, "key")].map((path) => JSON.stringify(path));
  writeFileSync(
    program,
    `import { writeFileSync } from "node:fs";
     writeFileSync(${id}, String(process.pid));
     setTimeout(() => writeFileSync(${key}, "kept"), ${lastsMs});`,
  );
  const options = {
    isPackaged: false,
    osName: "darwin",
    resources: "",
    dataFolder: folder,
  } as const;
  const deviceUnlock = openDeviceUnlock(options);
  const answered = vi.fn();
  const run = () => void deviceUnlock.run(program, "{}", 600_000, isQuestion).then(answered);
  run();
  return { deviceUnlock, run, answered };
}

const read = (name: string) => readFileSync(join(folder, name), "utf8");

test("a program that is keeping a key has done so when the application ends, and none follows", async () => {
  const { deviceUnlock, run, answered } = start(300, false);
  await deviceUnlock.end(600_000);
  expect(read("key")).toBe("kept");

  rmSync(join(folder, "id"));
  run();
  // It would wait for that one too.
  await deviceUnlock.end(600_000);
  expect(() => read("id")).toThrow("ENOENT");
  expect(answered).toHaveBeenCalledTimes(1);
});

test.each([
  ["a question goes with the application at once", true, 600_000],
  ["a program that keeps a key for too long is ended", false, 0],
])("%s, and nobody hears of a failure", async (_, isQuestion, limitMs) => {
  const { deviceUnlock, answered } = start(60_000, isQuestion);
  await expect.poll(() => read("id")).not.toBe("");
  await deviceUnlock.end(limitMs);
  await deviceUnlock.end(600_000);
  expect(() => process.kill(Number(read("id")), 0)).toThrow("ESRCH");
  expect(() => read("key")).toThrow("ENOENT");
  await new Promise(setImmediate);
  expect(answered).not.toHaveBeenCalled();
});
