/** What the portals' pages and answers give isn't always what it should be; this tells what it is. */
import { isIsoDate } from "../../common/dates";

/** Some portals take a PAN for a user name. */
export function isPanLikeLogin(text: string): boolean {
  return /^[A-Z]{5}[0-9]{4}[A-Z]$/.test(normalizePanLogin(text));
}

export function normalizePanLogin(text: string): string {
  return text.toUpperCase().trim();
}

/** A text counts only when all of it is a number. */
export function toNumberOrNull(value: unknown): number | null {
  const number = typeof value === "string" && value.trim() ? Number(value) : value;
  return typeof number === "number" && !Number.isNaN(number) ? number : null;
}

/** "2025-03-05" of "2025-03-05T18:30:00"; whether there is such a day isn't checked. */
export function toIsoDateOrNull(value: unknown): string | null {
  const [date = ""] = typeof value === "string" ? value.trim().split("T") : [];
  return isIsoDate(date) ? date : null;
}
