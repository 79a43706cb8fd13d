import { expect, test } from "vitest";
import {
  firstNumberIn,
  isPanLikeLogin,
  normalizePanLogin,
  toIsoDateOrNull,
  toNumberOrNull,
} from "./captured-values";

test("tells a PAN from other logins", () => {
  expect([" abcde1234f ", "ABCDE12345", "ravi01", ""].map(isPanLikeLogin)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(normalizePanLogin(" abcde1234f ")).toBe("ABCDE1234F");
});

test.each([
  [12.5, 12.5],
  [0, 0],
  [" 1250.5 ", 1250.5],
  ["12 shares", null],
  ["1,250", null],
  [" ", null],
  [Number.NaN, null],
  [null, null],
  [[7], null],
  [true, null],
])("reads %o as the number %o", (value, expected) => {
  expect(toNumberOrNull(value)).toBe(expected);
});

test.each([
  ["2025-03-05T18:30:00Z", "2025-03-05"],
  [" 2025-03-05 ", "2025-03-05"],
  ["05-03-2025", null],
  ["2025-03-05 18:30", null],
  [20250305, null],
])("reads %o as the day %o", (value, expected) => {
  expect(toIsoDateOrNull(value)).toBe(expected);
});

test.each([
  ["Rs. 1,23,456.00", 123456],
  ["Rs.500", 500],
  ["₹ 1,250.50 (2 lots)", 1250.5],
  ["-12.5", -12.5],
  [".75", 0.75],
  ["Not available", null],
  ["", null],
  [undefined, null],
])("finds in %j the number %o", (text, expected) => {
  expect(firstNumberIn(text)).toBe(expected);
});
