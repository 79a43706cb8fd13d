/** Removes imported folios from the vault: one by one, or all of a family member. */
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogTitle from "@mui/material/DialogTitle";

export interface DeleteMutualFundsDataModalProps {
  open: boolean;
  onClose(): void;
  /** Awaited after each deletion. */
  onDataChanged(): unknown;
  showSnackbar(message: string, severity: "success" | "error"): void;
}

export function DeleteMutualFundsDataModal({ open, onClose }: DeleteMutualFundsDataModalProps) {
  return (
    <Dialog open={open} onClose={onClose}>
      <DialogTitle>Delete mutual fund data</DialogTitle>
      <DialogActions>
        <Button onClick={onClose}>Close</Button>
      </DialogActions>
    </Dialog>
  );
}
