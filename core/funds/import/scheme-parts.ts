/**
 * After plans of a scheme became one, a folio may list it twice, each time with a part of the units.
 * The vault knows one folio for each number and scheme, so the parts are joined before they are saved.
 */

import { DecimalMath } from "../../../common/money";
import type { DatedValue, ParsedFolio } from "../../../common/records/statements";
import { Refusal } from "../../app/refusal";
import { FOLIO_IS_WRONG } from "./failure-sentences";

export function joinParts(folios: ParsedFolio[]): ParsedFolio[] {
  const joined = new Map<string, ParsedFolio>();
  for (const folio of folios) {
    const key = `${folio.isin} ${folio.folioNumber}`;
    const known = joined.get(key);
    joined.set(key, known ? join(known, folio) : folio);
  }
  return [...joined.values()];
}

function join(one: ParsedFolio, other: ParsedFolio): ParsedFolio {
  // No folio has two holders, so these are two folios whose numbers were misread.
  if (one.pan !== other.pan) throw new Refusal(FOLIO_IS_WRONG);
  return {
    ...one,
    openingUnitBalance: add(one.openingUnitBalance, other.openingUnitBalance),
    closingUnitBalance: add(one.closingUnitBalance, other.closingUnitBalance),
    totalCostValue: add(one.totalCostValue, other.totalCostValue),
    totalMarketValue: add(one.totalMarketValue, other.totalMarketValue),
    transactions: [...one.transactions, ...other.transactions],
  };
}

/** Without the one or the other the sum isn't known either. */
function add(one: DatedValue, other: DatedValue): DatedValue {
  if (!one.date || !other.date) return {};
  return { date: one.date, value: DecimalMath.add(one.value, other.value) };
}
