/** How services say no: with a sentence for the user, while the log gets the rest. */
import type { Failure, RecordResult } from "../../common/records/results";
import { DISK_FULL, isDiskFull } from "./disk-full";
import { logger } from "./log";

/** A failure whose message is a sentence for the user. */
export class Refusal extends Error {}

/** The database's and the system's own words name tables and paths; the user reads `otherwise`. */
export function sentenceOf(error: unknown, otherwise: string): string {
  if (error instanceof Refusal) return error.message;
  return isDiskFull(error) ? DISK_FULL : otherwise;
}

export function failureOf(error: unknown, otherwise: string): Failure {
  if (!(error instanceof Refusal)) logger.error(otherwise, error);
  return { success: false, error: sentenceOf(error, otherwise) };
}

/** Makes an answer of whatever comes of the work. */
export function answering<Payload extends object>(
  otherwise: string,
  work: () => Payload,
): RecordResult<Payload> {
  try {
    return { success: true, ...work() };
  } catch (error) {
    return failureOf(error, otherwise);
  }
}

/** Refuses with this sentence because of a failure that only the log gets to see. */
export function refuse(sentence: string, cause: unknown): never {
  logger.error(sentence, cause);
  throw new Refusal(sentenceOf(cause, sentence));
}
