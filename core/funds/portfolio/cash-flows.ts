/** A folio's transactions as money that went in and came back, from its first day on. */
import { previousDayIso } from "../../../common/dates";
import { DecimalMath } from "../../../common/money";
import type { FolioXirrDetails } from "../../../common/records/funds";
import { type FolioHistory, hasOpeningBalance } from "./gains";
import { matchLots, withPricesFound } from "./lots";
import { kindOf, type Movement } from "./movements";

/**
 * The stored transactions, and before them one purchase that stands for the units of before the
 * first statement.
 */
export function withOpeningPurchase({ details, rows }: FolioHistory): readonly Movement[] {
  const opening = hasOpeningBalance(details) && openingPurchase(details, rows);
  if (!opening) return rows;
  const at = rows.findIndex(({ date }) => date >= opening.date);
  return rows.toSpliced(at < 0 ? rows.length : at, 0, opening);
}

/** At the first known price, else at the present one; without any there is nothing to count. */
function openingPurchase(
  details: FolioXirrDetails,
  rows: readonly Movement[],
): Movement | undefined {
  const { openingUnits, currentNav, currentNavDate } = details;
  const priced = rows.find(({ nav }) => nav !== null && nav > 0);
  const { nav, date } = priced ?? { nav: currentNav, date: currentNavDate };
  if (!nav || !date) return undefined;
  const amount = DecimalMath.multiply(openingUnits, nav);
  const day = previousDayIso(date);
  return { date: day, type: "PURCHASE", amount, units: openingUnits, nav, description: null };
}

/**
 * Units that were moved away took what they had cost with them, and that money counts as back; just so
 * inherited ones brought theirs along.
 */
export function cashRowsOf(folio: FolioHistory): readonly Movement[] {
  const rows = withPricesFound(withOpeningPurchase(folio), folio.details.totalCostValue);
  if (!rows.some((row) => kindOf(row) === "moved")) return rows;
  const costs = new Map(
    matchLots(rows).flatMap(({ row, kind, cost }) => (kind === "moved" ? [[row, cost]] : [])),
  );
  return rows.map((row) => ({ ...row, amount: costs.get(row) ?? row.amount }));
}

/** Above 0 for money that came back. */
export function cashFlowOf({ type, units, amount }: Movement): number {
  const money = Math.abs(amount ?? 0);
  if (units) return units > 0 ? -money : money;
  return type === "DIVIDEND_PAYOUT" ? money : 0;
}
