import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openDeviceUnlock } from "./device-unlock";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "zelvanti-test-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** Notes its number, and ends once it has kept a key, if ever. */
function start(lastsMs: number) {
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
  return { deviceUnlock, program, outcome: deviceUnlock.run(program, "{}", 60_000) };
}

const read = (name: string) => readFileSync(join(folder, name), "utf8");

test("a program that is keeping a key has done so when the application ends, and none follows", async () => {
  const { deviceUnlock, program } = start(300);
  await deviceUnlock.end(60_000);
  expect(read("key")).toBe("kept");

  rmSync(join(folder, "id"));
  const answered = vi.fn();
  void deviceUnlock.run(program, "{}", 60_000).finally(answered);
  await new Promise((resume) => setTimeout(resume, 300));
  expect(answered).not.toHaveBeenCalled();
  expect(() => read("id")).toThrow("ENOENT");
});

test("a question that nobody has answered goes with the application", async () => {
  const { deviceUnlock, outcome } = start(60_000);
  await vi.waitFor(() => expect(read("id")).not.toBe(""), 30_000);
  await deviceUnlock.end(0);
  await outcome;
  expect(() => process.kill(Number(read("id")), 0)).toThrow("ESRCH");
});
