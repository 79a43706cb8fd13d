/*
 * Feeds lists of monthly gains through gainScale and compares the shades: beside a high of 200, a
 * gain of 50 gets 25, and beside a low of -80, a loss of 20 gets -25.
 */
import { expect, test } from "vitest";
import type { RealizedYear } from "../../../../common/records/funds";
import { gainScale } from "./heat";

test.each([
  [
    [200, 50, -80, -20, 0, null],
    [100, 25, -100, -25],
  ],
  [
    [-80, -20],
    [-100, -25],
  ],
  [[300, 0, null], [5]],
  [
    [-7, -7],
    [-5, -5],
  ],
])("the months %j have the shades %j", (gains, shades) => {
  // Only totalGainLoss is filled in, as gainScale reads nothing else of a month; hence the cast
  // below.
  const monthlyBreakdown = gains.map((totalGainLoss) => ({ totalGainLoss }));
  const scale = gainScale([{ monthlyBreakdown } as RealizedYear]);
  // Zero and null are dropped before scaling, so they have no entry in the expected shades.
  expect(gains.flatMap((gain) => (gain ? scale(gain) : []))).toEqual(shades);
});
