/** How the operations on the family answer: never by failing, and always with a sentence. */
import type { FamilyResult } from "../../../common/records/family";
import { answerOr, sentenceOf } from "../../app/refusal";

export interface Refused {
  status: "error";
  message: string;
}

export function refused(message: string): Refused {
  return { status: "error", message };
}

/** A failure that the user can't read is answered with `otherwise`; the log gets all of them. */
export function familyAnswer<Payload extends object>(
  failed: string,
  otherwise: string,
  work: () => FamilyResult<Payload>,
): FamilyResult<Payload> {
  return answerOr(work, `FamilyProfileService: ${failed}`, (error) =>
    refused(sentenceOf(error, otherwise)),
  );
}
