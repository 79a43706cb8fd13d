/** Keeps requests of the window from failing: what went wrong goes to the log, and it gets an answer. */
import { DISK_FULL, isDiskFull } from "../app/disk-full";
import { withoutPaths } from "../app/disk-paths";
import { logger } from "../app/log";
import { messageOrUnknown } from "../app/message-of";

/** `otherwise` gets the failure's sentence, if it has one for people. */
export async function answerOr<Answer>(
  work: () => Answer | Promise<Answer>,
  logText: string,
  otherwise: (sentence?: string) => Answer,
): Promise<Answer> {
  try {
    return await work();
  } catch (error) {
    logger.error(logText, error);
    return otherwise(sentenceOf(error));
  }
}

/** What the system itself says names paths of this disk, and isn't meant for people. */
export function sentenceOf(error: unknown): string | undefined {
  if (isDiskFull(error)) return DISK_FULL;
  const message = messageOrUnknown(error);
  return withoutPaths(message) === message ? message : undefined;
}
