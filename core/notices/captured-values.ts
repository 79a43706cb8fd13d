/** What the portals' pages and answers give isn't always what it should be; this tells what it is. */
import { isIsoDate } from "../../common/dates";
import { isNonEmptyString } from "../../common/text";

/** Some portals take a PAN for a user name. */
export function isPanLikeLogin(text: string): boolean {
  return /^[A-Z]{5}[0-9]{4}[A-Z]$/.test(normalizePanLogin(text));
}

export function normalizePanLogin(text: string): string {
  return text.toUpperCase().trim();
}

/** Without the blanks around it; one of blanks alone is none. */
export function toTextOrNull(value: unknown): string | null {
  return isNonEmptyString(value) ? value.trim() : null;
}

/** A text counts only when all of it is a number. */
export function toNumberOrNull(value: unknown): number | null {
  const number = isNonEmptyString(value) ? Number(value) : value;
  return typeof number === "number" && !Number.isNaN(number) ? number : null;
}

/** "2025-03-05" of "2025-03-05T18:30:00"; whether there is such a day isn't checked. */
export function toIsoDateOrNull(value: unknown): string | null {
  const [date = ""] = toTextOrNull(value)?.split("T") ?? [];
  return isIsoDate(date) ? date : null;
}

/** 123456 of "Rs. 1,23,456.00": a point right behind a letter belongs to the word. */
export function firstNumberIn(text: string | null | undefined): number | null {
  const [found] = /-?(\d[\d,]*(\.\d+)?|(?<!\p{L})\.\d+)/u.exec(text ?? "") ?? [];
  return found ? Number(found.replaceAll(",", "")) : null;
}
