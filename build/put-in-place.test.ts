import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { freshFolder } from "../core/platform/test-platform";
import { playSystem } from "../core/platform/test-played-system";
import { refuseRenames } from "../core/platform/test-refused-renames";
import { putInPlace } from "./put-in-place.mjs";

afterEach(() => vi.restoreAllMocks());

test.each([
  ["the first step once", "new", (number: number) => number === 1],
  ["the second step once", "new", (number: number) => number === 2],
  ["the second step for good", "old", (_: number, from: string) => from.endsWith("made")],
])("when Windows refuses %s, the %s build is there", (_step, content, isRefused) => {
  const folder = freshFolder();
  const [made, place] = [join(folder, "made"), join(folder, "dist")];
  for (const path of [made, place]) mkdirSync(path);
  writeFileSync(join(made, "main.js"), "new");
  writeFileSync(join(place, "main.js"), "old");
  playSystem("win32", {});
  refuseRenames("EPERM", isRefused);
  let time = 0;
  vi.spyOn(performance, "now").mockImplementation(() => (time += 20_000));
  if (content === "new") putInPlace(made, place);
  else expect(() => putInPlace(made, place)).toThrow("EPERM");
  expect(readFileSync(join(place, "main.js"), "utf8")).toBe(content);
  expect(readdirSync(folder)).toEqual(content === "new" ? ["dist"] : ["dist", "made"]);
});
