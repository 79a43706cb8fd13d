/** Brings typed and received texts into one form, and tells what a value of unknown origin is. */

export function toTitleCase(text: string | null | undefined): string {
  const words = text?.trim().split(/\s+/) ?? [];
  return words.map((word) => word.charAt(0).toUpperCase() + lowered(word).slice(1)).join(" ");
}

/** But for a capital that follows an initial: "A.P.J.", "S.Rao". */
function lowered(word: string): string {
  const parts = word.split(/(?<=(?<!\p{L})\p{L}\.)/u);
  return parts.map((part) => part.charAt(0) + part.slice(1).toLowerCase()).join("");
}

/** Only the first letter: "driving license" where a sentence begins. */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

const letters = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** Stands for a name in its circle. A pictograph is one letter to people, and many characters. */
export function initialOf(name: string | null | undefined): string {
  const [first] = letters.segment(name?.trim() ?? "");
  return first?.segment.toUpperCase() ?? "";
}

/** A field's label within a sentence: "monthly EMI". Abbreviations keep their capitals. */
export function inSentence(label: string): string {
  return label.replace(/\b[A-Z](?![A-Z])/g, (letter) => letter.toLowerCase());
}

/** "1 folio", "2 folios" */
export function counted(number: number, one: string, many = `${one}s`): string {
  return `${number} ${number === 1 ? one : many}`;
}

/** Numbers of accounts and documents are written in groups, or not, and copied with signs that nobody sees. */
export function withoutSpaces(text: string): string {
  return text.replace(/[\s\p{Cf}]/gu, "");
}

/** For numbers whose groups may stand between dashes as well. */
export function withoutGroups(text: string): string {
  return withoutSpaces(text).replace(/\p{Pd}/gu, "");
}

export function normalizeEmail(text: string): string {
  return text.trim().toLowerCase();
}

export type Gender = "Male" | "Female" | "Other";

export function isGender(text: string): text is Gender {
  return text === "Male" || text === "Female" || text === "Other";
}

/** Any scheme will do; a bare host name is no address. */
export function isUrl(text: string): boolean {
  return URL.canParse(text);
}

const LONGEST_SEARCHED = 2000;

/**
 * The beginning of a text from outside, for patterns that start anew at each letter: over a long text
 * they would keep the core busy for minutes.
 */
export function searchable(text: string): string {
  return text.slice(0, LONGEST_SEARCHED);
}

export function isNonEmptyString(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "";
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Of a record. */
export function isId(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) > 0;
}

/** What is no id finds nothing: no record has zero. */
export function asId(value: unknown): number {
  return isId(value) ? value : 0;
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** For lists of names: neither capitals nor accents count. Making one for each comparison is slow. */
export const byBaseLetters = new Intl.Collator(undefined, { sensitivity: "base" });

/** Where they do count. */
export const byExactLetters = new Intl.Collator();
