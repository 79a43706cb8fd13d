/** What the user reads when an import fails for reasons that only the log can tell. */

export const SOMETHING_FAILED = "Failed to process PDF. Please try again.";
export const FOLIO_IS_WRONG =
  "Error in validating folio transactions. Please try again with a valid file.";
