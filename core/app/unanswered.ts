/** Knows whether the window still waits for answers. */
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

/** Resolves once no request has been running for `quietMs`, and after `limitMs` in any case. */
export async function requestsEnded(quietMs: number, limitMs: number): Promise<void> {
  const { clock } = platform();
  const limit = clock.now() + limitMs;
  let quiet = 0;
  // By steps: what has arrived while the process was busy is heard between two of them.
  while (quiet < quietMs && clock.now() < limit) {
    const before = begun;
    await clock.sleep(STEP_MS);
    quiet = running === 0 && begun === before ? quiet + STEP_MS : 0;
  }
}
