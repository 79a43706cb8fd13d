/**
 * Figures that belong to a question, such as a selection of accounts. Those of the last question stay
 * while the next one is asked, so that nothing jumps; they never pass for the answer to it.
 */
import { useEffect, useState } from "react";
import type { MessageResult } from "../../../common/records/results";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";

interface Reading<Data> {
  data: Data | null;
  /** What is shown belongs to an earlier question. */
  isOutdated: boolean;
  /** Why the question has no answer. */
  error?: unknown;
}

interface Answer<Data> {
  question: string;
  data: Data | null;
  error?: unknown;
}

/**
 * Asks whenever the question changes, and once more for each new `occasion`. When that fails, the log
 * says `failure`, and what is known stays.
 */
export function useReading<Data>(
  failure: string,
  question: string | null,
  occasion: unknown,
  read: () => Promise<Data>,
): Reading<Data> {
  const [last, setLast] = useState<Answer<Data> | null>(null);
  const latest = useLatestAnswer();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the question says what is read
  useEffect(() => {
    if (question === null) return latest.drop();
    setLast((last) => (last?.data ? last : null));
    latest.ask(
      read(),
      (data) => setLast({ question, data }),
      (error) => {
        logger.error(failure, error);
        setLast((last) =>
          last?.data && last.question === question ? last : { question, data: null, error },
        );
      },
    );
  }, [question, occasion, latest]);
  return {
    data: last?.data ?? null,
    isOutdated: last !== null && last.question !== question,
    error: last?.question === question ? last.error : undefined,
  };
}

export function dataOf<Data>(answer: MessageResult<{ data: Data }>): Data {
  if (answer.success) return answer.data;
  throw new Error(answer.message);
}
