import Big from "big.js";
import { expect, test } from "vitest";
import { Decimal, DecimalMath, formatRupeesShort, roundRupees } from "./money";

test("computes with the decimals that people see", () => {
  expect(DecimalMath.add(0.1, 0.2)).toBe(0.3);
  expect(DecimalMath.subtract(0.3, 0.1)).toBe(0.2);
  expect(DecimalMath.multiply(1.005, 1000)).toBe(1005);
  expect(DecimalMath.multiply(0, -5)).toBe(0);
  expect(DecimalMath.divide(1, 3)).toBe(0.333333333333333);
  expect(DecimalMath.divide(2, 3)).toBe(0.666666666666667);
  expect(DecimalMath.divide(5, 0)).toBe(0);
  expect(DecimalMath.divide(0, 0)).toBe(0);
});

test("is as exact as the decimal library, whatever the size and the decimals", () => {
  let state = 7;
  const chance = (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
  const figure = () =>
    Number(`${chance(2) ? "-" : ""}${chance(10 ** chance(10))}.${chance(10 ** chance(10))}`);
  const pairs = Array.from({ length: 100_000 }, () => [figure(), figure()] as const);
  const wrong = pairs.filter(([left, right]) => {
    const exact = new Decimal(left);
    return (
      DecimalMath.add(left, right) !== exact.plus(right).toNumber() ||
      DecimalMath.subtract(left, right) !== exact.minus(right).toNumber() ||
      DecimalMath.multiply(left, right) !== exact.times(right).toNumber()
    );
  });
  expect(wrong).toEqual([]);
});

test("only quotients are cut", () => {
  expect(DecimalMath.multiply(1e-10, 1e-10)).toBe(1e-20);
  expect(new Decimal("0.0000000001").times("0.0000000003").toFixed()).toBe(
    "0.00000000000000000003",
  );
});

test("refuses what is no number", () => {
  expect(() => DecimalMath.add(Number.NaN, 1)).toThrow(/invalid number/i);
  expect(() => DecimalMath.divide(1, Number.POSITIVE_INFINITY)).toThrow(/invalid number/i);
  expect(() => DecimalMath.divide(Number.NaN, 0)).not.toThrow();
});

test("other users of the library don't change how money is computed", () => {
  const before = Big.DP;
  Big.DP = 2;
  expect(DecimalMath.divide(2, 3)).toBe(0.666666666666667);
  Big.DP = before;
});

test.each([
  [2.5, 3],
  [-2.5, -3],
  [2.4999, 2],
  [-0.4, 0],
])("rounds %s rupees to %s", (value, rounded) => {
  expect(roundRupees(new Decimal(value))).toBe(rounded);
});

test.each([
  [12_500_000, "₹1.25 Cr"],
  [250_000, "₹2.50 L"],
  [1_000, "₹1 K"],
  [999.5, "₹999.50"],
  [0, "₹0.00"],
  [-20_000_000, "-₹2 Cr"],
  [-0.004, "-₹0.00"],
  [9_999_999.999, "₹100 L"],
])("writes %s as %s", (amount, text) => {
  expect(formatRupeesShort(amount)).toBe(text);
});
