/** Whose holdings a page shows: the family accounts, those selected, and when all is read anew. */
import { useRef, useState } from "react";
import type { AccountSummaryBucket } from "../../../common/records/household";
import { useLatestAnswer } from "../../shell/latest-answer";
import { useAccountSelection } from "../../shell/people/account-selection";

export interface ReloadOptions {
  /** After a change of the user's own, which no earlier choice of accounts may hide. */
  selectAll?: boolean;
}

export function useFamilyAccounts<Account extends AccountSummaryBucket>(
  read: () => Promise<Account[]>,
  onFailed: (error: unknown) => void,
  /** Selected at first, as far as they are there; without it, all are. */
  initial?: readonly string[],
) {
  const selection = useAccountSelection<Account>(initial);
  const [state, setState] = useState<"loading" | "known" | "failed">("loading");
  const [occasion, setOccasion] = useState(0);
  const selectsAll = useRef(false);
  const latest = useLatestAnswer();
  const readFigures = () => setOccasion((last) => last + 1);

  const reload = ({ selectAll = false }: ReloadOptions = {}) => {
    selectsAll.current ||= selectAll;
    // After such a change, what was known of no accounts isn't any more.
    setState((last) => (last === "failed" || selectAll ? "loading" : last));
    return latest.ask(
      read(),
      (accounts) => {
        selection.receive(accounts, { selectAll: selectsAll.current });
        selectsAll.current = false;
        setState("known");
        readFigures();
      },
      (error) => {
        setState("failed");
        readFigures();
        onFailed(error);
      },
    );
  };

  return {
    selection,
    // What is known of them stays, whatever becomes of a later reading.
    state: selection.accounts.length > 0 ? ("known" as const) : state,
    /** Changes whenever the figures are to be read again, for `useReading`. */
    occasion,
    readFigures,
    /** Reads the accounts, and then the figures of those selected. */
    reload,
  };
}
