/** Brings a file of this computer into the vault. Shown only while it is open. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import { isWriteBlocked } from "../../../../common/bridge/write-blocked";
import type { VaultFolder } from "../../../../common/records/documents";
import { chooseFile } from "../../fields/file-chooser";
import { ChoiceField } from "../../fields/form-field";
import { MinimalistIcon } from "../../icons";
import { useLatestAnswer } from "../../latest-answer";
import { useSnackbar } from "../../snackbar";
import { WorkDialog } from "../../work-dialog";
import { documentsService } from "../documents-service";
import { formatVaultFileSize, vaultFileKindLabel } from "../file-texts";
import { VaultRowText } from "../vault-rows";

/** The choice that stands for no folder. */
const ROOT = "documents";

interface AddDocumentDialogProps {
  /** In order. */
  folders: readonly VaultFolder[];
  /** Comes after `onClose`. */
  onAdded(documentId: string): void;
  onClose(): void;
}

/**
 * Choosing a file stores nothing yet: it swaps the button for a row with name, kind and size, and
 * only the dialog's own button sends it. Clearing the row brings the button back and leaves the
 * chosen folder alone. A file whose type is empty is captioned as `application/octet-stream`,
 * which reads "OCTET-STRE".
 */
export function AddDocumentDialog({ folders, onAdded, onClose }: AddDocumentDialogProps) {
  const [file, setFile] = useState<File | null>(null);
  // A folder's id as text, because the choices carry strings, or `ROOT`.
  const [place, setPlace] = useState(ROOT);
  const [isAdding, setAdding] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  // Gets the file as an argument because the state may be null; `onBegin` has checked that before.
  const add = (added: File) => {
    setAdding(true);
    // Ids are compared as text: "7" finds the folder with the id 7. `ROOT` finds none, and then
    // the file goes to the vault's root.
    const folder = folders.find(({ id }) => String(id) === place);
    latest.ask(
      folder ? documentsService.addToFolder(added, folder.id) : documentsService.addToRoot(added),
      (answer) => {
        // Comes before the answer is judged, since two of the three outcomes leave the dialog
        // open. The file and the folder stay chosen then, and the user can begin again at once.
        setAdding(false);
        // A blocked write counts neither as added nor as failed, so no message is shown from here.
        if (isWriteBlocked(answer)) return;
        if (!answer.success)
          return showSnackbar(answer.error || "Could not add document.", "error");
        showSnackbar("Document added", "success");
        onClose();
        // Reached only on success, so the caller gets no id for a file that wasn't stored.
        onAdded(answer.documentId);
      },
      // The service makes an answer of every failure.
      () => {},
    );
  };

  return (
    <WorkDialog
      title="Add document"
      width={440}
      action="Add to vault"
      canBegin={Boolean(file)}
      isWorking={isAdding}
      onBegin={() => file && add(file)}
      onClose={onClose}
    >
      {file ? (
        <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
          <VaultRowText
            kind="file"
            name={file.name}
            caption={`${vaultFileKindLabel(file.type || "application/octet-stream")} · ${formatVaultFileSize(file.size)}`}
          />
          <Tooltip title="Clear selected file">
            <IconButton size="small" onClick={() => setFile(null)}>
              <MinimalistIcon name="x" size="sm" />
            </IconButton>
          </Tooltip>
        </Box>
      ) : (
        <Button
          variant="outlined"
          autoFocus
          startIcon={<MinimalistIcon name="upload" size="sm" />}
          onClick={() => chooseFile(setFile)}
          sx={{ justifySelf: "start" }}
        >
          Choose file…
        </Button>
      )}
      <ChoiceField
        label="Save to"
        choices={[
          { value: ROOT, label: "Documents" },
          ...folders.map(({ id, name }) => ({ value: String(id), label: name })),
        ]}
        value={place}
        onChange={setPlace}
      />
    </WorkDialog>
  );
}
