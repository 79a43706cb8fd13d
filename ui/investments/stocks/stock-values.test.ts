/*
 * Pins down the edges of the helpers that the stock screens share: where a name is cut, when
 * shares stand in for rupees, and in what order account ids come out. The functions are pure, so
 * nothing is set up or mocked.
 */
import { expect, test } from "vitest";
import type { DematBucket } from "../../../common/records/stocks";
import {
  formatDisplayValue,
  resolveDpIdsForBuckets,
  stockDisplayValue,
  truncateName,
} from "./stock-values";

// Thirteen letters and three dots make sixteen; null and the empty string come back unchanged.
test("a name of seventeen letters is cut to sixteen", () => {
  expect(truncateName("TATA CONSUMER PRO")).toBe("TATA CONSUMER...");
  expect(truncateName("TATA CONSUMER PR")).toBe("TATA CONSUMER PR");
  expect([truncateName(null), truncateName("")]).toEqual([null, ""]);
});

// A value of 0 is treated like null, and exactly one share is singular.
test.each([
  [0, 12, 12, "12 shares"],
  [null, 1250.5, 1250.5, "1,250.5 shares"],
  [null, 1, 1, "1 share"],
  [125_000, 12, 125_000, "1.25 L"],
])("worth %o, %d shares are drawn as %d, and say %s", (totalValue, totalBalance, size, words) => {
  const holding = { totalValue, totalBalance };
  expect([stockDisplayValue(holding), formatDisplayValue(holding)]).toEqual([size, words]);
});

// The order is that of the buckets and not of the choice, and the id 3, held by two of them, is
// kept twice.
test("the demat accounts of the chosen family accounts keep their order", () => {
  const buckets = [
    { identifier: "a", dpIds: [3, 1] },
    { identifier: "b", dpIds: [2] },
    { identifier: "c", dpIds: [3] },
  ] as DematBucket[];
  expect(resolveDpIdsForBuckets(buckets, ["c", "a"])).toEqual([3, 1, 3]);
  expect(resolveDpIdsForBuckets(buckets, [])).toEqual([]);
});
