/**
 * Figures that belong to a question, such as a selection of accounts. Those of the last question stay
 * while the next one is asked, so that nothing jumps; they never pass for the answer to it.
 */
import { useEffect, useState } from "react";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";

interface Reading<Data> {
  data: Data | null;
  /** What is shown belongs to an earlier question. */
  isOutdated: boolean;
  hasFailed: boolean;
}

/**
 * `called` names it in the log. Asks whenever the question changes, and once more for each new `occasion`. When that fails, what is
 * known stays.
 */
export function useReading<Data>(
  called: string,
  question: string | null,
  occasion: unknown,
  read: () => Promise<Data>,
): Reading<Data> {
  const [last, setLast] = useState<{ question: string; data: Data | null } | null>(null);
  const latest = useLatestAnswer();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the question says what is read
  useEffect(() => {
    if (question === null) return latest.drop();
    setLast((last) => (last?.data ? last : null));
    latest.ask(
      read(),
      (data) => setLast({ question, data }),
      (error) => {
        logger.error(`Failed to fetch ${called}:`, error);
        setLast((last) =>
          last?.data && last.question === question ? last : { question, data: null },
        );
      },
    );
  }, [question, occasion, latest]);
  return {
    data: last?.data ?? null,
    isOutdated: last !== null && last.question !== question,
    hasFailed: last !== null && last.question === question && last.data === null,
  };
}
