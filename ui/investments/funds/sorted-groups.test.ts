import { expect, test } from "vitest";
import { sortedGroups } from "./sorted-groups";

const group = (accountName: string, xirr: number | null, currentMarketValue = 0) => ({
  accountName,
  xirr,
  unrealized: {
    currentMarketValue,
    totalGainLossPercentage: -currentMarketValue,
    totalInvestedValue: 0,
    totalGainLoss: 0,
  },
});

test.each([
  ["xirr_desc", ["zero", "loss", "None", "other"]],
  ["marketValue_desc", ["loss", "None", "zero", "other"]],
  ["absoluteReturn_desc", ["None", "zero", "other", "loss"]],
  ["name_asc", ["loss", "None", "other", "zero"]],
] as const)("by %s", (sortBy, names) => {
  const groups = [
    group("None", null),
    group("loss", -3.2, 5),
    group("zero", 0),
    group("other", null),
  ];
  expect(sortedGroups(groups, sortBy).map(({ accountName }) => accountName)).toEqual(names);
});
