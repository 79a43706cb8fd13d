/*
 * Writes through `logger` and `auditLog` to real files and reads them back, to pin down the form
 * of the records, what is hidden or shortened in them, and how full files become archives.
 * `beforeEach` sets up a packaged build whose clock stands still; a test that needs a development
 * build calls `useFreshLogs` again. Reading back matters because the loggers swallow their own
 * failures: a record that couldn't be written shows only by its absence.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { ManualClock } from "../platform/clock";
import { useTestPlatform } from "../platform/test-platform";
import { auditLog, configureLogging, logger } from "./log";
import { PathManager } from "./paths";

/**
 * The same number as `MAXIMUM_SIZE` in log-file.ts, which isn't exported, so the two must change
 * together.
 */
const FULL = 5_242_880;
const timestamp = "2025-01-02T03:04:05.678Z";
let folder: string;

beforeEach(() => useFreshLogs({ isPackaged: true }));

/**
 * The platform comes first: `configureLogging` takes both the folder and `isPackaged` from it.
 */
function useFreshLogs(options: { isPackaged: boolean }): void {
  useTestPlatform({ clock: new ManualClock(), ...options });
  folder = PathManager.getInstance().getLogsDir();
  configureLogging();
}

/**
 * Each record ends with a line break, so the last piece after the split must be empty; a record
 * cut off half-way fails here.
 */
function records(file: string) {
  const lines = readFileSync(join(folder, file), "utf8").split("\n");
  expect(lines.pop()).toBe("");
  return lines.map((line) => JSON.parse(line));
}

test("the main log holds what was said, by whom, and no secret", () => {
  logger.info("PathManager: All required directories ensured");
  logger.debug("only for developers");
  logger.warn({ source: "frontend" }, "Page is slow", { accessToken: "abc" });
  logger.error({ source: "frontend", count: 2 }, "twice");
  const lines = readFileSync(join(folder, "zelvanti-main.jsonl"), "utf8").split("\n");
  // Compared as raw text, so the order of the fields counts too. The debug line is missing because
  // the build is packaged. An object with nothing but a `source` disappears from the message,
  // while `count` stays behind without it.
  expect(lines).toEqual([
    `{"timestamp":"${timestamp}","level":"info","source":"backend","message":["PathManager: All required directories ensured"]}`,
    `{"timestamp":"${timestamp}","level":"warn","source":"frontend","message":["Page is slow",{"accessToken":"[REDACTED]"}]}`,
    `{"timestamp":"${timestamp}","level":"error","source":"frontend","message":[{"count":2},"twice"]}`,
    "",
  ]);
});

test("the audit log holds one detail as it is and several as a list", () => {
  auditLog("LOGOUT", { reason: "user_initiated" });
  auditLog("LOGIN");
  auditLog("LOGIN", { source: "frontend" }, 1, 2);
  // The cast lets through an empty event, which the type forbids, to reach the fallback name.
  auditLog("" as "LOGIN");
  expect(records("zelvanti-audit.jsonl")).toEqual([
    { timestamp, source: "backend", event: "LOGOUT", details: { reason: "user_initiated" } },
    { timestamp, source: "backend", event: "LOGIN", details: [] },
    { timestamp, source: "frontend", event: "LOGIN", details: [1, 2] },
    { timestamp, source: "backend", event: "UNKNOWN_EVENT", details: [] },
  ]);
});

test("a long text ends early in both logs, and never within a PAN or a token", () => {
  for (const secret of ["ABCDE1234F", "https://a.example/?code=QXNoYQ", "token=QXNoYSBSYW8"]) {
    for (let kept = 1; kept < secret.length; kept++) {
      // The secret begins after 4000 - `kept` characters, so a cut at 4000 would leave just `kept`
      // of its characters. The loop thus tries a cut at every place within it.
      const text = `${"word ".repeat(800).slice(kept + 1)} ${secret} and more`;
      const values = [text, [text], { [text]: { reason: [text] } }, new Error(text)];
      logger.error(...values);
      auditLog("LOGIN", ...values);
    }
  }
  for (const file of ["zelvanti-main.jsonl", "zelvanti-audit.jsonl"]) {
    const text = readFileSync(join(folder, file), "utf8");
    // Without this, records that had lost their whole text would pass the next check.
    expect(text).toContain("word word");
    expect(text).not.toMatch(/ABC|AB\*|QXN|toke|more/);
  }
});

test("a development build keeps everything and shows it", () => {
  const shown = vi.spyOn(console, "log").mockImplementation(() => {});
  useFreshLogs({ isPackaged: false });
  logger.debug("Folder made:", { name: "logs", pin: 1234 });
  auditLog("LOGOUT", 1);
  // The printed time is local and the files' is UTC: 03:04 becomes 08:34 only in a time zone five
  // and a half hours ahead.
  expect(shown.mock.calls).toEqual([
    ["08:34:05.678 [debug] Folder made: { name: 'logs', pin: '[REDACTED]' }"],
    ["08:34:05.678 [AUDIT] LOGOUT 1"],
  ]);
  expect(records("zelvanti-main.jsonl")).toHaveLength(1);
  shown.mockRestore();
});

test("three archives are kept, and nothing is lost between them", () => {
  // One record takes a little over 50,000 bytes, spread over 25 short texts because a single long
  // one would be cut.
  const padding = Array(25).fill("x".repeat(2000));
  for (let number = 0; number < 450; number++) logger.info(number, padding);

  expect(readdirSync(folder).sort()).toEqual([
    "zelvanti-main.1.jsonl",
    "zelvanti-main.2.jsonl",
    "zelvanti-main.3.jsonl",
    "zelvanti-main.jsonl",
  ]);
  // Oldest archive first, so that the numbers come out ascending. The size is checked before a
  // record is appended, so a file exceeds the limit by less than one record.
  const kept = [3, 2, 1].flatMap((archive) => {
    const name = `zelvanti-main.${archive}.jsonl`;
    const { size } = statSync(join(folder, name));
    expect(size).toBeGreaterThan(FULL);
    expect(size).toBeLessThan(FULL + 51_000);
    return records(name);
  });
  const numbers = [...kept, ...records("zelvanti-main.jsonl")].map(({ message }) => message[0]);
  // 105 records fill a file; the first of the four full ones has gone.
  expect(numbers).toEqual(Array.from({ length: 345 }, (_, index) => index + 105));
});

test("a full log goes on when its archives can't be moved, and loses none of them", () => {
  logger.info("start");
  writeFileSync(join(folder, "zelvanti-main.1.jsonl"), "one");
  writeFileSync(join(folder, "zelvanti-main.2.jsonl"), "two");
  // A folder with something in it can't be replaced by a file, so moving archive 2 to 3 fails.
  // That move comes first, before archive 1 is touched.
  mkdirSync(join(folder, "zelvanti-main.3.jsonl", "in the way"), { recursive: true });
  const padding = "x".repeat(1_000_000);
  for (let number = 0; number < 20; number++) logger.info(number, padding);

  expect(records("zelvanti-main.jsonl").map(({ message }) => message[0])).toEqual([
    "start",
    ...Array(20).keys(),
  ]);
  expect(readFileSync(join(folder, "zelvanti-main.1.jsonl"), "utf8")).toBe("one");
  expect(readFileSync(join(folder, "zelvanti-main.2.jsonl"), "utf8")).toBe("two");
});
