/**
 * Of all that a page or dialog has asked for the same place, only the answer to the last question may
 * fill it. What comes late, after another question or after the end, is dropped, failures too.
 */
import { useEffect, useState } from "react";

export interface LatestAnswer {
  /** Ends with either of the two, or with neither when something newer was asked meanwhile. */
  ask<Answer>(
    request: Promise<Answer>,
    answered: (answer: Answer) => void,
    failed: (error: unknown) => void,
  ): Promise<void>;
  /** Nothing asked so far is wanted any more. */
  drop(): void;
}

export function latestAnswer(): LatestAnswer {
  let latest = 0;
  return {
    ask(request, answered, failed) {
      const number = ++latest;
      const unlessLate =
        <Outcome>(use: (outcome: Outcome) => void) =>
        (outcome: Outcome) => {
          if (number === latest) use(outcome);
        };
      return request.then(unlessLate(answered), unlessLate(failed));
    },
    drop() {
      latest++;
    },
  };
}

/** Drops by itself what is still on its way when the page is left. */
export function useLatestAnswer(): LatestAnswer {
  const [latest] = useState(latestAnswer);
  useEffect(() => latest.drop, [latest]);
  return latest;
}
