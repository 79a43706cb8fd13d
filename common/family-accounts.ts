/** What the family accounts have in common, of one product or of all. */
import type { AccountSummaryBucket } from "./records/household";

/** By their members' names, and last what belongs to nobody. */
export function byMember(names: Intl.Collator) {
  const isNobodys = ({ type }: AccountSummaryBucket) => Number(type === "NON_LINKED");
  return (one: AccountSummaryBucket, other: AccountSummaryBucket) =>
    isNobodys(one) - isNobodys(other) || names.compare(one.name, other.name);
}

export interface Identified {
  /** Tells members apart whose names are alike. */
  secondaryIdentifier?: { type: "pan" | "email"; value: string };
}

/** The member's PAN, or else the e-mail address. */
export function identifierOf({ metadata }: AccountSummaryBucket): Identified {
  const { pan, email } = metadata ?? {};
  if (pan) return { secondaryIdentifier: { type: "pan", value: pan } };
  return email ? { secondaryIdentifier: { type: "email", value: email } } : {};
}
