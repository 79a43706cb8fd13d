/** What the page has read, for whom, and what becomes of it when prices change or something fails. */
import { useEffect, useEffectEvent, useRef, useState } from "react";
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
  const [accounts, setAccounts] = useState<readonly NetWorthBucket[]>([]);
  const [snapshot, setSnapshot] = useState<NetWorthSnapshot | null>(null);
  /** Those whose figures the snapshot has. */
  const [covered, setCovered] = useState<string[]>([]);
  /** Missing until there was an account to select; everybody counts then. */
  const [selection, setSelection] = useState<string[]>();
  const isChosenByHand = useRef(false);
  /** Since a capture, which may have brought an account that isn't selected yet. */
  const asksForEverybody = useRef(false);
  const [isLoading, setLoading] = useState(true);
  const [problem, setProblem] = useState<Problem | null>(null);
  const latest = useLatestAnswer();

  /** A silent one leaves the page as it is until the answer comes, and the figures if that is a failure. */
  const load = (selection: string[] | undefined, { isSilent } = { isSilent: false }) => {
    if (!isSilent) {
      setLoading(true);
      setProblem(null);
    }
    latest.ask(
      fetchNetWorthSnapshot(selection),
      (answer) => {
        setLoading(false);
        if (answer.success) {
          const { buckets, snapshot } = answer.data;
          const everybody = buckets.map(({ identifier }) => identifier);
          setAccounts(buckets);
          setSnapshot(snapshot);
          setCovered(selection ?? everybody);
          if (!selection && buckets.length > 0) {
            setSelection(everybody);
            asksForEverybody.current = false;
          }
          setProblem(null);
        } else {
          if (!isSilent) setSnapshot(null);
          setProblem({
            message: answer.message || "Could not load net worth.",
            retry: () => load(selection, { isSilent }),
          });
        }
      },
      // Whatever fails has been made an answer.
      () => {},
    );
  };

  /** Whoever is still waiting for figures gets these; nobody else notices that they are read. */
  const loadAnew = useEffectEvent(() =>
    load(asksForEverybody.current ? undefined : selection, {
      isSilent: snapshot !== null && !isLoading,
    }),
  );
  useEffect(() => {
    loadAnew();
    const updated = ({ success }: { success: boolean }) => success && loadAnew();
    // People go on here while a portal's window still reads.
    const captured = ({ outcome }: PortalDataReadyOutcome) => {
      if (outcome !== "saved") return;
      asksForEverybody.current = !isChosenByHand.current;
      loadAnew();
    };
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

  /** An account can be gone while it is still selected. */
  const present = (identifiers: string[] = []) =>
    identifiers.filter((id) => accounts.some(({ identifier }) => identifier === id));
  const isNobody = (identifiers?: string[]) =>
    accounts.length > 0 && present(identifiers).length === 0;
  const isNobodySelected = isNobody(selection);

  return {
    accounts,
    selected: present(selection),
    isNobodySelected,
    select(next: string[]) {
      isChosenByHand.current = true;
      asksForEverybody.current = false;
      setSelection(next);
      load(next);
    },
    /** With what belongs to the whole household, whoever is selected. */
    snapshot,
    /** Nobody's would look like those of a household without anything. */
    figures: isNobodySelected || isNobody(covered) ? null : snapshot,
    isLoading,
    problem,
  };
}
