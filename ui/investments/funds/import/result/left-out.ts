/** What an import didn't bring, in words: folios of another time, and some that the statement lacks. */
import type { StatementProcessingResult } from "../../../../../common/records/statements";
import { counted } from "../../../../../common/text";
import { eachOutcome } from "./result-parts";

interface LeftOut {
  /** "2 folios were left out", or nothing when none was: their period touches nothing of what is here already. */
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

/** "2 holdings still count, but aren't in this statement", or nothing when it lists all. */
export function stillCounted({ missingFolios }: StatementProcessingResult): string {
  const { length } = missingFolios;
  if (length === 0) return "";
  const words = counted(
    length,
    "holding still counts, but isn't",
    "holdings still count, but aren't",
  );
  return `${words} in this statement`;
}

/** For whoever doesn't see the whole result. */
export function warningOf(result: StatementProcessingResult): string {
  const { words, isAll } = leftOutOf(result);
  return isAll ? NOTHING_IMPORTED : words || stillCounted(result);
}
