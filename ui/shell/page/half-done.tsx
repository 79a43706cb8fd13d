/** What is half typed goes with its page or dialog, so whoever leaves is asked first, and asked once. */
import { type ReactNode, useEffect, useState } from "react";
import { useBlocker } from "react-router";
import { LeaveQuestion } from "../leave-question";

interface HalfDone {
  isSaved(): boolean;
  /** Goes as soon as nothing is lost by it, or when the user says so. */
  leave(go: () => void): void;
}

/** As it was begun: a dialog comes after the one from which it was opened. */
const begun = new Set<HalfDone>();

/** While the answer "Leave" is carried out: the way to another page is taken in that moment. */
let mayLeave = false;

/** Until the answer is called, the way to another page leads past this. */
export function keepPageFor(work: HalfDone): () => void {
  begun.add(work);
  return () => void begun.delete(work);
}

/** With the first, all that was opened from there goes too. */
const firstUnsaved = () => [...begun].find((work) => !work.isSaved());

/** Of all that hold a way out, the router heeds the last one alone: this one speaks for everybody. */
export function usePageKept(): void {
  const blocker = useBlocker(
    // A page can stand in the history twice. From one to the other it stays, with all that is in it.
    ({ currentLocation: { pathname }, nextLocation }) =>
      !mayLeave && pathname !== nextLocation.pathname && firstUnsaved() !== undefined,
  );
  useEffect(() => {
    if (blocker.state !== "blocked") return;
    const work = firstUnsaved();
    if (work) work.leave(blocker.proceed);
    else blocker.proceed();
  }, [blocker]);
}

/**
 * For a form with a button that saves it. `leave` is the way out of it, and `question` is for the form
 * to draw: whether to leave "this policy" as it is. It waits for a save that is running, which may fail.
 */
export function useHalfDone(called: string, isChanged: boolean, isSaving: boolean) {
  const [go, setGo] = useState<(() => void) | null>(null);
  const [work] = useState<HalfDone>(() => ({
    isSaved: () => false,
    leave: (go) => setGo(() => go),
  }));
  useEffect(() => {
    if (!isChanged) return;
    const letGo = keepPageFor(work);
    // When the window is closed or loaded anew, only the browser can ask.
    const ask = (event: Event) => event.preventDefault();
    window.addEventListener("beforeunload", ask);
    return () => {
      letGo();
      window.removeEventListener("beforeunload", ask);
    };
  }, [isChanged, work]);

  const giveUp = () => {
    mayLeave = true;
    try {
      go?.();
    } finally {
      mayLeave = false;
    }
  };
  const question: ReactNode = go && !isSaving && (
    <LeaveQuestion called={called} onClose={() => setGo(null)} onLeave={giveUp} />
  );
  return { question, leave: (go: () => void) => (isChanged ? work.leave(go) : go()) };
}
