/**
 * Calendar dates as this household sees them: always local days, never cut from a time in UTC,
 * which in India is still yesterday until half past five in the morning.
 */
import { addDays, format, isValid, parseISO } from "date-fns";

/** "2024-03-05"; fails for an invalid date. */
export function formatIsoDate(date: Date): string {
  return format(date, "yyyy-MM-dd");
}

/** "2024-03-05" as "05-Mar-2024"; a text that is no date stays as it is. */
export function formatDisplayDate(text: string): string {
  const date = parseISO(text);
  return isValid(date) ? format(date, "dd-MMM-yyyy") : text;
}

export function todayIso(now = new Date()): string {
  return formatIsoDate(now);
}

/** A text that is no date stays as it is. */
export function previousDayIso(text: string): string {
  return dayBeside(text, -1);
}

/** As `previousDayIso`. */
export function nextDayIso(text: string): string {
  return dayBeside(text, 1);
}

function dayBeside(text: string, days: number): string {
  const date = parseIsoDateOnly(text);
  return date ? formatIsoDate(addDays(date, days)) : text;
}

/** Looks at the shape only: "2024-02-30" has it. */
export function isIsoDate(text: string): boolean {
  return /^\d{4}-\d{2}-\d{2}$/.test(text);
}

/** The start of the day that "yyyy-mm-dd" names, if there is such a day. */
export function parseIsoDateOnly(text: string | null | undefined): Date | null {
  const trimmed = text?.trim() ?? "";
  if (!isIsoDate(trimmed)) return null;
  const date = parseISO(trimmed);
  return isValid(date) ? date : null;
}
