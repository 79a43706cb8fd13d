/**
 * Compares the figures with a slow version that looks at every pair of rows, matches anew for each day
 * and leaves every sum to the decimal library.
 */
import { expect, test } from "vitest";
import { formatIsoDate } from "../../../common/dates";
import { Decimal } from "../../../common/money";
import type { TransactionType } from "../../../common/records/funds";
import { seededChance } from "../../../standins/statements/random-statement";
import { cashFlowOf } from "./cash-flows";
import type { FolioHistory } from "./gains";
import { investmentHistory } from "./history";
import { matchLots } from "./lots";
import { evaluate, performanceOf } from "./performance";
import { type ListedRow, realizedByYear } from "./realized";
import { folio, type Line } from "./test-folio";

const FOLIOS = 3_000;
const TODAY = "2024-05-20";

type Folio = FolioHistory<ListedRow>;

interface Lot {
  row: ListedRow;
  units: Decimal;
}

const big = (value: number | null) => new Decimal(value ?? 0);
const total = (values: Decimal[]) => values.reduce((sum, value) => sum.plus(value), big(0));
const isMoved = ({ type, units, nav }: ListedRow) =>
  type === "ADDITIONAL_ALLOTMENT" && units! < 0 && nav === 0;

/** Rows that another row took back are gone, and so is that one. */
function counted(rows: readonly ListedRow[]): ListedRow[] {
  const gone = new Set<ListedRow>();
  rows.forEach((row, index) => {
    if (row.units === 0 || row.nav === 0) return;
    const earlier = rows
      .slice(0, index)
      .findLast(
        (other) =>
          !gone.has(other) &&
          other.type === row.type &&
          other.nav === row.nav &&
          other.units === -row.units!,
      );
    if (earlier) gone.add(earlier).add(row);
  });
  return rows.filter((row) => !gone.has(row));
}

function match(rows: ListedRow[]) {
  const lots: Lot[] = rows
    .filter(({ units }) => units! > 0)
    .map((row) => ({ row, units: big(row.units) }));
  const leaving = rows.filter(({ units }) => units! < 0);
  const parts = leaving.flatMap((row) => {
    let due = big(row.units).abs();
    return lots.map((lot) => {
      const units = due.lt(lot.units) ? due : lot.units;
      due = due.minus(units);
      lot.units = lot.units.minus(units);
      return { row, units, cost: units.times(lot.row.nav!), value: units.times(row.nav!) };
    });
  });
  const units = total(lots.map((lot) => lot.units));
  const costs = lots.map((lot) => lot.units.times(lot.row.nav!));
  return { lots, units, cost: units.lt(0.01) ? big(0) : total(costs), parts };
}

function figuresOf({ details, rows }: Folio) {
  const kept = counted(rows);
  const { lots, units, cost, parts } = match(kept);
  const sold = parts.filter(({ row }) => !isMoved(row));
  const dividends = kept.filter(({ type, units }) => type === "DIVIDEND_PAYOUT" && !units);
  const payout = total(dividends.map(({ amount }) => big(amount).abs()));
  const gains = lots
    .filter((lot) => lot.units.gt(0.01))
    .map((lot) => lot.units.times(big(details.currentNav).minus(lot.row.nav!)));
  const isHeld = units.gte(0.01);
  return {
    realizedCost: total(sold.map((part) => part.cost)),
    realizedValue: total(sold.map((part) => part.value)),
    realizedGain: total(sold.map((part) => part.value.minus(part.cost))).plus(payout),
    heldCost: cost,
    heldValue: isHeld ? units.times(details.currentNav) : big(0),
    heldGain: isHeld ? total(gains) : big(0),
    soldUnits: total(sold.map((part) => part.units)),
    heldUnits: isHeld ? units : big(0),
  };
}

const NEXT_YEAR = { "2021": "21-22", "2022": "22-23", "2023": "23-24" } as const;

function historyOf({ rows }: Folio) {
  const kept = counted(rows);
  const money = (from: string, to: string, sign: 1 | -1, types: TransactionType[]) =>
    total(
      kept
        .filter(({ date, type }) => date >= from && date <= to && types.includes(type))
        .filter(({ units }) => units! * sign > 0)
        .map(({ amount }) => big(amount).abs()),
    );
  return Object.entries(NEXT_YEAR).flatMap(([year, label]) => {
    const [from, to] = [`${year}-04-01`, `${Number(year) + 1}-03-31`];
    if (rows[0]!.date > to) return [];
    return {
      fyLabel: `FY ${label}`,
      netInvestment: match(kept.filter(({ date }) => date <= to)).cost,
      invested: money(from, to, 1, ["PURCHASE", "SWITCH_IN", "TRANSFER_IN"]),
      redeemed: money(from, to, -1, ["REDEMPTION", "SWITCH_OUT", "TRANSFER_OUT"]),
    };
  });
}

/** Few days, units and prices, so that rows often meet; a few figures are large or fine. */
function randomFolio(chance: () => number): Folio {
  const whole = (most: number) => Math.floor(chance() * (most + 1));
  const pick = <Item>(items: readonly Item[]) => items[whole(items.length - 1)]!;
  const dates = Array.from({ length: 1 + whole(25) }, () =>
    formatIsoDate(new Date(2021, 4, 1 + whole(1_100))),
  ).sort();
  const units = () =>
    chance() < 0.3 ? pick([10, 100, 0.005]) : whole(2_000_000) / pick([1e3, 1e3, 1e3, 1e5, 1]);
  const nav = () => (chance() < 0.4 ? pick([10, 12.5]) : (1 + whole(9e7)) / pick([1e4, 1e4, 1e6]));
  const lines = dates.map((date): Line => {
    const kind = whole(9);
    if (kind === 0) return [date, "DIVIDEND_PAYOUT", 0, 0, whole(1e6) / 100];
    if (kind === 1) return [date, "STAMP_DUTY", 0, 0, 0.05];
    if (kind === 2) return [date, "ADDITIONAL_ALLOTMENT", pick([-1, 1]) * units(), 0, 0];
    if (kind === 3) return [date, "PURCHASE", -units(), nav()];
    if (kind <= 5) return [date, pick(["REDEMPTION", "SWITCH_OUT"] as const), -units(), nav()];
    return [date, pick(["PURCHASE", "PURCHASE", "SWITCH_IN"] as const), units(), nav()];
  });
  const made = folio(lines, { currentNav: nav(), currentNavDate: TODAY });
  // A folio never holds less than nothing, whatever the rows say.
  const closingUnits = match(counted(made.rows)).units.toNumber();
  return { ...made, details: { ...made.details, closingUnits } };
}

const folios = Array.from({ length: FOLIOS }, (_, seed) => randomFolio(seededChance(seed)));

/** Compared to the paisa, or to the last digits that a number of this size has. */
function expectSame(actual: object[], expected: Record<string, Decimal | string>[]) {
  const wrong = expected.flatMap((one, index) =>
    Object.entries(one)
      .map(([name, value]) => ({ index, name, value, got: actual[index]?.[name as never] }))
      .filter(({ value, got }) =>
        typeof value === "string"
          ? got !== value
          : !(Math.abs(Number(got) - value.toNumber()) < 0.005 + Math.abs(Number(got)) * 1e-14),
      ),
  );
  expect(wrong.slice(0, 5)).toEqual([]);
  expect(actual).toHaveLength(expected.length);
}

test("gains are those of the slow version", () => {
  const actual = folios.map((each) => {
    const { realized, unrealized, units } = evaluate(each).gains;
    return {
      realizedCost: realized.totalInvestedValue,
      realizedValue: realized.totalRedemptionValue,
      realizedGain: realized.totalGainLoss,
      heldCost: unrealized.totalInvestedValue,
      heldValue: unrealized.currentMarketValue,
      heldGain: unrealized.totalGainLoss,
      soldUnits: units.totalRedeemedUnits,
      heldUnits: units.totalCurrentUnits,
    };
  });
  expectSame(actual, folios.map(figuresOf));
});

test("the years add up to the same realized gain", () => {
  const actual = folios.map((each) => {
    const { summary } = realizedByYear([each]);
    return { gain: summary.totalGainLoss };
  });
  const expected = folios.map((each) => ({ gain: figuresOf(each).realizedGain }));
  expectSame(actual, expected);
});

test("the timeline has what matching anew for each year end gives", () => {
  const now = new Date(`${TODAY}T12:00:00`);
  const actual = folios.map((each) => investmentHistory([each], now).netInvestmentTimeline!);
  expectSame(
    actual.flatMap(({ fyPoints }) => fyPoints),
    folios.flatMap(historyOf),
  );
  expectSame(
    actual.map(({ today }) => today),
    folios.map((each) => ({ netInvestment: figuresOf(each).heldCost })),
  );
});

test("what was sold, moved away and is still held had cost what all purchases had", () => {
  const wrong = folios.filter(({ rows }) => {
    const matched = matchLots(rows);
    const bought = matched.filter(({ kind }) => kind === "purchase");
    const paid = total(bought.map(({ row }) => big(row.units).times(row.nav!)));
    const held = total(bought.map(({ row, left }) => big(left).times(row.nav!)));
    const left = total(
      matched.filter(({ kind }) => kind !== "purchase").map(({ cost }) => big(cost)),
    );
    return paid.minus(held).minus(left).abs().gt(0.005);
  });
  expect(wrong.slice(0, 1)).toEqual([]);
});

test("at the yearly return, all that was put in has become all that came back", () => {
  const gaps = folios.flatMap((each) => {
    const evaluated = evaluate(each);
    const { xirr, unrealized } = performanceOf([evaluated]);
    // Further out the yearly rate has too few digits to tell.
    if (xirr === null || xirr < -99 || xirr > 10_000) return [];
    const flows = [
      ...evaluated.cashRows.map((row) => ({ date: row.date, amount: cashFlowOf(row) })),
      { date: TODAY, amount: unrealized.currentMarketValue },
    ];
    const grown = flows.map(({ date, amount }) => {
      const years = (Date.parse(TODAY) - Date.parse(date)) / (365 * 864e5);
      return amount * (1 + xirr / 100) ** years;
    });
    const sum = (amounts: number[]) => amounts.reduce((one, other) => one + other, 0);
    return [Math.abs(sum(grown)) / sum(grown.map(Math.abs))];
  });
  expect(gaps.length).toBeGreaterThan(FOLIOS / 2);
  expect(Math.max(...gaps)).toBeLessThan(1e-9);
});
