/** Keeps the vault open while it does something that the user is waiting for. */
import { platform } from "../platform/platform";
import { SessionManager } from "./session";

/** As if somebody had moved the mouse. After a laptop has slept, the time is up all the same. */
export function keepAwake(): void {
  const session = SessionManager.getInstance();
  if (session.isSessionActive()) session.updateLastActivity();
}

/** As if somebody moved the mouse until it is done. */
export async function staySignedInDuring<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  keepAwake();
  const stop = platform().clock.every(1000, keepAwake);
  try {
    return await work();
  } finally {
    stop();
  }
}
