import { existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writeFileAtomic } from "../app/atomic-write";
import { deleteFile } from "./rename.mjs";
import { freshFolder } from "./test-platform";
import { playSystem } from "./test-played-system";
import { refuseDeletes, refuseRenames } from "./test-refused-renames";

test.each([
  ["win32", "EPERM", 1, "new"],
  ["win32", "EACCES", 3, "new"],
  ["win32", "EBUSY", 1, "new"],
  ["win32", "EPERM", Number.POSITIVE_INFINITY, "old"],
  ["win32", "ENOSPC", 1, "old"],
  ["linux", "EPERM", 1, "old"],
] as const)(
  "on %s, after %s for %d times, a file is the %s one",
  (system, code, times, content) => {
    const path = join(freshFolder(), "config.json");
    writeFileSync(path, "old");
    playSystem(system, {});
    refuseRenames(code, (number) => number <= times);
    const write = () => writeFileAtomic(path, "new");
    if (content === "new") write();
    else expect(write).toThrow(code);
    expect(readFileSync(path, "utf8")).toBe(content);
  },
);

test("a file that Windows can't delete at once is deleted a moment later", () => {
  const path = join(mkdtempSync(join(tmpdir(), "zelvanti-आशा-")), "zelvanti.db-wal");
  writeFileSync(path, "");
  playSystem("win32", {});
  refuseDeletes("EBUSY", (number) => number <= 2);
  deleteFile(path);
  expect(existsSync(path)).toBe(false);
});
