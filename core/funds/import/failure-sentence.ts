/** What the user reads when an import fails. */
import { DISK_FULL, isDiskFull } from "../../app/disk-full";

export const SOMETHING_FAILED = "Failed to process PDF. Please try again.";
export const FOLIO_IS_WRONG =
  "Error in validating folio transactions. Please try again with a valid file.";

/** The database's and the system's own words name paths and tables; they are for the log. */
export function isSentence(error: unknown): error is Error {
  return error instanceof Error && error.name === "Error" && !("code" in error);
}

export function sentenceOf(error: unknown): string {
  if (isDiskFull(error)) return DISK_FULL;
  const sentence = isSentence(error) && error.message;
  return sentence || SOMETHING_FAILED;
}
