import { expect, test, vi } from "vitest";
import { endlessPdf } from "../../../standins/statements/endless-pdf";
import { memoryOf } from "../../app/work-thread";
import { reachSessionMoment } from "../../notices/session-moments";
import { ManualClock } from "../../platform/clock";
import { useTestPlatform } from "../../platform/test-platform";
import { readStatement } from "./statement-reading";

const INVALID = { success: false, error: "Invalid PDF file" };
const GIGABYTE = 1024 * 1024 * 1024;

test.each<[string, (clock: ManualClock) => unknown, outcome: object]>([
  ["two minutes", (clock) => clock.advance(120_000), INVALID],
  [
    "a gigabyte",
    (clock) => {
      const memory = process.memoryUsage.rss();
      vi.spyOn(process.memoryUsage, "rss").mockReturnValue(memory + GIGABYTE);
      return clock.advance(1000);
    },
    INVALID,
  ],
  [
    "longer than the session",
    () => reachSessionMoment("signing-out"),
    new Error("Database connection is not available. Please re-authenticate to continue."),
  ],
])(
  "a file that takes %s is given up, and nobody waits for it meanwhile",
  async (_, happen, outcome) => {
    const clock = new ManualClock();
    useTestPlatform({ clock });
    const steps: string[] = [];
    const reading = readStatement(memoryOf(endlessPdf()), "", (step) => steps.push(step)).catch(
      (error) => error,
    );
    await expect.poll(() => steps).toEqual(["VALIDATING", "EXTRACTING"]);
    await happen(clock);
    expect(await reading).toEqual(outcome);
    vi.restoreAllMocks();
  },
);
