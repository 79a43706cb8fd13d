/**
 * One of the three schemes as its page needs it. What their pages have in common is written once
 * (`accounts-page.tsx`).
 */
import type { ReactNode } from "react";
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import type { DeleteResult } from "../../../common/records/results";
import { toTitleCase } from "../../../common/text";
import { track } from "../../shell/analytics";
import type { Accounts, SchemeName } from "./section";

export interface Scheme<Name extends SchemeName> {
  name: Name;
  title: string;
  /** What its page says while there are no accounts. */
  invitation: string;
  value(account: Accounts[Name]): number;
  /** What the value is called on a card. */
  valueLabel: string;
  /** The line under the holder's name. */
  meta(account: Accounts[Name]): ReactNode;
  /** What its share of the total tells, as it is written. */
  amounts(account: Accounts[Name]): Amounts;
  remove(id: number): Promise<DeleteResult | WriteBlockedReply>;
  /** What a delete takes away, in the question before it. */
  leaving(account: Accounts[Name]): ReactNode;
  /** Stands below that question: which account it is, and what goes with it. */
  aboutLeaving?(account: Accounts[Name]): ReactNode;
}

export type Amounts = [label: string, amount: string][];

/** Where the user was when he began something. */
export type Source =
  | "overview"
  | "header"
  | "empty_state"
  | "detail_modal"
  | "card_menu"
  | "card_footer"
  | "account_filter";

export function trackIn(name: SchemeName, event: string, properties?: Record<string, unknown>) {
  track(`${name}_${event}`, properties);
}

type Account = Accounts[SchemeName];

/** The portal keeps it up to date; the user can only add a note and a member. */
export function isFromPortal({ last_sync_type }: { last_sync_type: string }): boolean {
  return last_sync_type === "auto";
}

export function holderName({ member_name }: Pick<Account, "member_name">): string {
  return toTitleCase(member_name) || "Unnamed";
}
