/** Everything that a page of records has read, kept until something newer takes its place. */
import { useEffect, useRef, useState } from "react";
import type { FamilyProfile } from "../../../common/records/family";
import type { AccountSummaryBucket } from "../../../common/records/household";
import { logger } from "../bridge/logger";
import { useLatestAnswer } from "../latest-answer";
import { type AccountSelection, useAccountSelection } from "../people/account-selection";
import { profileService } from "../people/profile-service";
import type { Item, ListSource, Loaded, RecordSources } from "./record-page";

interface Read<Rows> {
  profiles: readonly FamilyProfile[];
  lists: Loaded<Rows>;
  /** Why something couldn't be read at the last try. */
  problems: readonly string[];
  /** The same for each list by itself. */
  unread: { readonly [List in keyof Rows]?: string };
}

export interface RecordLists<Rows, Account extends AccountSummaryBucket> extends Read<Rows> {
  isLoading: boolean;
  selection: AccountSelection<Account>;
  /** Without them, a sum over the chosen accounts would be a wrong one. */
  areOwnersKnown(list: keyof Rows): boolean;
  /** `selectAll` after a change by the user, which no earlier choice of accounts may hide. */
  reload(options?: { selectAll: boolean }): void;
  reloadProfiles(): Promise<void>;
  /** Takes a deleted record away without waiting for the next reading. */
  forget(item: Pick<Item<Rows>, "list" | "id">): void;
}

type Summaries<Rows> = { [List in keyof Rows]: AccountSummaryBucket[] };

export class Unread {
  constructor(readonly reason: string) {}
}

export function useRecordLists<Rows extends object, Account extends AccountSummaryBucket>(
  page: RecordSources<Rows, Account>,
  /** Read at the same time; nothing is shown without it. */
  readOthers: () => unknown = () => {},
): RecordLists<Rows, Account> {
  const [read, setRead] = useState<Read<Rows>>({
    profiles: [],
    lists: {},
    problems: [],
    unread: {},
  });
  const [isLoading, setLoading] = useState(true);
  const selection = useAccountSelection<Account>();
  const selectsAll = useRef(false);
  const summaries = useRef<Partial<Summaries<Rows>>>({});
  const latest = useLatestAnswer();
  const names = Object.keys(page.lists) as (keyof Rows)[];

  const orUnread = <Answer>(request: Promise<Answer>): Promise<Answer | Unread> =>
    request.catch((error) => {
      logger.error(`${page.title}: loading failed`, error);
      return new Unread(page.failure);
    });

  /**
   * A summary that failed arrives as an empty one, beside a list that isn't, or has failed too. The last
   * one stays then.
   */
  const readAccounts = async (reading: Promise<(unknown[] | Unread)[]>): Promise<Account[]> => {
    const { accounts } = page;
    if (typeof accounts === "function") return accounts();
    const answers = await Promise.all(names.map((name) => accounts.summaries[name]()));
    const lists = await reading;
    for (const [at, name] of names.entries()) {
      const [summary = [], rows] = [answers[at], lists[at]];
      const last = summaries.current[name] ?? [];
      const isFailed = summary.length === 0 && (Array.isArray(rows) ? rows : last).length > 0;
      if (!isFailed) summaries.current[name] = summary;
      else if (last.length === 0) throw new Error(`No summary of ${String(name)}`);
    }
    return accounts.join(summaries.current as Summaries<Rows>);
  };

  const reload = ({ selectAll } = { selectAll: false }) => {
    setLoading(true);
    selectsAll.current ||= selectAll;
    const readingLists = Promise.all(
      names.map((name) => orUnread(readList<Rows[keyof Rows]>(page.lists[name]))),
    );
    const reading = Promise.all([
      orUnread(profileService.listProfiles()),
      orUnread(readAccounts(readingLists)),
      readingLists,
      readOthers(),
    ]);
    latest.ask(
      reading,
      ([profiles, accounts, lists]) => {
        if (!(accounts instanceof Unread)) {
          selection.receive(accounts, { selectAll: selectsAll.current });
          selectsAll.current = false;
        }
        const problems = [profiles, accounts, ...lists].flatMap((answer) =>
          answer instanceof Unread ? answer.reason : [],
        );
        setRead((last) => ({
          profiles: profiles instanceof Unread ? last.profiles : profiles,
          lists: Object.fromEntries(
            names.map((name, at) => {
              const rows = lists[at];
              return [name, rows instanceof Unread ? last.lists[name] : rows];
            }),
          ) as Loaded<Rows>,
          problems: [...new Set(problems)],
          unread: Object.fromEntries(
            names.flatMap((name, at) => {
              const rows = lists[at];
              return rows instanceof Unread ? [[name, rows.reason]] : [];
            }),
          ) as Read<Rows>["unread"],
        }));
        setLoading(false);
      },
      // Whatever fails has been made an answer.
      () => {},
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(reload, []);

  return {
    ...read,
    isLoading,
    selection,
    areOwnersKnown: (name) =>
      read.lists[name]?.length === 0 ||
      selection.accounts.some((account) => page.lists[name].idsOf(account).length > 0),
    reload,
    async reloadProfiles() {
      const profiles = await orUnread(profileService.listProfiles());
      if (!(profiles instanceof Unread)) setRead((last) => ({ ...last, profiles }));
    },
    forget: ({ list, id }) =>
      setRead((last) => {
        const rows = last.lists[list]?.filter((row) => page.lists[list].record(row).id !== id);
        return { ...last, lists: { ...last.lists, [list]: rows } };
      }),
  };
}

export async function readList<Row>({
  load,
  entries,
  unloaded,
}: ListSource): Promise<Row[] | Unread> {
  const answer = await load();
  const rows = (answer as Record<string, unknown>)[entries];
  if (answer.success && Array.isArray(rows)) return rows;
  return new Unread((!answer.success && answer.error) || unloaded);
}
