/** Keeps the vault open while it does something that the user is waiting for. */
import { within } from "../app/waiting";
import { platform } from "../platform/platform";
import { SessionManager } from "./session";

/** Longer than this no paper keeps anybody from signing out or quitting. */
export const PAPER_LIMIT_MS = 30_000;

const comingIn = new Set<Promise<unknown>>();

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

/** For a paper on its way into the vault, which closes only after it: the user takes it for kept. */
export async function takingIn<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const paper = staySignedInDuring(work);
  comingIn.add(paper);
  try {
    return await paper;
  } finally {
    comingIn.delete(paper);
  }
}

export async function papersTakenIn(): Promise<void> {
  await within(PAPER_LIMIT_MS, Promise.allSettled(comingIn));
}
