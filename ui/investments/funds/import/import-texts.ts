/** The words of the statement import, and what is told of how it ended. */
import type { StatementProgressEvent } from "../../../../common/records/statements";
import { track } from "../../../shell/analytics";

/** What the dialog lists from the start. The core reports each step but the first. */
export const PROCESSING_STEPS: readonly {
  id: StatementProgressEvent["step"] | "INITIALIZING";
  message: string;
}[] = [
  { id: "INITIALIZING", message: "Preparing to process the file..." },
  { id: "VALIDATING", message: "Validating the file..." },
  { id: "EXTRACTING", message: "Extracting text..." },
  { id: "PARSING", message: "Parsing transaction data..." },
  { id: "SAVING", message: "Saving data to database..." },
];

/** Where investors ask for the statement themselves. */
export const CAMS_CAS_URL =
  "https://www.camsonline.com/Investors/Statements/Consolidated-Account-Statement";

type FailureReason = "wrong_password" | "parse_error" | "unknown";

/** The error's own text can hold anything of the statement, so only its kind is told. */
export function getMutualFundStatementImportFailureReason(
  error: string | null | undefined,
): FailureReason {
  const text = error?.toLowerCase() ?? "";
  if (text.includes("password")) return "wrong_password";
  return /not supported|parse|invalid/.test(text) ? "parse_error" : "unknown";
}

export function trackMutualFundStatementImportFailed(error: string | null | undefined): void {
  track("mutual_fund_statement_import_failed", {
    reason: getMutualFundStatementImportFailureReason(error),
  });
}

export function trackMutualFundStatementImportSucceeded(): void {
  track("mutual_fund_statement_import_succeeded");
}
