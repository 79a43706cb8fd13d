/*
 * Checks the conversions between stored values and the text people type or see: numbers in both
 * directions, dates for reading, and links reduced to an ordered list of members.
 */
import { expect, test } from "vitest";
import { fmtIsoDate, linkedMembers, numToField, parseOptionalNum } from "./values";

// Number would read "0x10" as 16, so the pattern has to refuse it. "1e999" fits the pattern but
// overflows to Infinity, which the finite check turns into null.
test.each([
  ["1,25,000", 125_000],
  ["\u202a1,25,000\u202c", 125_000],
  [" 7.25 ", 7.25],
  ["-500", -500],
  ["5e6", 5_000_000],
  [".5", 0.5],
  ["", null],
  ["  ", null],
  ["12abc", null],
  [".", null],
  ["0x10", null],
  ["1.25 lakh", null],
  ["1e999", null],
  ["Infinity", null],
])("%j in a field means %s", (text, number) => {
  expect(parseOptionalNum(text)).toBe(number);
});

test("a stored number comes back from its field as it was", () => {
  expect([125_000, 7.25, 1e21, 0].map((n) => parseOptionalNum(numToField(n)))).toEqual([
    125_000, 7.25, 1e21, 0,
  ]);
  expect([null, undefined, Number.NaN].map(numToField)).toEqual(["", "", ""]);
});

// Month 13 has the right shape but is no real date, so the stored text comes back unchanged; a
// wrong shape gives the dash.
test.each([
  ["2025-03-05", "5 Mar 2025"],
  ["2025-13-05", "2025-13-05"],
  ["2025-3-5", "—"],
  ["05/03/2025", "—"],
  ["", "—"],
])("the date %j reads %s", (stored, text) => {
  expect(fmtIsoDate(stored)).toBe(text);
});

test("the members of one role come in the order in which they were picked", () => {
  const link = (profile_id: number, role: "owner" | "nominee", display_order: number) => ({
    profile_id,
    role,
    display_order,
  });
  const links = [link(4, "owner", 1), link(9, "nominee", 0), link(7, "owner", 0)];
  expect(linkedMembers(links, "owner")).toEqual([7, 4]);
});
