/** Carries values between stored records, the fields in which they are edited, and what cards show. */
import { format, isValid, parseISO } from "date-fns";
import { isIsoDate } from "../../../common/dates";
import type { FamilyProfile } from "../../../common/records/family";
import type { EntityLink, EntityRole } from "../../../common/records/household";

const NOTHING = "—";

export function numToField(value: number | null | undefined): string {
  return Number.isFinite(value) ? String(value) : "";
}

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/**
 * "1,25,000" is 125000, also with signs that nobody sees, as copies have them. A blank text and one that is
 * no number are none.
 */
export function parseOptionalNum(text: string): number | null {
  const bare = text.replace(/[,\p{Cf}]/gu, "").trim();
  const number = DECIMAL.test(bare) ? Number(bare) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

/** "5 Mar 2025" */
export function fmtIsoDate(text: string): string {
  if (!isIsoDate(text)) return NOTHING;
  const date = parseISO(text);
  return isValid(date) ? format(date, "d MMM yyyy") : text;
}

export function displayOrDash(text: string): string {
  return text.trim() || NOTHING;
}

/** The members that a record is linked to in one role, the primary one first. */
export function linkedMembers(links: readonly EntityLink[], role: EntityRole): number[] {
  return links
    .filter((link) => link.role === role)
    .sort((a, b) => a.display_order - b.display_order)
    .map(({ profile_id }) => profile_id);
}

export function linksTo(members: readonly number[], role: EntityRole): EntityLink[] {
  return members.map((profile_id, display_order) => ({ profile_id, role, display_order }));
}

export function profileDisplayName(
  profiles: ReadonlyMap<number, Pick<FamilyProfile, "name">>,
  id: number,
): string {
  return profiles.get(id)?.name ?? `Profile ${id}`;
}
