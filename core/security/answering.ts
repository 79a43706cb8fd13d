/** Keeps requests of the window from failing: what went wrong goes to the log, and it gets an answer. */
import { logger } from "../app/log";

/** `otherwise` gets the failure's message. */
export async function answerOr<Answer>(
  work: () => Answer | Promise<Answer>,
  logText: string,
  otherwise: (message: string) => Answer,
): Promise<Answer> {
  try {
    return await work();
  } catch (error) {
    logger.error(logText, error);
    return otherwise(messageOf(error));
  }
}

export function messageOf(error: unknown): string {
  return (error instanceof Error && error.message) || "Unknown error";
}
