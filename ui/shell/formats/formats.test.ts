import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { formatDateDisplay, formatDay, formatTimeAgo, formatTimestampLong } from "./dates";
import {
  formatCurrencyLong,
  formatCurrencyShort,
  formatIndianNumberShort,
  getReturnColor,
} from "./money";

test.each([
  [0, "₹0.00"],
  [500, "₹500.00"],
  [1_000, "₹1 K"],
  [1_500, "₹1.50 K"],
  [999.995, "₹1000.00"],
  [9_999_999, "₹100 L"],
  [10_000_000, "₹1 Cr"],
  [12_345_678, "₹1.23 Cr"],
  [123_456_789_012, "₹12345.68 Cr"],
  [-1_500, "-₹1.50 K"],
  [-0.004, "-₹0.00"],
])("%d in short is %s", (amount, text) => {
  expect(formatCurrencyShort(amount)).toBe(text);
});

test.each([
  [999, "999"],
  [999.5, "999.50"],
  [1.005, "1"],
  [2_500_000, "25 L"],
  [-2_500_000, "-25 L"],
])("%d on an axis is %s", (amount, text) => {
  expect(formatIndianNumberShort(amount)).toBe(text);
});

test.each([
  [12_345_678, "₹1,23,45,678.00"],
  [1_234_567.891, "₹12,34,567.89"],
  [-1_234.5, "-₹1,234.50"],
  [0.125, "₹0.13"],
])("%d in full is %s", (amount, text) => {
  expect(formatCurrencyLong(amount)).toBe(text);
});

test("gains, losses and nothing have their colours", () => {
  expect([0.01, -0.01, 0, Number.NaN].map(getReturnColor)).toEqual([
    "success.dark",
    "error.dark",
    "text.secondary",
    "text.secondary",
  ]);
});

test.each([
  ["2024-03-31", "31-Mar-2024"],
  ["2024-03-31 10:20:30", "31-Mar-2024"],
  ["2024-03-31 20:00:00", "01-Apr-2024"],
  ["abc", "abc"],
  ["  ", "  "],
  ["", ""],
  [null, ""],
  [undefined, ""],
])("the day of %j reads %j", (stored, text) => {
  expect(formatDateDisplay(stored)).toBe(text);
});

test.each([
  ["2024-04-05", "05 Apr 2024"],
  ["abc", "Invalid Date"],
  [null, ""],
])("in words the day of %j is %j", (stored, text) => {
  expect(formatDay(stored)).toBe(text);
});

test.each([
  ["2024-03-31 09:35:00", "31st Mar 2024, 3:05 PM"],
  ["2024-03-31T09:35:00.000Z", "31st Mar 2024, 3:05 PM"],
  ["2024-03-31T15:05:00+05:30", "31st Mar 2024, 3:05 PM"],
  ["2024-03-31", "31st Mar 2024, 5:30 AM"],
  ["2024-03-31T09:35:00-05:00", "Unknown"],
  [" ", "Never"],
  [null, "Never"],
])("the moment %j reads %s", (stored, text) => {
  expect(formatTimestampLong(stored)).toBe(text);
});

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-12-31T10:00:00Z") }));
afterEach(() => vi.useRealTimers());

test.each([
  ["2026-12-31 09:57:00", "3 minutes ago"],
  ["2027-01-05 10:00:00", "in 5 days"],
  ["abc", "Unknown"],
  [null, "Never"],
])("how long ago %j was: %s", (stored, text) => {
  expect(formatTimeAgo(stored)).toBe(text);
});
