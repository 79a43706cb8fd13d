/*
 * Checks which segments `sharesOf` keeps and what total it divides by, with the results read as
 * formatted text.
 */
import { expect, test } from "vitest";
import { formatShare, sharesOf } from "./shares";

const segments = [300, 0, 100, -50].map((value) => ({ id: `${value}`, label: "", value }));
const shares = (total?: number) =>
  sharesOf(segments, total).map(({ sharePercent }) => formatShare(sharePercent));

test("shares are those of the given total, or of what is drawn", () => {
  // Zero and -50 drop out, leaving 400 as the total.
  expect(shares()).toEqual(["75.0%", "25.0%"]);
  expect(shares(800)).toEqual(["37.5%", "12.5%"]);
  expect(shares(0)).toEqual([]);
  expect(sharesOf([])).toEqual([]);
});
