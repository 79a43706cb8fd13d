/** Brings a statement of CAMS and KFintech into the vault. */
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogTitle from "@mui/material/DialogTitle";

export interface ImportStatementModalProps {
  open: boolean;
  onClose(): void;
  /** Something was imported: time to load anew. Closing is the work of `onClose` alone. */
  onSuccess(): void;
  /** The first run shows what was imported itself, so the dialog closes at once. */
  isOnboarding?: boolean;
  /** In the first run: the application is read-only at the moment. */
  onWriteBlocked?(): void;
}

export function ImportStatementModal({ open, onClose }: ImportStatementModalProps) {
  return (
    <Dialog open={open}>
      <DialogTitle>Import Mutual Fund Statement</DialogTitle>
      <DialogActions>
        <Button onClick={onClose}>Close</Button>
      </DialogActions>
    </Dialog>
  );
}
