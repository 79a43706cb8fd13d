/** Moves a document to another folder, or out of all of them. Shown only while it is open. */
import Autocomplete from "@mui/material/Autocomplete";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import {
  ROOT_LABEL,
  type VaultDocument,
  type VaultFolder,
} from "../../../common/records/documents";
import { FormTextField } from "../../shell/fields/form-field";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { documentsService } from "../../shell/papers/documents-service";
import { sortVaultFolders } from "../../shell/papers/vault-list";
import { useSnackbar } from "../../shell/snackbar";
import { WorkDialog } from "../../shell/work-dialog";

/**
 * Serves both as where a document lies and as a choice in the target field, which shows the
 * `label`.
 */
export interface Place {
  /** Absent for the root. */
  folderId: number | null;
  label: string;
}

/** The vault outside any folder. */
export const ROOT: Place = { folderId: null, label: ROOT_LABEL };

interface MoveVaultDocumentDialogProps {
  document: VaultDocument;
  from: Place;
  folders: readonly VaultFolder[];
  /** It lies elsewhere now. Comes after `onClose`. */
  onMoved(): void;
  onClose(): void;
}

/**
 * Keeps the chosen target and sends one move at a time. It closes by itself when the service
 * agrees; after a refusal it stays open with the choice kept, so one can try again or choose
 * another place.
 */
export function MoveVaultDocumentDialog(props: MoveVaultDocumentDialogProps) {
  const { document, from, folders, onMoved, onClose } = props;
  // Null until a place is chosen, and again when the field is cleared; the dialog's action can't
  // begin then.
  const [target, setTarget] = useState<Place | null>(null);
  const [isMoving, setMoving] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  const places: Place[] = [
    ROOT,
    ...sortVaultFolders(folders).map(({ id, name }) => ({ folderId: id, label: name })),
  ];
  // Takes out where the document already lies. From folder 4, with folders 4 and 7, the root and 7
  // remain. From the root, null equals null and the root drops out, so a vault without folders
  // leaves nothing: the field is disabled and says why.
  const targets = places.filter(({ folderId }) => folderId !== from.folderId);

  const move = ({ folderId, label }: Place) => {
    setMoving(true);
    latest.ask(
      documentsService.moveFile(document.id, folderId),
      (answer) => {
        // Comes before all the returns below, or a refused move would leave the dialog working for
        // good.
        setMoving(false);
        // A blocked write ends without a message from here, and the dialog stays open.
        if (isWriteBlocked(answer)) return;
        if (!answer.success)
          return showSnackbar(answer.error || "Could not move document.", "error");
        // Closes before `onMoved`, the order that the props promise. An `unchanged` answer closes
        // as well, but has nothing to announce or to read again.
        onClose();
        if (answer.unchanged) return;
        showSnackbar(`Moved to ${label}`, "success");
        onMoved();
      },
      // The service makes an answer of every failure.
      () => {},
    );
  };

  return (
    <WorkDialog
      title="Move document"
      width={440}
      action="Move"
      canBegin={Boolean(target)}
      isWorking={isMoving}
      onBegin={() => target && move(target)}
      onClose={onClose}
    >
      <Typography variant="body2" sx={{ overflowWrap: "anywhere" }}>
        {document.originalFilename}
      </Typography>
      <FormTextField
        label="From"
        value={from.label}
        slotProps={{ htmlInput: { readOnly: true, "aria-label": "From folder" } }}
      />
      <Autocomplete
        size="small"
        options={targets}
        value={target}
        onChange={(_, chosen) => setTarget(chosen)}
        disabled={targets.length === 0}
        popupIcon={<MinimalistIcon name="chevron-down" size="base" />}
        renderInput={(field) => (
          <FormTextField
            {...field}
            label="To"
            placeholder="Search folders…"
            autoFocus
            helperText={
              targets.length === 0 &&
              "Create a folder first to move this document out of Documents."
            }
          />
        )}
      />
    </WorkDialog>
  );
}
