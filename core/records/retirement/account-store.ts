/**
 * The rows of one retirement scheme. An account is known by the number that the scheme gave it, and
 * belongs to one member of the family at most.
 */
import type {
  AccountProfileLink,
  EpfAccount,
  NpsAccount,
  PpfAccount,
  RetirementBucket,
  RetirementEntry,
} from "../../../common/records/retirement";
import { isId, withoutGroups } from "../../../common/text";
import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";
import { OwnerTable } from "../../store/owner-table";
import { accountBuckets } from "../family/account-buckets";
import { getProfileById } from "../family/household-people";

export type RetirementAccount = EpfAccount | PpfAccount | NpsAccount;

/** What a save writes. A column that is absent keeps its value; null clears it. */
type Columns<Account> = { [Column in keyof Account]?: Account[Column] | null };

export class AccountStore<Account extends RetirementAccount> extends BaseRepository {
  private readonly accounts: string;
  private readonly members: string;
  private readonly account: string;
  private readonly owners: OwnerTable;

  constructor(
    scheme: "epf" | "ppf" | "nps",
    private readonly numberColumn: keyof Account & string,
    private readonly order: string,
  ) {
    super();
    this.accounts = `${scheme}_accounts`;
    this.members = `${scheme}_account_profiles`;
    this.account = `${scheme}_account_id`;
    this.owners = new OwnerTable(this.members, this.account);
  }

  list(): RetirementEntry<Account>[] {
    return this.entries(`ORDER BY ${this.order}`);
  }

  find(id: number): RetirementEntry<Account> | undefined {
    return this.entries(`WHERE ${this.accounts}.id = ?`, id)[0];
  }

  /** However it is grouped. One written just like this comes first: older vaults can hold both. */
  findByNumber(number: string): RetirementEntry<Account> | undefined {
    const exact = this.entries(`WHERE ${this.numberColumn} = ?`, number)[0];
    const isIt = ({ account }: RetirementEntry<Account>) =>
      isSameNumber(account[this.numberColumn] as string, number);
    return exact ?? this.list().find(isIt);
  }

  /** By family account. */
  summary(): RetirementBucket[] {
    const records = this.list().map(({ account, profile }) => ({
      id: account.id,
      profileId: profile?.profileId,
    }));
    return accountBuckets([{ ids: "accountIds", count: "accountCount", records }], {
      names: "exact",
    });
  }

  /** Answers the id of the account with this very number, which is a new one if there was none. */
  save(columns: Columns<Account>): number {
    const given = Object.entries(columns).filter(([, value]) => value !== undefined);
    const names = given.map(([name]) => name);
    this.run(
      `INSERT INTO ${this.accounts} (${names.join(", ")})
       VALUES (${names.map(() => "?").join(", ")})
       ON CONFLICT (${this.numberColumn}) DO UPDATE SET
         ${names.map((name) => `${name} = excluded.${name}`).join(", ")},
         updated_at = CURRENT_TIMESTAMP`,
      given.map(([, value]) => value),
    );
    const stored = this.findByNumber(columns[this.numberColumn] as string);
    if (!stored) throw new Error(`${this.accounts}: a row can't be read after it was written`);
    return stored.account.id;
  }

  /** Its link to a member goes with it. */
  delete(id: number): boolean {
    return this.run(`DELETE FROM ${this.accounts} WHERE id = ?`, [id]).changes > 0;
  }

  /** The user's choice, which no capture changes. */
  setFromUser(id: number, profileId: number): void {
    if (!getProfileById(profileId)) throw new Refusal("Family member not found.");
    this.owners.setFromUser(id, profileId);
  }

  /** Points to whom the portal means, unless the user has said whose the account is. */
  assignFromPortal(id: number, profileId: number): void {
    this.owners.assignFromPortal(id, profileId);
  }

  clearProfile(id: number): void {
    this.owners.clearProfile(id);
  }

  /** As a dialog sends it: whatever can't be a member's id stands for "Unlinked". */
  applyProfileLink(id: number, profileId: number | null): void {
    if (isId(profileId)) this.setFromUser(id, profileId);
    else this.clearProfile(id);
  }

  private entries(which: string, ...parameters: unknown[]): RetirementEntry<Account>[] {
    const rows = this.all<Account & { [Name in keyof AccountProfileLink]: unknown }>(
      `SELECT ${this.accounts}.*, profiles.id AS profileId, profiles.name AS profileName, source
       FROM ${this.accounts}
         LEFT JOIN ${this.members} ON ${this.account} = ${this.accounts}.id
         LEFT JOIN profiles ON profiles.id = profile_id ${which}`,
      parameters,
    );
    return rows.map(({ profileId, profileName, source, ...account }) => ({
      account: account as unknown as Account,
      profile:
        profileId === null ? null : ({ profileId, profileName, source } as AccountProfileLink),
    }));
  }
}

export function isSameNumber(one: string, other: string): boolean {
  return withoutGroups(one) === withoutGroups(other);
}

/** The rule for amounts that needn't be given. */
export function refuseNegative(amount: number | null | undefined, name: string): void {
  if (amount === null || amount === undefined) return;
  if (!Number.isFinite(amount) || amount < 0) throw new Refusal(`${name} cannot be negative.`);
}
