/*
 * Each row plays one system with three empty folders and installs one browser after another,
 * asking `findBrowser` after each. Nothing is taken away between the steps, so a new program has
 * to win over those already there.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { freshFolder } from "../test-platform";
import { playSystem } from "../test-played-system";
import { findBrowser } from "./find-browser.mjs";

const EDGE = "Microsoft\\Edge\\Application\\msedge.exe";
const CHROME = "Google\\Chrome\\Application\\chrome.exe";
const CHROMIUM = "Chromium\\Application\\chrome.exe";

// The first two rows swap Chrome and Chromium, so the folder has to decide between them and not
// the program.
test.each([
  ["win32", EDGE, CHROME, CHROMIUM],
  ["win32", EDGE, CHROMIUM, CHROME],
  // Ubuntu's own Chromium comes late on the path, and isn't let into hidden folders.
  ["linux", "microsoft-edge", "chromium", "google-chrome-stable"],
] as const)("on %s %s gives way to %s, that to an earlier %s", (system, edge, late, earlier) => {
  const root = freshFolder();
  const folders = ["first", "second", "last"].map((name) => join(root, name)) as [
    string,
    ...string[],
  ];
  const install = (folder: string | undefined, program: string) => {
    const path = join(folder ?? "", program);
    // Outside Windows the backslashes are part of a single file name, and this makes only the
    // folder around it.
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, "", { mode: 0o755 });
    return path;
  };
  playSystem(system, {});
  vi.stubEnv("ZELVANTI_BROWSER", "");
  vi.stubEnv("PATH", folders.join(delimiter));
  for (const [at, name] of ["PROGRAMFILES", "PROGRAMFILES(X86)", "LOCALAPPDATA"].entries())
    vi.stubEnv(name, folders[at]);
  const edgePath = install(folders[0], edge);
  expect(findBrowser()).toBe(edgePath);
  const latePath = install(folders[2], late);
  expect(findBrowser()).toBe(latePath);
  const earlierPath = install(folders[1], earlier);
  expect(findBrowser()).toBe(earlierPath);
});
