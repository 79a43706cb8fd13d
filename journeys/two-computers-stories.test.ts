/** Whatever several computers do by chance, no edit disappears and nobody stays locked out. */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { Household } from "../standins/computer/household";
import { tellStory } from "../standins/computer/random-story";

describe.each<[kind: string, names: string[], isWild: boolean, seeds: string]>([
  /** `STORIES=417` tells one again, `STORIES=1-500` many. */
  ["random", ["A", "B"], false, process.env.STORIES ?? "1-10"],
  /** Three computers, wrong clocks, lapsed sign-ins, a full drive, restored disks, naps of a day. */
  ["wild", ["A", "B", "C"], true, process.env.WILD_STORIES ?? "1"],
])("%s stories", (_kind, names, isWild, seeds) => {
  let household: Household;
  beforeAll(async () => {
    household = await Household.setUp(names);
  });
  afterAll(() => household?.close());

  const [from = 1, to = from] = seeds.split("-").map(Number);
  for (let seed = from; seed <= to; seed++) {
    it(`number ${seed}`, async () => {
      const steps = 40 + ((seed * 37) % 200);
      const { faults, log } = await tellStory(household, seed, steps, { isWild });
      expect(faults, log.join("\n")).toEqual([]);
    });
  }
});
