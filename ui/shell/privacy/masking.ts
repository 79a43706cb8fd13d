/**
 * How money amounts and personal identifiers read while privacy mode hides them. Every mask has the
 * same length whatever it stands for, so that it gives nothing away.
 */

/** The asterisk operator: it sits at mid-height, unlike the one on the keyboard. */
export const MASK_CHAR = "\u2217";
export const MASK_MIDDLE = MASK_CHAR.repeat(8);
export const MASK_FULL = MASK_CHAR.repeat(12);
export const MASKED_PASSWORD = "\u2022".repeat(16);
export const MASKED_AMOUNT = "****";

export type SensitiveValueType =
  "text" | "currency" | "name" | "email" | "pan" | "phone" | "identifier";

/** Keeps the first and last two characters: "ABCDE1234F" becomes "AB∗∗∗∗∗∗∗∗4F". */
function maskKeepingEnds(text: string): string {
  return text.length >= 4 ? text.slice(0, 2) + MASK_MIDDLE + text.slice(-2) : MASK_FULL;
}

/** Hides who it is and keeps the domain readable. */
export function maskEmail(text: string): string {
  const [local = "", domain] = text.split("@");
  return domain ? `${maskKeepingEnds(local)}@${domain}` : MASK_FULL;
}

const maskCode = (text: string) => maskKeepingEnds(text.replace(/\s/g, ""));

const MASKS: Record<SensitiveValueType, (text: string) => string> = {
  text: () => MASKED_AMOUNT,
  currency: () => MASKED_AMOUNT,
  name: maskKeepingEnds,
  email: maskEmail,
  pan: maskCode,
  identifier: maskCode,
  phone: (text) => maskKeepingEnds(text.replace(/[^0-9]/g, "")),
};

/** For charts, titles and tooltips, which draw plain texts. A missing value is an empty one. */
export function getDisplayValue(value: unknown, type: SensitiveValueType, hidden: boolean): string {
  const text = String(value ?? "");
  return hidden ? MASKS[type](text) : text;
}

export function maskCurrencyForDisplay(value: unknown, hidden: boolean): string {
  return getDisplayValue(value, "currency", hidden);
}

export function maskBoid<T>(boid: T, hidden: boolean): T | string {
  return hidden ? getDisplayValue(boid, "identifier", true) : boid;
}

// The unit of a short amount ("Cr", "L", "K") goes with it: it would tell the size.
const RUPEE_AMOUNT = /(-?)₹[\d,]+(?:\.\d{2})?(?: (?:Cr|L|K)\b)?/g;
const EMAIL_ADDRESS = /[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}/g;
const CODE = /\b[A-Z0-9]{5,}\b/g;

/** Masks the amounts, e-mail addresses and codes inside a sentence, in this order. */
export function maskTooltipContent(text: string, hidden: boolean): string {
  if (!hidden) return text;
  return text
    .replace(RUPEE_AMOUNT, `$1₹${MASKED_AMOUNT}`)
    .replace(EMAIL_ADDRESS, maskEmail)
    .replace(CODE, maskKeepingEnds);
}
