/** Keeps the vault open while it does something that the user is waiting for. */
import { platform } from "../platform/platform";
import { SessionManager } from "./session";

/** As if somebody moved the mouse until it is done. */
export async function staySignedInDuring<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const session = SessionManager.getInstance();
  // After a laptop has slept, the time is up whatever was going on.
  const keepAwake = () => session.isSessionActive() && session.updateLastActivity();
  keepAwake();
  const stop = platform().clock.every(1000, keepAwake);
  try {
    return await work();
  } finally {
    stop();
  }
}
