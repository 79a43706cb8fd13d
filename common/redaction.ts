/**
 * Takes secrets out of what is about to be logged. The core and the window use the same rule, so
 * that nothing sensitive reaches the log files from either side.
 */
import { PAGES_ORIGIN } from "./pages";

const SENSITIVE_WORDS = new Set([
  "password",
  "token",
  "secret",
  "key",
  "apikey",
  "auth",
  "bearertoken",
  "cvv",
  "cvc",
  "pin",
  "otp",
  "passcode",
  "pan",
  "aadhaar",
  "ssn",
]);

/** Searching a text takes time, and one from outside can have any length. */
const LONGEST_TEXT = 4000;

/** Answers a copy that is safe to log; the value itself stays as it is. */
export function redactSensitive(value: unknown): unknown {
  return redact(value, []);
}

function redact(value: unknown, parents: object[]): unknown {
  if (typeof value === "string") return redactText(value);
  if (typeof value === "bigint") return String(value);
  if (typeof value !== "object" || value === null) return value;
  if (parents.includes(value)) return "[Circular]";
  // Bytes are mostly keys or sealed records, and never readable in a log.
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer)
    return `[${value.byteLength} bytes]`;

  const within = [...parents, value];
  if (Array.isArray(value)) return value.map((element) => redact(element, within));
  if (value instanceof Error) {
    const { message, stack, name } = value;
    return { message: redact(message, within), stack: redact(stack, within), name };
  }
  // Dates and web addresses have no fields of their own, only a text.
  if ("toJSON" in value && typeof value.toJSON === "function")
    return redact(value.toJSON(), within);
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [
      redactText(name),
      isSensitive(name) && typeof field !== "boolean" ? "[REDACTED]" : redact(field, within),
    ]),
  );
}

function isSensitive(fieldName: string): boolean {
  const name = fieldName.toLowerCase();
  return (
    name.includes("password") ||
    name.includes("secret") ||
    SENSITIVE_WORDS.has(name) ||
    wordsOf(fieldName).some((word) => SENSITIVE_WORDS.has(word))
  );
}

/** "panNumber", "pan_number" and "PANNumber" are all "pan" and "number". */
function wordsOf(fieldName: string): string[] {
  return fieldName
    .replace(/([a-z0-9])([A-Z])/g, "$1 $2")
    .replace(/([A-Z])([A-Z][a-z])/g, "$1 $2")
    .toLowerCase()
    .split(/[^a-z]+/);
}

function redactText(text: string): string {
  return shortenPans(shortenWebAddresses(beginningOf(text)));
}

/** Without the word that the cut runs through: nobody would know half a PAN or half a token for one. */
function beginningOf(text: string): string {
  if (text.length <= LONGEST_TEXT) return text;
  let end = LONGEST_TEXT;
  while (end > 0 && /\S/.test(text.charAt(end))) end--;
  return text.slice(0, end);
}

/** The number by which the tax office knows somebody: "ABCDE1234F" becomes "AB******4F". */
function shortenPans(text: string): string {
  return text.replace(/(?<![a-z0-9])([a-z]{2})[a-z]{3}\d{3}(\d[a-z])(?![a-z0-9])/gi, "$1******$2");
}

/** From the end: a pattern would begin anew at each sign, and take hours over a long row of them. */
function closingSignsOf(address: string): string {
  let begin = address.length;
  while (begin > 0 && ")]}'.,;:\\".includes(address.charAt(begin - 1))) begin--;
  return address.slice(begin);
}

/** Paths and queries carry codes, tokens and account names; only the pages' own are harmless. */
function shortenWebAddresses(text: string): string {
  if (!text.includes("://")) return text;
  return text.replace(/\b(?:https?|wss?):\/\/[^\s"<>`]+/gi, (address) => {
    const closing = closingSignsOf(address);
    // Without them: behind a bare host they would count as part of its name.
    const open = address.slice(0, address.length - closing.length);
    const url = URL.canParse(open) ? new URL(open) : null;
    if (url?.origin === PAGES_ORIGIN) return address;
    return (url ? `${url.protocol}//${url.host}` : "[web address]") + closing;
  });
}
