/** How the types of transactions read, and in which order they are offered. */
import type { RecentTransactionsResult } from "../../../../common/records/funds";
import { byExactLetters } from "../../../../common/text";

type TypeCount = RecentTransactionsResult["availableTypes"][number];

/** "STAMP_DUTY" reads "Stamp Duty". */
export function formatTransactionTypeLabel(type: string | null | undefined): string {
  if (!type) return "Unknown";
  return type
    .split("_")
    .map((part) => part.slice(0, 1) + part.slice(1).toLowerCase())
    .join(" ");
}

const FIRST = ["PURCHASE", "REDEMPTION"];

/** What people look for most, then the others by their names. */
export function orderTransactionTypesForDropdown(types: readonly TypeCount[]): TypeCount[] {
  const first = FIRST.flatMap((type) => types.filter((each) => each.type === type));
  const others = types.filter(({ type }) => !FIRST.includes(type));
  const name = ({ type }: TypeCount) => formatTransactionTypeLabel(type);
  return [...first, ...others.sort((a, b) => byExactLetters.compare(name(a), name(b)))];
}
