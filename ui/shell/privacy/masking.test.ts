/*
 * Pins down the exact text that the masking functions give, mostly as tables of an input and its
 * masked form. Most cases run twice, hidden and shown, so that they also prove the plain text
 * comes through unchanged. The rows sit at the edges of the rules: lengths around four characters,
 * malformed addresses, and words that only resemble a unit or a code.
 */
import { expect, test } from "vitest";
import { getDisplayValue, maskEmail, maskTooltipContent } from "./masking";

// Four characters are the fewest that keep their ends. The phone number is first reduced to
// 919876543210, hence 91 and 10.
test.each([
  ["ABC", "identifier", "∗∗∗∗∗∗∗∗∗∗∗∗"],
  ["ABCD", "identifier", "AB∗∗∗∗∗∗∗∗CD"],
  ["", "name", "∗∗∗∗∗∗∗∗∗∗∗∗"],
  ["Asha Rao", "name", "As∗∗∗∗∗∗∗∗ao"],
  ["ABCDE 1234F", "pan", "AB∗∗∗∗∗∗∗∗4F"],
  ["+91 98765 43210", "phone", "91∗∗∗∗∗∗∗∗10"],
  [0, "currency", "****"],
  [-1500, "currency", "****"],
] as const)("%j as %s reads %s", (value, type, masked) => {
  expect(getDisplayValue(value, type, true)).toBe(masked);
  expect(getDisplayValue(value, type, false)).toBe(String(value));
});

test("a login without a user name shows no letter of one", () => {
  expect(getDisplayValue(null, "identifier", true)).toBe("∗∗∗∗∗∗∗∗∗∗∗∗");
  expect(getDisplayValue(null, "identifier", false)).toBe("");
});

test.each([
  ["firstlast1@example.com", "fi∗∗∗∗∗∗∗∗t1@example.com"],
  ["abc@example.com", "∗∗∗∗∗∗∗∗∗∗∗∗@example.com"],
  ["no address", "∗∗∗∗∗∗∗∗∗∗∗∗"],
  ["nobody@", "∗∗∗∗∗∗∗∗∗∗∗∗"],
  ["four@example.com@rest", "fo∗∗∗∗∗∗∗∗ur@example.com"],
])("the e-mail address %s reads %s", (address, masked) => {
  expect(maskEmail(address)).toBe(masked);
});

// "Lakme" survives because its L is no whole word, and XIRR because a code has at least five
// characters.
test.each([
  ["Invested ₹1,23,456.78, loss -₹500", "Invested ₹****, loss -₹****"],
  ["Worth ₹1.25 Cr, down -₹1.50 K today", "Worth ₹****, down -₹**** today"],
  ["₹100 L in all", "₹**** in all"],
  ["₹500 Lakme", "₹**** Lakme"],
  ["₹1,23,456, then", "₹**** then"],
  ["Folio 12345678 of ABCDE1234F", "Folio 12∗∗∗∗∗∗∗∗78 of AB∗∗∗∗∗∗∗∗4F"],
  ["12345.678 units", "12∗∗∗∗∗∗∗∗45.678 units"],
  ["NAV and XIRR", "NAV and XIRR"],
  ["Write to asha.rao@example.com", "Write to as∗∗∗∗∗∗∗∗ao@example.com"],
])("inside a sentence: %s", (text, masked) => {
  expect(maskTooltipContent(text, true)).toBe(masked);
  expect(maskTooltipContent(text, false)).toBe(text);
});
