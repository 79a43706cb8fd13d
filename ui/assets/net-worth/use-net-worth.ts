/** What the page has read, for whom, and what becomes of it when prices change or something fails. */
import { useEffect, useRef, useState } from "react";
import type { NetWorthBucket, NetWorthSnapshot } from "../../../common/records/net-worth";
import type { PortalDataReadyOutcome } from "../../../common/records/portals";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { useLatestAnswer } from "../../shell/latest-answer";
import { fetchNetWorthSnapshot } from "./net-worth-service";

interface Problem {
  message: string;
  /** Asks once more for the same. */
  retry(): void;
}

export function useNetWorth() {
  const [snapshot, setSnapshot] = useState<NetWorthSnapshot | null>(null);
  const [accounts, setAccounts] = useState<readonly NetWorthBucket[]>([]);
  const [selection, setSelection] = useState<string[]>([]);
  const [isLoading, setLoading] = useState(true);
  const [problem, setProblem] = useState<Problem | null>(null);
  /** The selection, for whoever asks later. Missing until there was an account to select. */
  const current = useRef<string[]>(undefined);
  const latest = useLatestAnswer();
  // A reload by itself doesn't take the place of the answer that somebody waits for, unless it is quicker.
  const latestReload = useLatestAnswer();

  const choose = (selection: string[]) => {
    current.current = selection;
    setSelection(selection);
  };

  const load = ({ isSilent } = { isSilent: false }) => {
    setProblem(null);
    if (!isSilent) {
      setLoading(true);
      latestReload.drop();
    }
    const { ask } = isSilent ? latestReload : latest;
    ask(
      fetchNetWorthSnapshot(current.current),
      (answer) => {
        if (answer.success) {
          const { buckets, snapshot } = answer.data;
          latest.drop();
          // What was asked earlier may have failed meanwhile.
          if (isSilent) setProblem(null);
          setSnapshot(snapshot);
          setAccounts(buckets);
          if (!current.current && buckets.length > 0)
            choose(buckets.map(({ identifier }) => identifier));
        } else {
          // Figures that were right before new prices came can stay.
          if (!isSilent) setSnapshot(null);
          setProblem({
            message: answer.message || "Could not load net worth.",
            retry: () => load({ isSilent }),
          });
        }
        if (answer.success || !isSilent) setLoading(false);
      },
      // Whatever fails has been made an answer.
      () => {},
    );
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    load();
    const reloadIf = (hasNews: boolean) => hasNews && load({ isSilent: true });
    const updated = ({ success }: { success: boolean }) => reloadIf(success);
    // People go on here while a portal's window still reads.
    const captured = ({ outcome }: PortalDataReadyOutcome) => reloadIf(outcome === "saved");
    const events = desktopBridge()?.events.background;
    const ends = [
      events?.onNavUpdateComplete(updated),
      events?.onStockPriceUpdateComplete(updated),
      events?.onCdslDataReady(captured),
      events?.onNsdlDataReady(captured),
      events?.onEpfoDataReady(captured),
    ];
    return () => {
      for (const end of ends) end?.();
    };
  }, []);

  // An account can be gone while its member or its records are still selected.
  const selected = selection.filter((id) => accounts.some(({ identifier }) => identifier === id));

  return {
    snapshot,
    accounts,
    selected,
    isNobodySelected: accounts.length > 0 && selected.length === 0,
    isLoading,
    problem,
    select(next: string[]) {
      // The figures of nobody would look like those of a household without anything.
      if (selected.length === 0) setSnapshot(null);
      choose(next);
      load();
    },
  };
}
