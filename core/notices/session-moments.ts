/**
 * The moments of a session in which other parts of the core do something of their own. They register
 * when they start, so that sign-in and background work don't have to know them.
 */
import { logger } from "../app/log";

export type SessionMoment =
  /** A new vault's first run has ended, and its first backup hasn't begun. */
  | "first-run-ended"
  /** Somebody has signed in, and it is settled whether the vault can be changed. */
  | "signed-in"
  /** The first step of every sign-out, also of one by quitting. The vault is still open. */
  | "signing-out";

const parts = new Map<SessionMoment, Set<() => void>>();

/** Whatever goes on after `part` has returned isn't waited for. The answer takes it back. */
export function atSessionMoment(moment: SessionMoment, part: () => void): () => void {
  const others = parts.get(moment) ?? new Set();
  parts.set(moment, others.add(part));
  return () => void others.delete(part);
}

/** A part that fails stops neither the others nor the session. */
export function reachSessionMoment(moment: SessionMoment): void {
  for (const part of parts.get(moment) ?? []) {
    try {
      part();
    } catch (error) {
      logger.error(`Something that belongs to "${moment}" failed:`, error);
    }
  }
}
