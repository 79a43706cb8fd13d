import { expect, test, vi } from "vitest";
import { endlessPdf } from "../../../standins/statements/endless-pdf";
import { smallStatement } from "../../../standins/statements/small-statement";
import { drawStatement } from "../../../standins/statements/statement-pdf";
import { logger } from "../../app/log";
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

test("what a statement says is shortened before the core gets it for the log", async () => {
  useTestPlatform();
  const logged = vi.spyOn(logger, "debug");
  const statement = smallStatement();
  statement.folios[0]!.schemeName = "Alpha https://a.example/flexi-cap Fund";
  const file = memoryOf(Buffer.from(await drawStatement(statement)));
  expect(await readStatement(file, "", () => {})).toMatchObject({ success: true });
  const folio = expect.objectContaining({ schemeName: "Alpha https://a.example Fund" });
  expect(logged).toHaveBeenCalledWith("Folio validation check", folio);
});
