/** What the tables of the mutual funds have in common. */
import { isIsoDate } from "../../../common/dates";
import { Refusal } from "../../app/refusal";

/** Dates are compared as texts, which works for this form only. */
export function requireIsoDate(text: string | undefined, refusal: string): asserts text is string {
  if (text === undefined || !isIsoDate(text)) throw new Refusal(refusal);
}

export function differsInWords(one: string | null, other: string | null): boolean {
  return one?.toLowerCase() !== other?.toLowerCase();
}
