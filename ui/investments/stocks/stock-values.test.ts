import { expect, test } from "vitest";
import type { DematBucket } from "../../../common/records/stocks";
import { resolveDpIdsForBuckets, stockDisplayValue, truncateName } from "./stock-values";

test("a name of seventeen letters is cut to sixteen", () => {
  expect(truncateName("TATA CONSUMER PRO")).toBe("TATA CONSUMER...");
  expect(truncateName("TATA CONSUMER PR")).toBe("TATA CONSUMER PR");
  expect([truncateName(null), truncateName("")]).toEqual([null, ""]);
});

test("shares without a price count by their number", () => {
  const values = [0, null, 5].map((totalValue) =>
    stockDisplayValue({ totalValue, totalBalance: 12 }),
  );
  expect(values).toEqual([12, 12, 5]);
});

test("the demat accounts of the chosen family accounts keep their order", () => {
  const buckets = [
    { identifier: "a", dpIds: [3, 1] },
    { identifier: "b", dpIds: [2] },
    { identifier: "c", dpIds: [3] },
  ] as DematBucket[];
  expect(resolveDpIdsForBuckets(buckets, ["c", "a"])).toEqual([3, 1, 3]);
  expect(resolveDpIdsForBuckets(buckets, [])).toEqual([]);
});
