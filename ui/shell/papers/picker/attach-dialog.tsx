/** Attaches documents of the vault to a record. Shown only while it is open. */
import { useState } from "react";
import { isWriteBlocked } from "../../../../common/bridge/write-blocked";
import type { EntityTableName } from "../../../../common/records/documents";
import { track } from "../../analytics";
import { desktopBridge } from "../../bridge/desktop-shell";
import { logger } from "../../bridge/logger";
import { useSnackbar } from "../../snackbar";
import { WorkDialog } from "../../work-dialog";
import { VaultDocumentPicker } from "./document-picker";

/**
 * Shown for anything thrown, whose detail goes to the log alone, and for a refusal without a text
 * of its own.
 */
const FAILURE = "Could not attach documents.";

interface AttachVaultDocumentsDialogProps {
  entityTable: EntityTableName;
  entityId: number;
  /** What people call the record. */
  entityTitle: string;
  alreadyLinkedDocumentIds: readonly string[];
  /** Comes before `onClose`. */
  onAttached?(count: number): void;
  onAttachFailed?(): void;
  onClose(): void;
}

export function AttachVaultDocumentsDialog(props: AttachVaultDocumentsDialogProps) {
  const { entityTable, entityId, entityTitle, onAttached, onAttachFailed, onClose } = props;
  const [selectedIds, select] = useState<readonly string[]>([]);
  const [isAttaching, setAttaching] = useState(false);
  const { showSnackbar } = useSnackbar();

  // The dialog stays open after a failure and the selection is kept, so the user can try again at
  // once.
  const fail = (reason: string, detail: unknown) => {
    logger.error("attachToEntity failed", detail);
    onAttachFailed?.();
    showSnackbar(reason, "error");
  };

  const attach = async () => {
    const api = desktopBridge()?.api.document;
    // Leaves before the busy state begins, so there is nothing to undo here.
    if (!api) return showSnackbar("Attach is not available.", "error");
    setAttaching(true);
    try {
      const answer = await api.attachToEntity([...selectedIds], entityTable, entityId);
      // A blocked write ends here without a message or a callback, and the dialog stays open. It
      // has to be asked first, since the lines below take the answer for a success or a failure.
      if (isWriteBlocked(answer)) return;
      if (!answer.success) return fail(answer.error || FAILURE, answer.error);
      // The answer's own count wins over the number chosen: with three chosen and an
      // `attachedCount` of 2, the snackbar says "2 documents attached". A count of 0 is kept too,
      // as only null or undefined falls back.
      const count = answer.attachedCount ?? selectedIds.length;
      track("documents_attached_to_entity", { type: entityTable, count });
      showSnackbar(count === 1 ? "Document attached" : `${count} documents attached`, "success");
      onAttached?.(count);
      onClose();
    } catch (error) {
      fail(FAILURE, error);
    } finally {
      // Runs after the early returns above as well, so the button doesn't stay busy after a
      // blocked or failed write.
      setAttaching(false);
    }
  };

  return (
    <WorkDialog
      title={`Attach documents from Vault to ${entityTitle}`}
      width={640}
      hasCloseButton
      action={selectedIds.length > 0 ? `Attach (${selectedIds.length})` : "Attach"}
      canBegin={selectedIds.length > 0}
      isWorking={isAttaching}
      onBegin={attach}
      onClose={onClose}
    >
      <VaultDocumentPicker
        alreadyLinkedDocumentIds={props.alreadyLinkedDocumentIds}
        selectedIds={selectedIds}
        onSelectedIdsChange={select}
      />
    </WorkDialog>
  );
}
