/** What a page or dialog has read of the vault. */
import { useEffect, useState } from "react";
import { useLatestAnswer } from "../latest-answer";
import { useSnackbar } from "../snackbar";

interface Readable {
  /** Why something isn't there. They also pass by at the foot of the window. */
  problems: readonly string[];
}

/** Read when it is first shown, and again by `load`. `read` has an answer for every failure. */
export function useVaultReading<Read extends Readable>(read: () => Promise<Read>, nothing: Read) {
  const [found, setFound] = useState(nothing);
  const [isLoading, setLoading] = useState(true);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  const load = (andThen?: (found: Read) => void) => {
    setLoading(true);
    latest.ask(
      read(),
      (answer) => {
        for (const problem of answer.problems) showSnackbar(problem, "error");
        setFound(answer);
        setLoading(false);
        andThen?.(answer);
      },
      () => {},
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it is first shown
  useEffect(() => load(), []);
  return { found, isLoading, load };
}
