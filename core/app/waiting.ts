/** How callers wait for long work: they share what is running already, and not for ever. */
import { platform } from "../platform/platform";

/**
 * Runs one piece of work at a time. Callers of the same session share it; one of a later session
 * waits for its end and starts its own, because the old one began under another user's sign-in.
 */
export class SharedWork<Answer> {
  private current: { session: number; answer: Promise<Answer> } | null = null;

  async run(session: number, start: () => Promise<Answer>): Promise<Answer> {
    while (this.current && this.current.session !== session) {
      await this.current.answer.catch(() => {});
    }
    if (!this.current) {
      const answer = start().finally(() => {
        this.current = null;
      });
      this.current = { session, answer };
    }
    return this.current.answer;
  }

  /** Resolves when nothing is running. */
  async settled(): Promise<void> {
    while (this.current) await this.current.answer.catch(() => {});
  }
}

/** Null when the work isn't done in time; it goes on all the same. */
export async function within<Answer>(
  limitMs: number,
  work: Promise<Answer>,
): Promise<{ answer: Answer } | null> {
  let cancel = () => {};
  const timeIsUp = new Promise<null>((resolve) => {
    cancel = platform().clock.after(limitMs, () => resolve(null));
  });
  try {
    return await Promise.race([work.then((answer) => ({ answer })), timeIsUp]);
  } finally {
    cancel();
  }
}
