/** Adds up what records come to. Cover is told beside it: it belongs to nobody yet. */
import { combineDayChanges } from "../../common/day-change";
import { DecimalMath } from "../../common/money";
import type { NetWorthSnapshot } from "../../common/records/net-worth";
import { isFiniteNumber } from "../../common/text";
import type { Amount, AmountName } from "./sources";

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
  const asset = (name: AmountName) => ({ marketValue: sums.get(name) ?? 0 });
  const cover = (name: AmountName) => ({ coverAmount: sums.get(name) ?? 0 });
  const debt = (name: AmountName) => ({ outstanding: sums.get(name) ?? 0 });
  return {
    totals: {
      netWorth: subtract(totalAssets, totalLiabilities),
      totalAssets,
      totalLiabilities,
      totalLifeCover: cover("insurance.life").coverAmount,
      marketDayChange: dayChangeOf(amounts),
    },
    breakdown: {
      assets: {
        mutualFunds: asset("assets.mutualFunds"),
        stocks: asset("assets.stocks"),
        retirement: asset("assets.retirement"),
        deposits: asset("assets.deposits"),
        realEstate: asset("assets.realEstate"),
        goldSilver: asset("assets.goldSilver"),
        vehicles: asset("assets.vehicles"),
        misc: asset("assets.misc"),
      },
      insurance: {
        life: cover("insurance.life"),
        health: cover("insurance.health"),
        vehicle: cover("insurance.vehicle"),
      },
      liabilities: {
        home: debt("liabilities.home"),
        personal: debt("liabilities.personal"),
        vehicle: debt("liabilities.vehicle"),
        credit: debt("liabilities.credit"),
        other: debt("liabilities.other"),
      },
    },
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
