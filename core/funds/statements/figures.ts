/** Reads the numbers and dates of a statement. Dates are calendar texts and never become a time. */
import { parseIsoDateOnly } from "../../../common/dates";

/** "1,234.50" is 1234.5, "(10.000)" is -10, no text is 0. A text that is no number fails. */
export function parseNumber(text: string | undefined): number {
  const plain = (text ?? "").replaceAll(",", "").trim();
  const inParentheses = /^\((.*)\)$/.exec(plain)?.[1];
  const value = inParentheses === undefined ? Number(plain) : 0 - Number(inParentheses);
  if (!Number.isFinite(value)) throw new Error(`Not a number: ${text}`);
  return value;
}

const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];

/** Tried in this order: where two fit, the day comes before the month. */
const DATE_FORMATS = [
  /^(?<day>\d{2})-(?<month>[a-z]{3})-(?<year>\d{4})$/i,
  /^(?<year>\d{4})-(?<month>\d{2})-(?<day>\d{2})$/,
  /^(?<day>\d{2})\/(?<month>\d{2})\/(?<year>\d{4})$/,
  /^(?<month>\d{2})\/(?<day>\d{2})\/(?<year>\d{4})$/,
];

/** Answers "yyyy-MM-dd". */
export function parseStatementDate(text: string): string {
  for (const format of DATE_FORMATS) {
    const { year = "", month = "", day = "" } = format.exec(text)?.groups ?? {};
    const monthNumber = Number(month) || MONTHS.indexOf(month.toLowerCase()) + 1;
    const date = `${year}-${String(monthNumber).padStart(2, "0")}-${day}`;
    if (parseIsoDateOnly(date)) return date;
  }
  throw new Error("Error in parsing date, Please try again with a valid file");
}

/** Halves go up, also below zero: -2.5 becomes -2. */
export function roundToDecimal(value: number, places: number): number {
  const factor = 10 ** places;
  return Math.round(value * factor) / factor;
}

/** "12500.00" without its first digit is 2500, and "(12500.00)" is -2500. */
export function removeDigitsFromNumber(text: string, count: number): number {
  const digits = text.replace(/[^\d.]/g, "").slice(count);
  return /^[(-]/.test(text) ? 0 - Number(digits) : Number(digits);
}
