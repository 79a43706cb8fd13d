/**
 * How a date is typed: eight digits as day, month and year, to which the field itself adds the
 * slashes. The caret stays behind the digit that it was behind.
 */
import { format, isValid, parse } from "date-fns";
import { formatIsoDate, parseIsoDateOnly } from "../../../common/dates";

const DISPLAY_FORMAT = "dd/MM/yyyy";

/** Nobody in the household has anything from before; it is a slip of the keys. */
const FIRST_YEAR = 1800;

function digitsOnly(text: string): string {
  return text.replace(/[^0-9]/g, "");
}

function slashCount(text: string): number {
  return text.split("/").length - 1;
}

function groupsOf(text: string): string[] {
  const digits = digitsOnly(text);
  return [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4, 8)].filter(Boolean);
}

/** "1203" is "12/03" */
function formatDigitsBetweenGroupsOnly(text: string): string {
  return groupsOf(text).join("/");
}

/** "1203" is "12/03/", ready for the year */
function formatDigitsWithTrailingSegmentDelimiters(text: string): string {
  const grouped = formatDigitsBetweenGroupsOnly(text);
  return grouped.length === 2 || grouped.length === 5 ? `${grouped}/` : grouped;
}

function digitCountBeforeCaret(text: string, caret: number): number {
  return digitsOnly(text.slice(0, Math.max(0, caret))).length;
}

/** Behind the n-th digit, and behind the slash that follows it. */
function caretIndexAfterDigits(text: string, n: number): number {
  const wanted = Math.min(n, digitsOnly(text).length);
  if (wanted <= 0) return 0;
  return text.match(new RegExp(`^(?:[^0-9]*[0-9]){${wanted}}/*`))?.[0].length ?? text.length;
}

function parseDisplayFormat(text: string): Date | null {
  const digits = digitsOnly(text);
  if (digits.length !== 8) return null;
  const date = parse(formatDigitsBetweenGroupsOnly(digits), DISPLAY_FORMAT, new Date(0));
  return isValid(date) && date.getFullYear() >= FIRST_YEAR ? date : null;
}

/** What the field shows for its value: nothing for one that is no date. */
export function displayOf(value: string): string {
  const date = parseIsoDateOnly(value);
  return date ? format(date, DISPLAY_FORMAT) : "";
}

/** "12/08/26" and "31/11/2026" are no dates, but were meant as whole ones. */
export function hasYear(text: string): boolean {
  return /^\d\d\/\d\d\/(\d\d){1,2}$/.test(text);
}

export interface Typed {
  text: string;
  caret: number;
  /** "yyyy-MM-dd", or empty until the text is a date that can be meant. */
  value: string;
}

/** What an edit makes of the field: `entered` is its text right after the key, `before` the one before. */
export function typeDate(before: string, entered: string, caretThere = entered.length): Typed {
  // Words don't erase the date that they were pasted over, nor do the digits of another script.
  if (/[\p{L}\p{N}]/u.test(entered) && !digitsOnly(entered)) return typeDate("", before);
  const edited = caretThere === entered.length ? withBothDigits(entered) : entered;
  const caret = caretThere + edited.length - entered.length;
  const digits = digitsOnly(edited).slice(0, 8);
  const tookSlashAway = digits === digitsOnly(before) && slashCount(edited) < slashCount(before);
  const text = tookSlashAway
    ? formatDigitsBetweenGroupsOnly(digits)
    : formatDigitsWithTrailingSegmentDelimiters(digits);
  const date = parseDisplayFormat(text);
  return {
    text,
    caret: caretIndexAfterDigits(text, digitCountBeforeCaret(edited, caret)),
    value: date ? formatIsoDate(date) : "",
  };
}

/** Many write 5/3/2024, 5-3-2024 or 5.3.2024: the sign ends a day or month of one digit. */
function withBothDigits(text: string): string {
  return text.replace(/(?<![0-9])[0-9](?=[/.-])/g, "0$&");
}
