/** Whatever several computers do by chance, no edit disappears and nobody stays locked out. */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { Household } from "../standins/computer/household";
import { type StoryKind, tellStory } from "../standins/computer/random-story";

describe.each<[kind: StoryKind, names: string[], seeds: string]>([
  /** `STORIES=417` tells one again, `STORIES=1-500` many. */
  ["random", ["A", "B"], process.env.STORIES ?? "1-10"],
  ["evening", ["A", "B"], process.env.STORIES ?? "1-4"],
  /** Three computers, wrong clocks, lapsed sign-ins, a full drive, restored disks, naps of a day. */
  ["wild", ["A", "B", "C"], process.env.WILD_STORIES ?? "1"],
])("%s stories", (kind, names, seeds) => {
  let household: Household;
  beforeAll(async () => {
    household = await Household.setUp(names);
  });
  afterAll(() => household?.close());

  const [from = 1, to = from] = seeds.split("-").map(Number);
  for (let seed = from; seed <= to; seed++) {
    it(`number ${seed}`, async () => {
      const steps = 40 + ((seed * 37) % (kind === "evening" ? 60 : 200));
      const { faults, log } = await tellStory(household, seed, steps, kind);
      expect(faults, log.join("\n")).toEqual([]);
    });
  }
});
