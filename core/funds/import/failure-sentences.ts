/** What the user reads when an import fails for reasons that only the log can tell. */
import { Refusal } from "../../app/refusal";

export const SOMETHING_FAILED = "Failed to process PDF. Please try again.";
export const FOLIO_IS_WRONG =
  "Error in validating folio transactions. Please try again with a valid file.";

/** The statement and what the vault holds of this folio can't both be right. */
export class FolioContradiction extends Refusal {
  constructor(readonly folioNumber: string) {
    super(FOLIO_IS_WRONG);
  }
}
