import { expect, test } from "vitest";
import { consistencyTone, getConsistencyLabel, getConsistencyPercent } from "./consistency";

test.each([
  [12, 100, "Very consistent", "success"],
  [11, 92, "Very consistent", "success"],
  [10, 83, "Very consistent", "success"],
  [9, 75, "Fairly consistent", "success"],
  [8, 67, "Fairly consistent", "warning"],
  [7, 58, "Fairly consistent", "warning"],
  [6, 50, "Irregular", "warning"],
  [5, 42, "Irregular", "error"],
  [4, 33, "Irregular", "error"],
  [3, 25, "Rarely invested", "error"],
  [1, 8, "Rarely invested", "error"],
  [0, 0, "No activity", "error"],
])("%i of 12 months", (months, percent, label, tone) => {
  expect(getConsistencyPercent(months, 12)).toBe(percent);
  expect(getConsistencyLabel(months, 12)).toBe(label);
  expect(consistencyTone(percent)).toBe(tone);
});
