/** Knows whether the window still waits for answers, or for what a portal's window has read. */
import { platform } from "../platform/platform";

const STEP_MS = 10;

let running = 0;
/** How many have begun so far. */
let begun = 0;

export async function untilAnswered<Answer>(serve: () => Promise<Answer>): Promise<Answer> {
  begun++;
  running++;
  try {
    return await serve();
  } finally {
    running--;
  }
}

/**
 * Resolves once no request has been running for `quietMs`, and after `limitMs` in any case. Whoever
 * waits in a request of its own counts as one of `waiting`.
 */
export async function requestsEnded(quietMs: number, limitMs: number, waiting = 0): Promise<void> {
  const { clock } = platform();
  const limit = clock.now() + limitMs;
  let quiet = 0;
  // By steps: what has arrived while the process was busy is heard between two of them.
  while (quiet < quietMs && clock.now() < limit) {
    const before = begun;
    await clock.sleep(STEP_MS);
    quiet = running <= waiting && begun === before ? quiet + STEP_MS : 0;
  }
}
