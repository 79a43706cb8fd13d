/** Renames and deletes folders of the vault. Each is shown only while it is open. */
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Typography from "@mui/material/Typography";
import { useId } from "react";
import type { VaultFolder } from "../../../common/records/documents";
import { track } from "../../shell/analytics";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { MinimalistIcon } from "../../shell/icons";
import { documentsService } from "../../shell/papers/documents-service";
import { FolderNameDialog } from "../../shell/papers/folder-name-dialog";
import { useSnackbar } from "../../shell/snackbar";

/**
 * Both dialogs act on the folder as the page last read it; the page reads the vault again in
 * `onDone`.
 */
interface FolderDialogProps {
  folder: VaultFolder;
  /** Comes after `onClose`. */
  onDone(): void;
  onClose(): void;
}

/**
 * The rest of the props, `onDone` and `onClose`, go straight on to the name dialog, which gets the
 * folder's present name and a `save` bound to its id.
 */
export function RenameFolderDialog({ folder, ...props }: FolderDialogProps) {
  return (
    <FolderNameDialog
      title="Rename folder"
      action="Save"
      name={folder.name}
      save={(name) => documentsService.renameFolder(folder.id, name)}
      done="Folder renamed"
      failure="Could not rename folder."
      {...props}
    />
  );
}

/** Only an empty one can go; any other first has to lose its documents. */
export function DeleteFolderDialog({ folder, onDone, onClose }: FolderDialogProps) {
  const { showSnackbar } = useSnackbar();
  // Goes by the count in the folder's record, without asking the service. With a count of 3 the
  // notice appears and no deletion can be started from here; with 0 the question does. The hook
  // above has to stay before this return, since React needs the same hooks in every render.
  if (folder.file_count > 0) return <FullFolderNotice onClose={onClose} />;
  return (
    <ConfirmDialog
      title="Delete folder?"
      confirm="Delete"
      run={() => documentsService.deleteFolder(folder.id)}
      failure="Could not delete folder."
      onFailed={() => track("vault_folder_delete_failed")}
      onClose={onClose}
      onDone={() => {
        // Reached once the folder is deleted; a failure takes the `onFailed` way instead, with its
        // own event.
        track("vault_folder_deleted");
        showSnackbar("Folder deleted", "success");
        // Last, so that the page reads its folders again without the deleted one.
        onDone();
      }}
    >
      Are you sure you want to delete the folder {folder.name}?
    </ConfirmDialog>
  );
}

/**
 * Has a single way out: its button and the dialog's own closing both call `onClose`, and nothing
 * is changed.
 */
function FullFolderNotice({ onClose }: { onClose(): void }) {
  // Ties the dialog to its title for screen readers, by an id that is unique in the document.
  const titleId = useId();
  return (
    <Dialog open onClose={onClose} maxWidth="xs" aria-labelledby={titleId}>
      <DialogTitle id={titleId} sx={{ display: "flex", alignItems: "center", gap: 1 }}>
        <MinimalistIcon name="info" />
        Unable to delete folder
      </DialogTitle>
      <DialogContent>
        <Typography variant="body2">
          This folder contains documents. Please delete the documents first.
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button variant="contained" autoFocus onClick={onClose}>
          OK
        </Button>
      </DialogActions>
    </Dialog>
  );
}
