/** Attaches documents of the vault to a record. Shown only while it is open. */
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import { useId, useState } from "react";
import { isWriteBlocked } from "../../../../common/bridge/write-blocked";
import type { EntityTableName } from "../../../../common/records/documents";
import { track } from "../../analytics";
import { desktopBridge } from "../../bridge/desktop-shell";
import { logger } from "../../bridge/logger";
import { useFocusAfter } from "../../focus-return";
import { MinimalistIcon } from "../../icons";
import { useSnackbar } from "../../snackbar";
import { VaultDocumentPicker } from "./document-picker";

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
  const attachButton = useFocusAfter<HTMLButtonElement>(isAttaching);
  const titleId = useId();

  const fail = (reason: string, detail: unknown) => {
    logger.error("attachToEntity failed", detail);
    onAttachFailed?.();
    showSnackbar(reason, "error");
  };

  const attach = async () => {
    const api = desktopBridge()?.api.document;
    if (!api) return showSnackbar("Attach is not available.", "error");
    setAttaching(true);
    try {
      const answer = await api.attachToEntity([...selectedIds], entityTable, entityId);
      if (isWriteBlocked(answer)) return;
      if (!answer.success) return fail(answer.error || FAILURE, answer.error);
      const count = answer.attachedCount ?? selectedIds.length;
      track("documents_attached_to_entity", { type: entityTable, count });
      showSnackbar(count === 1 ? "Document attached" : `${count} documents attached`, "success");
      onAttached?.(count);
      onClose();
    } catch (error) {
      fail(FAILURE, error);
    } finally {
      setAttaching(false);
    }
  };

  return (
    <Dialog
      open
      onClose={isAttaching ? undefined : onClose}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "100%", maxWidth: 640 } } }}
    >
      <DialogTitle id={titleId} sx={{ pr: 7, overflowWrap: "anywhere" }}>
        Attach documents from Vault to {entityTitle}
      </DialogTitle>
      <IconButton
        aria-label="Close"
        disabled={isAttaching}
        onClick={onClose}
        sx={{ position: "absolute", top: 16, right: 16 }}
      >
        <MinimalistIcon name="x" />
      </IconButton>
      <DialogContent inert={isAttaching}>
        <VaultDocumentPicker
          alreadyLinkedDocumentIds={props.alreadyLinkedDocumentIds}
          selectedIds={selectedIds}
          onSelectedIdsChange={select}
        />
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isAttaching} onClick={onClose}>
          Cancel
        </Button>
        <Button
          ref={attachButton}
          variant="contained"
          disabled={isAttaching || selectedIds.length === 0}
          onClick={attach}
        >
          {isAttaching && <CircularProgress size={20} color="inherit" aria-label="Attaching" />}
          {!isAttaching && (selectedIds.length ? `Attach (${selectedIds.length})` : "Attach")}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
