/*
 * Checks the throttle behind the activity reports on a fake clock, and the table of steps at which
 * an unfinished first run resumes.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { atMostEvery } from "./session";
import { resumeStepFor } from "./start-state";

// The throttle reads `performance.now` and waits with `setTimeout`; both must follow the same fake
// clock.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test("a moving mouse is reported at once, then once a second, and its last move counts", () => {
  const reportedAt: number[] = [];
  const start = performance.now();
  const report = atMostEvery(1000, () => reportedAt.push(performance.now() - start));
  for (let moved = 0; moved < 2500; moved += 100) {
    report();
    vi.advanceTimersByTime(100);
  }
  vi.advanceTimersByTime(5000);
  // The moves stop at 2400. Those after 2000 left one report pending, which comes at 3000.
  expect(reportedAt).toEqual([0, 1000, 2000, 3000]);
  report();
  // The clock stands at 2500 + 5000 = 7500, well over a second after 3000, so this report isn't
  // delayed.
  expect(reportedAt.at(-1)).toBe(7500);
});

test.each([
  ["restore", "done", "finish"],
  ["restore", "password", "restore-setup"],
  ["restore", "email", "restore-setup"],
  ["new", "password", "master-password"],
  ["new", "email", "account-setup"],
  ["new", "done", "import-statement"],
  [null, "password", "welcome"],
] as const)("a first run on the path %s at %s resumes at %s", (path, step, resumeStep) => {
  expect(resumeStepFor(path, step)).toBe(resumeStep);
});
