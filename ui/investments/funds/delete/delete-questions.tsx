/** What is asked before folios go for good. */
import { isWriteBlocked } from "../../../../common/bridge/write-blocked";
import type { FolioDeleteEntry, FolioDeleteGroup } from "../../../../common/records/funds";
import type { MessageResult } from "../../../../common/records/results";
import { counted } from "../../../../common/text";
import { ConfirmDialog } from "../../../shell/confirm-dialog";
import { InlineSensitiveIdentifier } from "../../../shell/privacy/sensitive-data";
import { useSnackbar } from "../../../shell/snackbar";
import { trackFunds } from "../../fund-events";
import { mutualFundsService } from "../funds-service";

interface QuestionProps {
  onClose(): void;
  onDeleted(): void;
}

export function DeleteFolioQuestion(props: QuestionProps & { folio: FolioDeleteEntry }) {
  const { folio, onClose, onDeleted } = props;
  const { showSnackbar } = useSnackbar();
  return (
    <ConfirmDialog
      title="Delete this folio?"
      confirm="Delete folio"
      confirming="Deleting…"
      failure="Failed to delete folio"
      run={() => tellingFailure("folio_delete_failed", mutualFundsService.deleteFolio(folio.id))}
      onClose={onClose}
      onDone={() => {
        trackFunds("folio_deleted", { source: "folio_tab" });
        showSnackbar("Folio deleted");
        onDeleted();
      }}
    >
      <p>
        Folio <InlineSensitiveIdentifier value={folio.folioNumber} /> · {folio.schemeName}
      </p>
      <p>
        Removes {counted(folio.transactionCount, "transaction")}. This cannot be undone. You can
        import a statement again to add this folio back.
      </p>
    </ConfirmDialog>
  );
}

export function DeleteGroupQuestion(props: QuestionProps & { group: FolioDeleteGroup }) {
  const { group, onClose, onDeleted } = props;
  const { name, profileId, folioCount, transactionCount } = group;
  const { showSnackbar } = useSnackbar();
  const folios = counted(folioCount, "folio");
  const run = () =>
    profileId === null
      ? mutualFundsService.deleteNonLinkedFolios()
      : mutualFundsService.deleteByProfile(profileId);
  return (
    <ConfirmDialog
      title={profileId === null ? "Delete all unlinked folios?" : `Delete all of ${name}'s folios?`}
      confirm={`Delete ${folios}`}
      confirming="Deleting…"
      failure="Failed to delete folios"
      run={() => tellingFailure("profile_delete_failed", run())}
      onClose={onClose}
      onDone={(answer) => {
        trackFunds("profile_deleted");
        const count = "deletedFolioCount" in answer ? answer.deletedFolioCount : folioCount;
        showSnackbar(`${counted(count, "folio")} deleted`);
        onDeleted();
      }}
    >
      <p>
        {folios} · {counted(transactionCount, "transaction")}
      </p>
      <p>
        {profileId === null
          ? "All folios not linked to any family member "
          : `All folios linked to ${name} `}
        will be permanently removed. This cannot be undone. You can import statements again to add
        them back.
      </p>
    </ConfirmDialog>
  );
}

/** A deletion that was refused because the application is read-only is no failure. */
async function tellingFailure<Answer extends MessageResult<object>>(
  event: "folio_delete_failed" | "profile_delete_failed",
  deletion: Promise<Answer>,
): Promise<Answer> {
  try {
    const answer = await deletion;
    if (!answer.success && !isWriteBlocked(answer)) trackFunds(event);
    return answer;
  } catch (error) {
    trackFunds(event);
    throw error;
  }
}
