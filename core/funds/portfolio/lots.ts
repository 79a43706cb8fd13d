/** Matches the units that leave a folio with the purchases that they came from: first in, first out. */
import { DecimalMath } from "../../../common/money";
import {
  isGift,
  isPriceElsewhere,
  kindOf,
  type Movement,
  type MovementKind,
  priceOf,
  withoutReversals,
} from "./movements";

const { add, divide, subtract, multiply } = DecimalMath;

/** A transaction with what matching has found out about it. */
export interface Matched<Row extends Movement = Movement> {
  row: Row;
  kind: MovementKind;
  /** Of a purchase the units still held, of others those that no purchase was found for. */
  left: number;
  /** Sold units, what they had cost and what they brought. Units moved away have a cost only. */
  sold: number;
  cost: number;
  value: number;
}

/** The rows come, and go, oldest first. A sale may take units of a later purchase, too. */
export function matchLots<Row extends Movement>(rows: readonly Row[]): Matched<Row>[] {
  const matched: Matched<Row>[] = [];
  const lots: Matched<Row>[] = [];
  for (const row of withoutReversals(rows)) {
    const kind = kindOf(row);
    if (kind === "other") continue;
    const one = { row, kind, left: Math.abs(row.units ?? 0), sold: 0, cost: 0, value: 0 };
    matched.push(one);
    if (kind === "purchase") lots.push(one);
  }
  let oldest = 0;
  for (const leaving of matched) {
    if (leaving.kind !== "redemption" && leaving.kind !== "moved") continue;
    while (leaving.left > 0 && oldest < lots.length) {
      const lot = lots[oldest]!;
      const units = Math.min(leaving.left, lot.left);
      const cost = multiply(units, priceOf(lot.row));
      leaving.left = subtract(leaving.left, units);
      lot.left = subtract(lot.left, units);
      leaving.cost = add(leaving.cost, cost);
      if (leaving.kind === "redemption") {
        const value = multiply(units, priceOf(leaving.row));
        leaving.sold = add(leaving.sold, units);
        leaving.value = add(leaving.value, value);
        lot.sold = add(lot.sold, units);
        lot.cost = add(lot.cost, cost);
        lot.value = add(lot.value, value);
      }
      if (lot.left === 0) oldest++;
    }
  }
  return matched;
}

/**
 * Gives units that came without a price, and gifts, the one that the statement leaves for them:
 * `totalCost` is what all units still held had cost. Where none of them is held any more, there is
 * none to be found, and a gift keeps the price of its day.
 */
export function withPricesFound<Row extends Movement>(
  rows: readonly Row[],
  totalCost: number,
): readonly Row[] {
  const priced = withRestShared(rows, totalCost, isPriceElsewhere, () => 1);
  return withRestShared(priced, totalCost, isGift, priceOf);
}

/** `weightOf` tells how the meant rows share what the others leave of the cost. */
function withRestShared<Row extends Movement>(
  rows: readonly Row[],
  totalCost: number,
  isMeant: (row: Row) => boolean,
  weightOf: (row: Row) => number,
): readonly Row[] {
  if (!rows.some(isMeant)) return rows;
  let units = 0;
  let weight = 0;
  let cost = totalCost;
  const held = new Set<Row>();
  for (const { row, kind, left } of matchLots(rows)) {
    if (kind !== "purchase" || left === 0) continue;
    if (isMeant(row)) {
      held.add(row);
      units = add(units, left);
      weight = add(weight, multiply(left, weightOf(row)));
    } else cost = subtract(cost, multiply(left, priceOf(row)));
  }
  if (units < LEAST_HELD || weight === 0 || cost <= 0) return rows;
  const share = divide(cost, weight);
  return rows.map((row) => {
    // One that is gone keeps the price that it has: a later gift says nothing about it.
    if (!isMeant(row) || kindOf(row) !== "purchase" || (row.nav && !held.has(row))) return row;
    const nav = multiply(share, weightOf(row));
    return { ...row, nav, amount: multiply(nav, row.units ?? 0) };
  });
}

/**
 * What the units had cost that were there at the end of each day. The days come oldest first.
 * Nothing has to be matched for each of them: what had left by then came from the oldest purchases.
 */
export function costHeldOn(rows: readonly Movement[], days: readonly string[]): number[] {
  const counted = withoutReversals(rows);
  const lots: { row: Movement; left: number }[] = [];
  let next = 0;
  let oldest = 0;
  let leaving = 0;
  let units = 0;
  let cost = 0;
  return days.map((day) => {
    for (; next < counted.length && counted[next]!.date <= day; next++) {
      const row = counted[next]!;
      const count = Math.abs(row.units ?? 0);
      const kind = kindOf(row);
      if (kind === "purchase") {
        lots.push({ row, left: count });
        units = add(units, count);
        cost = add(cost, multiply(count, priceOf(row)));
      } else if (kind === "redemption" || kind === "moved") leaving = add(leaving, count);
    }
    while (leaving > 0 && oldest < lots.length) {
      const lot = lots[oldest]!;
      const taken = Math.min(leaving, lot.left);
      leaving = subtract(leaving, taken);
      lot.left = subtract(lot.left, taken);
      units = subtract(units, taken);
      cost = subtract(cost, multiply(taken, priceOf(lot.row)));
      if (lot.left === 0) oldest++;
    }
    return units < LEAST_HELD ? 0 : cost;
  });
}

/** Fewer units than these are what rounding has left behind. */
export const LEAST_HELD = 0.01;
