/** Adds up what records come to. Cover is told beside it: it belongs to nobody yet. */
import { combineDayChanges } from "../../common/day-change";
import { DecimalMath } from "../../common/money";
import {
  type AmountName,
  breakdownOf,
  type NetWorthSnapshot,
} from "../../common/records/net-worth";
import { isFiniteNumber } from "../../common/text";
import type { Amount } from "./sources";

const { add, subtract } = DecimalMath;

type Totals = Pick<NetWorthSnapshot, "totals"> & {
  breakdown: Omit<NetWorthSnapshot["breakdown"], "vault">;
};

export function computeNetWorthTotals(amounts: readonly Amount[]): Totals {
  const sums = new Map<AmountName, number>();
  for (const { name, value } of amounts)
    if (isFiniteNumber(value)) sums.set(name, add(sums.get(name) ?? 0, value));
  const totalOf = (part: "assets" | "liabilities") =>
    [...sums].reduce((sum, [name, value]) => (name.startsWith(part) ? add(sum, value) : sum), 0);
  const totalAssets = totalOf("assets");
  const totalLiabilities = totalOf("liabilities");
  const breakdown = breakdownOf((name) => sums.get(name) ?? 0);
  return {
    totals: {
      netWorth: subtract(totalAssets, totalLiabilities),
      totalAssets,
      totalLiabilities,
      totalLifeCover: breakdown.insurance.life.coverAmount,
      marketDayChange: dayChangeOf(amounts),
    },
    breakdown,
  };
}

/** Only of what has a price. */
function dayChangeOf(amounts: readonly Amount[]): Totals["totals"]["marketDayChange"] {
  const change = combineDayChanges(
    amounts.flatMap(({ value, dayChange }) =>
      dayChange === undefined ? [] : { value, dayChange },
    ),
  );
  if (!change) return null;
  const { valueChange, percentage, partial } = change;
  return { valueChange, percentage, partial };
}
