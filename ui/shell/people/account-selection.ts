/** Which family accounts a page shows: what its filter has ticked, and how that outlasts new data. */
import { useMemo, useState } from "react";

interface Account {
  identifier: string;
}

interface State<Option extends Account> {
  accounts: readonly Option[];
  selected: readonly string[];
  /** False until the first summary has come. */
  isInitialised: boolean;
}

export interface AccountSelection<Option extends Account> {
  /** The accounts on offer, as the last summary named them. */
  accounts: readonly Option[];
  /** Their identifiers, in the order in which they were ticked. */
  selected: readonly string[];
  select(identifiers: readonly string[]): void;
  /**
   * For each summary that arrives. `selectAll` after a change of the user's own, which must not stay
   * hidden behind an earlier choice.
   */
  receive(accounts: readonly Option[], options?: { selectAll?: boolean }): void;
  /** Accounts are on offer, and the user has ticked none. */
  isNothingSelected: boolean;
  /**
   * Which records show, by the ids that an account's entry lists. All do while every account is
   * selected or none is on offer: a summary that failed arrives as an empty one and must hide nothing.
   * Among several summaries it is the one of which no account lists anything.
   */
  shows(idsOf: (account: Option) => readonly number[]): (id: number) => boolean;
}

/** `initial` is what to select, as far as the first summary offers it; without it, everybody. */
export function useAccountSelection<Option extends Account>(
  initial: readonly string[] = [],
): AccountSelection<Option> {
  const [state, setState] = useState<State<Option>>({
    accounts: [],
    selected: initial,
    isInitialised: false,
  });
  return useMemo(
    () => ({
      accounts: state.accounts,
      selected: state.selected,
      select: (selected) => setState((last) => ({ ...last, selected })),
      receive: (accounts, { selectAll = false } = {}) =>
        setState((last) => ({
          accounts,
          selected: keptSelection(last, accounts, selectAll),
          isInitialised: true,
        })),
      isNothingSelected: state.accounts.length > 0 && state.selected.length === 0,
      shows: (idsOf) => shownRecords(state, idsOf),
    }),
    [state],
  );
}

export function keptSelection(
  last: State<Account>,
  accounts: readonly Account[],
  selectAll: boolean,
): readonly string[] {
  const all = accounts.map(({ identifier }) => identifier);
  // While nobody is left out, nobody who comes is: not a new account, nor one whose summary had failed.
  const isEverybodyShown = last.isInitialised && last.selected.length === last.accounts.length;
  if (selectAll || isEverybodyShown) return all;
  const kept = last.selected.filter((identifier) => all.includes(identifier));
  return kept.length > 0 ? kept : all;
}

export function shownRecords<Option extends Account>(
  { accounts, selected }: Pick<State<Option>, "accounts" | "selected">,
  idsOf: (account: Option) => readonly number[],
): (id: number) => boolean {
  const chosen = accounts.filter(({ identifier }) => selected.includes(identifier));
  const isSummaryMissing = accounts.every((account) => idsOf(account).length === 0);
  if (chosen.length === accounts.length || (chosen.length > 0 && isSummaryMissing))
    return () => true;
  const ids = new Set(chosen.flatMap(idsOf));
  return (id) => ids.has(id);
}
