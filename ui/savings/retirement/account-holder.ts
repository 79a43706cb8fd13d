/** Whose account it is, by a name as passbooks print it: "SMT. LAKSHMI S", "K SUBRAMANIAN". */
import { withoutSpaces } from "../../../common/text";

const TITLES = ["mr", "mrs", "ms", "smt", "shri", "sri", "dr", "kum"];

/** Nobody where it could be two people. */
export function memberNamed<Member extends { name: string }>(
  typed: string,
  members: readonly Member[],
): Member | undefined {
  for (const isSame of [isSameText, hasSameWords, hasSameFirstName]) {
    const [found, ...others] = members.filter(({ name }) => isSame(typed, name));
    if (found) return others.length === 0 ? found : undefined;
  }
  return undefined;
}

function isSameText(one: string, other: string): boolean {
  return withoutSpaces(one).toLowerCase() === withoutSpaces(other).toLowerCase();
}

function hasSameWords(one: string, other: string): boolean {
  return wordsOf(one).sort().join(" ") === wordsOf(other).sort().join(" ");
}

function hasSameFirstName(one: string, other: string): boolean {
  const [a, b] = [readName(one), readName(other)];
  if (!a.first || a.first !== b.first) return false;
  // R. Subramanian isn't K. Subramanian.
  const areBothKnown = a.initials !== "" && b.initials !== "";
  return !areBothKnown || [...a.initials].some((initial) => b.initials.includes(initial));
}

/** Beside a surname the initials don't matter. */
function readName(name: string) {
  const words = wordsOf(name);
  const [first, ...surnames] = words.filter(isName);
  const initials = words.filter((word) => !isName(word)).join("");
  return { first, initials: surnames.length > 0 ? "" : initials };
}

function wordsOf(name: string): string[] {
  const words = name
    .toLowerCase()
    .split(/[\s.]+/)
    .filter(Boolean);
  while (words.length > 1 && TITLES.includes(words[0] ?? "")) words.shift();
  return words;
}

/** Neither an initial, nor several ("KS"), nor an abbreviation ("Md"). */
function isName(word: string): boolean {
  return word.length > 1 && /[aeiouy]/.test(word);
}
