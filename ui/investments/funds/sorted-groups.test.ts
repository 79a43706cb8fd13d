/*
 * Sorts one list of five groups by each of four orders and compares the names that come out. Ties
 * and unknown returns are part of the list, so the cases also pin down that equal groups keep
 * their places.
 */
import { expect, test } from "vitest";
import { sortedGroups } from "./sorted-groups";

/**
 * The percentage is the negated market value, so the group worth 5 leads by value and comes last
 * by absolute return, at -5.
 */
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

/** Units from before the first statement only. */
const invented = {
  cashFlowStartDate: "2024-04-04",
  cashFlowEndDate: "2024-04-05",
  hasAnyFolioWithOpeningBalance: true,
  isInvented: true,
};

test.each([
  ["xirr_desc", ["zero", "loss", "None", "invented", "other"]],
  ["marketValue_desc", ["loss", "None", "invented", "zero", "other"]],
  ["absoluteReturn_desc", ["None", "invented", "zero", "other", "loss"]],
  ["name_asc", ["invented", "loss", "None", "other", "zero"]],
] as const)("by %s", (sortBy, names) => {
  // By yearly return, 0 and -3.2 lead. The invented 0 counts as unknown, so it stays between the
  // two nulls, as listed here.
  const groups = [
    group("None", null),
    { ...group("invented", 0), xirrMeta: invented },
    group("loss", -3.2, 5),
    group("zero", 0),
    group("other", null),
  ];
  expect(sortedGroups(groups, sortBy).map(({ accountName }) => accountName)).toEqual(names);
});
