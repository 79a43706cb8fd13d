/** What an import leaves out: folios of a period that touches nothing of what is here already. */
import type { StatementProcessingResult } from "../../../../../common/records/statements";
import { counted } from "../../../../../common/text";
import { eachOutcome } from "./result-parts";

interface LeftOut {
  /** "2 folios were left out", or nothing when none was. */
  words: string;
  isAll: boolean;
}

export function leftOutOf({ folios }: Pick<StatementProcessingResult, "folios">): LeftOut {
  const outcomes = eachOutcome(folios);
  const count = outcomes.filter(({ status }) => status === "ignored").length;
  return {
    words: count > 0 ? `${counted(count, "folio was", "folios were")} left out` : "",
    isAll: count > 0 && count === outcomes.length,
  };
}

export const NOTHING_IMPORTED = "Nothing was imported";
