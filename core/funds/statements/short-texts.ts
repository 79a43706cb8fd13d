/** Anybody may have made a statement, and what it says stays in the vault and in every backup. */
const LONGEST_TEXT = 500;

/** A copy in which each text ends after 500 letters, wherever it stands. */
export function withShortTexts<Value>(value: Value): Value {
  return shorten(value) as Value;
}

function shorten(value: unknown): unknown {
  if (typeof value === "string") return value.length > LONGEST_TEXT ? beginningOf(value) : value;
  if (Array.isArray(value)) return value.map(shorten);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, shorten(part)]));
}

/** Never half a sign, and no blank at the end: the vault finds again by its name what it has stored. */
function beginningOf(text: string): string {
  return text
    .slice(0, LONGEST_TEXT)
    .replace(/[\uD800-\uDBFF]$/, "")
    .trimEnd();
}
