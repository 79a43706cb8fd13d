/** The import of a mutual-fund statement. */

export interface StatementProgressEvent {
  step: "VALIDATING" | "EXTRACTING" | "PARSING" | "SAVING";
  message: string;
}
