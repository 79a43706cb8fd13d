/** How the moments that the core stored read on the screen: in the computer's own time. */
import { format, formatDistanceToNow, isValid } from "date-fns";
import { parseIsoDateOnly } from "../../../common/dates";

/** A stored moment names universal time, whether or not it says so. */
export function parseUtcTimestamp(text: string | null | undefined): Date | null {
  const trimmed = text?.trim();
  if (!trimmed) return null;
  const iso = trimmed.replace(" ", "T");
  return new Date(/[Z+]/.test(iso) ? iso : `${iso}Z`);
}

/** "31-Mar-2024"; nothing for a missing value, and a text that is no date as it stands. */
export function formatDateDisplay(text: string | null | undefined): string {
  // A day without a time is a day of the calendar, the same one in every time zone.
  const date = parseIsoDateOnly(text) ?? parseUtcTimestamp(text);
  return date && isValid(date) ? format(date, "dd-MMM-yyyy") : (text ?? "");
}

/** "05 Apr 2024"; nothing for a missing value. */
export function formatDay(text: string | null | undefined): string {
  const date = parseIsoDateOnly(text) ?? parseUtcTimestamp(text);
  if (!date) return "";
  return isValid(date) ? format(date, "dd MMM yyyy") : "Invalid Date";
}

/** "31st Mar 2024, 3:05 PM" */
export function formatTimestampLong(text: string | null | undefined): string {
  return inWords(text, (date) => format(date, "do MMM yyyy, h:mm a"));
}

/** "3 minutes ago" */
export function formatTimeAgo(text: string | null | undefined): string {
  return inWords(text, (date) => formatDistanceToNow(date, { addSuffix: true }));
}

function inWords(text: string | null | undefined, write: (date: Date) => string): string {
  const date = parseUtcTimestamp(text);
  if (!date) return "Never";
  return isValid(date) ? write(date) : "Unknown";
}
