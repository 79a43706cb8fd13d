import { expect, test } from "vitest";
import { initialOf, isFiniteNumber, isGender, isNonEmptyString, isUrl, toTitleCase } from "./text";

test("brings words into title case with single spaces", () => {
  expect(toTitleCase("  fixed   DEPOSIT ")).toBe("Fixed Deposit");
  expect(toTitleCase("A.P.J. ABDUL kalam")).toBe("A.P.J. Abdul Kalam");
  expect(toTitleCase("s.M.KRISHNA D'SOUZA Ann-LEE No.12 LTD.PUNE")).toBe(
    "S.M.Krishna D'souza Ann-lee No.12 Ltd.pune",
  );
  expect(toTitleCase("  ")).toBe("");
  expect(toTitleCase(undefined)).toBe("");
});

test("takes the first letter of a name whole, however many characters it is", () => {
  const names = [" asha Rao", "👩🏽‍🌾 Asha", "🇮🇳", "की", " ", null];
  expect(names.map(initialOf)).toEqual(["A", "👩🏽‍🌾", "🇮🇳", "की", "", ""]);
});

test("tells what a value is", () => {
  expect([isGender("Male"), isGender("male")]).toEqual([true, false]);
  expect([isUrl("upi://pay"), isUrl("bank.example")]).toEqual([true, false]);
  expect([isNonEmptyString(" x"), isNonEmptyString(" \n"), isNonEmptyString(1)]).toEqual([
    true,
    false,
    false,
  ]);
  expect([isFiniteNumber(0), isFiniteNumber("0"), isFiniteNumber(Number.NaN)]).toEqual([
    true,
    false,
    false,
  ]);
});
