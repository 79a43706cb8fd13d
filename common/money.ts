/** Money, units and prices in exact decimals, and the short way to write an amount of rupees. */
import Big from "big.js";

/**
 * The one decimal type for money, apart from whatever else uses the library: quotients are cut to
 * 15 decimal places, and a tie rounds away from zero.
 */
export const Decimal = Big();
Decimal.DP = 15;
Decimal.RM = Decimal.roundHalfUp;

export type Decimal = Big;

/**
 * Computes with ordinary numbers as if they were the decimals that people see: 0.1 + 0.2 is 0.3.
 * Everyday figures are counted in whole small parts, which is as exact as the decimal library and
 * many times quicker; the library takes what is larger or finer.
 */
export class DecimalMath {
  static add(left: number, right: number): number {
    const sum = countOf(left, PARTS) + countOf(right, PARTS);
    return Number.isNaN(sum) ? toNumber(new Decimal(left).plus(right)) : sum / PARTS + 0;
  }

  static subtract(left: number, right: number): number {
    const rest = countOf(left, PARTS) - countOf(right, PARTS);
    return Number.isNaN(rest) ? toNumber(new Decimal(left).minus(right)) : rest / PARTS + 0;
  }

  /** Quickest with units first and their price second. */
  static multiply(left: number, right: number): number {
    const product = countOf(left, UNIT_PARTS) * countOf(right, PRICE_PARTS);
    return Number.isSafeInteger(product)
      ? product / PARTS + 0
      : toNumber(new Decimal(left).times(right));
  }

  /** Dividing by zero gives 0: a share of nothing is nothing. */
  static divide(left: number, right: number): number {
    return right === 0 ? 0 : toNumber(new Decimal(left).div(right));
  }
}

/** Units have three decimals and prices four, so their products have seven. */
const UNIT_PARTS = 1e3;
const PRICE_PARTS = 1e4;
const PARTS = UNIT_PARTS * PRICE_PARTS;

/** Up to fifteen digits every decimal has a number of its own. */
const MOST_COUNTED = 1e15;

/** How many of such parts the number has, or NaN when they aren't whole or too many. */
function countOf(value: number, parts: number): number {
  const count = Math.round(value * parts);
  return count / parts === value && Math.abs(count) < MOST_COUNTED ? count : Number.NaN;
}

/** 0 of nothing. */
export function percentOf(part: number, whole: number): number {
  return DecimalMath.multiply(DecimalMath.divide(part, whole), 100);
}

/** Null for an amount that is missing, unreadable, zero or negative. */
export function positiveAmount(value: number | null | undefined): number | null {
  return value != null && Number.isFinite(value) && value > 0 ? value : null;
}

/** Adds up the positive amounts and tells how many there were. */
export function sumPositive(amounts: (number | null)[]): { total: number; count: number } {
  const positive = amounts.flatMap((amount) => positiveAmount(amount) ?? []);
  return { total: positive.reduce((total, amount) => total + amount, 0), count: positive.length };
}

export function roundRupees(value: Decimal): number {
  return toNumber(value.round(0, Decimal.roundHalfUp));
}

/** What no number can hold becomes the largest one, so that it can be added to others. */
function toNumber(value: Decimal): number {
  const number = Math.min(Math.max(value.toNumber(), -Number.MAX_VALUE), Number.MAX_VALUE);
  // This turns a negative zero, which would be shown as "-0", into a plain one.
  return number + 0;
}

const UNITS = [
  { size: 10_000_000, name: "Cr" },
  { size: 100_000, name: "L" },
  { size: 1_000, name: "K" },
];

/** 12,500,000 is "₹1.25 Cr", -2,000 is "-₹2 K", 999.5 is "₹999.50". */
export function formatRupeesShort(amount: number): string {
  const sign = amount < 0 ? "-" : "";
  const magnitude = Math.abs(amount);
  const unit = UNITS.find(({ size }) => magnitude >= size);
  if (!unit) return `${sign}₹${magnitude.toFixed(2)}`;
  const figure = (magnitude / unit.size).toFixed(2).replace(/\.00$/, "");
  return `${sign}₹${figure} ${unit.name}`;
}
