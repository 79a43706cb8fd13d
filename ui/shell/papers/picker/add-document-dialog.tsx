/** Brings a file of this computer into the vault. Shown only while it is open. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import { useId, useState } from "react";
import { isWriteBlocked } from "../../../../common/bridge/write-blocked";
import type { VaultFolder } from "../../../../common/records/documents";
import { chooseFile } from "../../fields/file-chooser";
import { ChoiceField } from "../../fields/form-field";
import { useFocusAfter } from "../../focus-return";
import { MinimalistIcon } from "../../icons";
import { useLatestAnswer } from "../../latest-answer";
import { useSnackbar } from "../../snackbar";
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

export function AddDocumentDialog({ folders, onAdded, onClose }: AddDocumentDialogProps) {
  const [file, setFile] = useState<File | null>(null);
  const [place, setPlace] = useState(ROOT);
  const [isAdding, setAdding] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  const addButton = useFocusAfter<HTMLButtonElement>(isAdding);
  const titleId = useId();

  const add = (added: File) => {
    setAdding(true);
    const folder = folders.find(({ id }) => String(id) === place);
    latest.ask(
      folder ? documentsService.addToFolder(added, folder.id) : documentsService.addToRoot(added),
      (answer) => {
        setAdding(false);
        if (isWriteBlocked(answer)) return;
        if (!answer.success)
          return showSnackbar(answer.error || "Could not add document.", "error");
        showSnackbar("Document added", "success");
        onClose();
        onAdded(answer.documentId);
      },
      // The service makes an answer of every failure.
      () => {},
    );
  };

  return (
    <Dialog
      open
      onClose={isAdding ? undefined : onClose}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: 440 } } }}
    >
      <DialogTitle id={titleId}>Add document</DialogTitle>
      <DialogContent sx={{ display: "grid", gap: 2.5 }}>
        {file ? (
          <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
            <VaultRowText
              kind="file"
              name={file.name}
              caption={`${vaultFileKindLabel(file.type || "application/octet-stream")} · ${formatVaultFileSize(file.size)}`}
            />
            <Tooltip title="Clear selected file">
              <span>
                <IconButton
                  size="small"
                  aria-label="Clear selected file"
                  disabled={isAdding}
                  onClick={() => setFile(null)}
                >
                  <MinimalistIcon name="x" size="sm" />
                </IconButton>
              </span>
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
          disabled={isAdding}
          choices={[
            { value: ROOT, label: "Documents" },
            ...folders.map(({ id, name }) => ({ value: String(id), label: name })),
          ]}
          value={place}
          onChange={setPlace}
        />
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isAdding} onClick={onClose}>
          Cancel
        </Button>
        <Button
          ref={addButton}
          variant="contained"
          disabled={!file || isAdding}
          onClick={() => file && add(file)}
        >
          {isAdding ? (
            <CircularProgress size={20} color="inherit" aria-label="Adding" />
          ) : (
            "Add to vault"
          )}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
