/*
 * Checks that spelling variants of a frequency give the right suffix, and that unknown, empty or
 * null ones give none.
 */
import { expect, test } from "vitest";
import { formatPremiumFrequencySuffix } from "./premium-frequency";

test.each([
  ["Half-Yearly", "/ half-yr"],
  [" half_yearly ", "/ half-yr"],
  ["Yearly", "/ yr"],
  ["single-premium", "single"],
  ["weekly", ""],
  ["", ""],
  [null, ""],
])("a premium due %j has %j behind it", (frequency, suffix) => {
  expect(formatPremiumFrequencySuffix(frequency)).toBe(suffix);
});
