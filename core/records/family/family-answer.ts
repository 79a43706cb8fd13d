/** How the operations on the family answer: never by failing, and always with a sentence. */
import type { FamilyResult } from "../../../common/records/family";
import { logger } from "../../app/log";
import { sentenceOf } from "../../app/refusal";

export interface Refused {
  status: "error";
  message: string;
}

export function refused(message: string): Refused {
  return { status: "error", message };
}

/** A failure that the user can't read is answered with `otherwise`; the log gets all of them. */
export function answering<Payload extends object>(
  failed: string,
  otherwise: string,
  work: () => FamilyResult<Payload>,
): FamilyResult<Payload> {
  try {
    return work();
  } catch (error) {
    logger.error(`FamilyProfileService: ${failed}`, error);
    return refused(sentenceOf(error, otherwise));
  }
}
