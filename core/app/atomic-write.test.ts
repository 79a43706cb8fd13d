import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join, sep } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { freshFolder } from "../platform/test-platform";
import { writeFileAtomic, writeJsonAtomic } from "./atomic-write";

let folder: string;
let path: string;

beforeEach(() => {
  folder = freshFolder();
  path = join(folder, "tokens.json");
});

test("replaces a file whole and leaves nothing beside it", () => {
  writeFileSync(path, "a much longer text than the new one");
  writeJsonAtomic(path, { name: null, absent: undefined, list: [1] });
  expect(readFileSync(path, "utf8")).toBe('{\n  "name": null,\n  "list": [\n    1\n  ]\n}');
  expect(readdirSync(folder)).toEqual(["tokens.json"]);
});

test("a failed write says so and keeps what was there", () => {
  mkdirSync(join(path, "in the way"), { recursive: true });
  expect(() => writeFileAtomic(path, "x")).toThrow(/^Failed to write file atomically: /);
  expect(readdirSync(folder)).toEqual(["tokens.json"]);
  expect(readdirSync(path)).toEqual(["in the way"]);
});

// Windows has no permission bits.
test.skipIf(sep === "\\")("a private file is private, whatever an earlier run left behind", () => {
  writeFileSync(`${path}.tmp`, "left behind");
  chmodSync(`${path}.tmp`, 0o666);
  writeFileAtomic(path, Buffer.from([0, 255]), { mode: 0o600 });
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect([...readFileSync(path)]).toEqual([0, 255]);
});
