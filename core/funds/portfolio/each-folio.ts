import type { FailedFolio } from "../../../common/records/funds";
import { logger } from "../../app/log";
import { messageOf } from "../../app/refusal";
import type { FolioHistory } from "./gains";

/** A folio that fails is named and left out: one damaged transaction must not hide all the others. */
export function eachFolio<Folio extends Pick<FolioHistory, "details">, Result>(
  folios: readonly Folio[],
  work: (folio: Folio) => Result,
) {
  const results: Result[] = [];
  const failedFolios: FailedFolio[] = [];
  for (const folio of folios) {
    const { folioId } = folio.details;
    try {
      results.push(work(folio));
    } catch (error) {
      logger.error(`Failed to calculate gain/loss for folio ${folioId}:`, error);
      failedFolios.push({ folioId, error: messageOf(error) });
    }
  }
  return { results, failedFolios };
}
