/** Decides folio by folio which family member it belongs to. */
import Dialog from "@mui/material/Dialog";
import DialogTitle from "@mui/material/DialogTitle";

interface LinkMutualFundFoliosModalProps {
  open: boolean;
  onClose(): void;
  /** After each saved change. */
  onDataChanged(): unknown;
  /** The family accounts whose folios are listed; without it, all of them. */
  initialSelectedBuckets?: readonly string[];
}

export function LinkMutualFundFoliosModal({ open, onClose }: LinkMutualFundFoliosModalProps) {
  return (
    <Dialog open={open} onClose={onClose}>
      <DialogTitle>Link folios to family</DialogTitle>
    </Dialog>
  );
}
