/** A dialog to read figures in: wide, with a way out at its top, and scrolling below that. */
import Box from "@mui/material/Box";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import { type ReactNode, useId } from "react";
import { MinimalistIcon } from "../shell/icons";

interface WideDialogProps {
  open: boolean;
  onClose(): void;
  title: string;
  /** Pixels, where the window has them. */
  width: number;
  children: ReactNode;
}

export function WideDialog({ open, onClose, title, width, children }: WideDialogProps) {
  const titleId = useId();
  return (
    <Dialog
      open={open}
      onClose={onClose}
      aria-labelledby={titleId}
      slotProps={{
        paper: { sx: { width, maxWidth: "95vw", maxHeight: "90vh", m: 0 } },
      }}
    >
      <Box sx={{ display: "flex", alignItems: "flex-start", gap: 1, pl: 3, pr: 1.5, pt: 2, pb: 1 }}>
        <DialogTitle id={titleId} sx={{ flex: 1, p: 0, pt: 0.75, overflowWrap: "anywhere" }}>
          {title}
        </DialogTitle>
        <IconButton aria-label="Close" onClick={onClose}>
          <MinimalistIcon name="x" size="md" />
        </IconButton>
      </Box>
      <DialogContent sx={{ pt: 0 }}>{children}</DialogContent>
    </Dialog>
  );
}
