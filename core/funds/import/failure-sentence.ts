/** What the user reads when an import fails. */

export const SOMETHING_FAILED = "Failed to process PDF. Please try again.";

/** The database's and the system's own words name paths and tables; they are for the log. */
export function isSentence(error: unknown): error is Error {
  return error instanceof Error && error.name === "Error" && !("code" in error);
}

export function sentenceOf(error: unknown): string {
  const sentence = isSentence(error) && error.message;
  return sentence || SOMETHING_FAILED;
}
