/** Days of the calendar in words; a text that names none stays as it is. */
import { format } from "date-fns";
import { parseIsoDateOnly } from "../../../common/dates";

/** "2024-04-05" as "05 Apr 2024", unless another pattern is given. */
export function dayIn(text: string, pattern = "dd MMM yyyy"): string {
  const day = parseIsoDateOnly(text);
  return day ? format(day, pattern) : text;
}

export function periodOf(from: string, to: string, pattern?: string): string {
  return `${dayIn(from, pattern)} – ${dayIn(to, pattern)}`;
}
