/** Nothing about a record is certain when it arrives from the data service; a gap is better than a guess. */
import { parseIsoDateOnly } from "../../common/dates";
import { isFiniteNumber } from "../../common/text";

export function readPrice(value: unknown): number | null {
  return isFiniteNumber(value) && value >= 0 ? value : null;
}

/** A time behind the date is left off: in another time zone it would make it another day. */
export function readDate(value: unknown): string | null {
  const date = typeof value === "string" ? value.slice(0, 10) : "";
  return parseIsoDateOnly(date) ? date : null;
}

export function readText(value: unknown): string | null {
  return typeof value === "string" && value ? value : null;
}
