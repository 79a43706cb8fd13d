/**
 * For a page that saves by itself what is typed there. Every way out (a link, "back", the end of the
 * session or of the application) saves the rest first. Text that can't be saved would be lost, so
 * whoever leaves is asked.
 */
import { type ReactNode, useCallback, useEffect, useState } from "react";
import { logger } from "../bridge/logger";
import { useLatestAnswer } from "../latest-answer";
import { LeaveQuestion } from "../leave-question";
import { keepPageFor } from "./half-done";

interface UnsavedWork {
  isSaved(): boolean;
  /** Answers whether everything is stored now. */
  save(): Promise<boolean>;
  /**
   * Sends everything at once and waits for nothing in between: the window may go at any moment. Nobody
   * can be asked any more, so it finds some way to store what `save` can't.
   */
  sendRest(): Promise<unknown>;
}

/** A window that closes may tell of the second alone; of the first alone when it is loaded anew. */
const ENDS = ["beforeunload", "pagehide"];

/** The work of the page that is shown, and its way out. */
let open: { work: UnsavedWork; leave(go: () => void): void } | null = null;

/** Goes as soon as nothing is lost by it, or when the user says so. */
export function leavePage(go: () => void): void {
  if (open) open.leave(go);
  else go();
}

/** Where nobody can be asked. Never rejects. */
export async function savePage(): Promise<void> {
  if (open) await Promise.all([open.work.sendRest(), open.work.save()]).catch(notSaved);
}

const notSaved = (error: unknown) => logger.error("The page could not be saved", error);

/**
 * Answers the question whether to leave "this note", for the page to draw; a known `reason` says why
 * it isn't saved. `work` stays the same as long as the page.
 */
export function useUnsavedWork(called: string, work: UnsavedWork, reason?: string): ReactNode {
  const [go, setGo] = useState<(() => void) | null>(null);
  const latest = useLatestAnswer();

  // Of several ways out, the last one counts.
  const leave = useCallback(
    (go: () => void) =>
      void latest.ask(work.save(), (isSaved) => (isSaved ? go() : setGo(() => go)), notSaved),
    [work, latest],
  );

  useEffect(() => {
    const page = { work, leave };
    open = page;
    const letGo = keepPageFor({ isSaved: work.isSaved, leave });
    for (const end of ENDS) window.addEventListener(end, work.sendRest);
    return () => {
      letGo();
      if (open === page) open = null;
      for (const end of ENDS) window.removeEventListener(end, work.sendRest);
    };
  }, [work, leave]);

  const giveUp = () => {
    open = null;
    go?.();
  };
  const question = { called, reason, onClose: () => setGo(null), onLeave: giveUp };
  return go && <LeaveQuestion {...question} />;
}
