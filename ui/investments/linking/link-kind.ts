/** What differs between the things that can be linked to family members. */
import type { ComponentType, ReactNode } from "react";
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import type { AccountSummaryBucket } from "../../../common/records/household";
import type { MessageResult } from "../../../common/records/results";
import type { FamilyAccountOption } from "../../shell/people/account-options";

export interface Linkable {
  id: number;
  /** Null, or absent, while it belongs to nobody. */
  profileId?: number | null;
  profileName?: string | null;
}

type Change = Promise<MessageResult | WriteBlockedReply>;

export interface LinkKind<Row extends Linkable, Bucket extends AccountSummaryBucket> {
  /** In its sentences: "folios". */
  called: string;
  introduction: string;
  search: { label: string; placeholder: string };
  /** What a search looks at. */
  searched(row: Row): (string | null | undefined)[];
  Card: ComponentType<{ row: Row; footer: ReactNode }>;
  getAccounts(): Promise<Bucket[]>;
  options(accounts: readonly Bucket[]): FamilyAccountOption[];
  list(accounts: string[]): Promise<MessageResult<{ data: Row[] }>>;
  setProfile(id: number, profileId: number): Change;
  unlink(id: number): Change;
  track(event: "linked" | "unlinked" | "link_failed"): void;
}

export const NON_LINKED = "NON_LINKED";

type Fallback = "all" | "none";

/** Those of the wanted accounts that there are; without any, the fallback. */
export function resolveSelectedBuckets(
  wanted: readonly string[] | undefined,
  accounts: readonly { identifier: string }[],
  fallback: Fallback,
): string[] {
  const all = accounts.map(({ identifier }) => identifier);
  const kept = (wanted ?? []).filter((identifier) => all.includes(identifier));
  return kept.length > 0 || fallback === "none" ? kept : all;
}
