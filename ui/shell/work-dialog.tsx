/** The frame of a dialog that prepares some work and then does it. Nothing closes it meanwhile. */
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import { type ReactNode, useId } from "react";
import { useFocusAfter } from "./focus-return";
import { MinimalistIcon } from "./icons";

interface WorkDialogProps {
  title: string;
  /** At most, in pixels. */
  width: number;
  hasCloseButton?: boolean;
  /** The button that begins the work. */
  action: string;
  /** Its words meanwhile, in place of a sign of progress. */
  working?: string;
  canBegin: boolean;
  isWorking: boolean;
  onBegin(): void;
  onClose(): void;
  /** Escape and a click beside it, where they don't simply close it. */
  onDismiss?(): void;
  children: ReactNode;
}

export function WorkDialog(props: WorkDialogProps) {
  const { title, width, hasCloseButton, action, canBegin, isWorking, onBegin, onClose } = props;
  const progress = props.working ?? (
    <CircularProgress size={20} color="inherit" aria-label={action} />
  );
  const button = useFocusAfter<HTMLButtonElement>(isWorking);
  const titleId = useId();
  return (
    <Dialog
      open
      onClose={isWorking ? undefined : (props.onDismiss ?? onClose)}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "100%", maxWidth: width } } }}
    >
      <DialogTitle id={titleId} sx={{ pr: hasCloseButton ? 7 : 3, overflowWrap: "anywhere" }}>
        {title}
      </DialogTitle>
      {hasCloseButton && (
        <IconButton
          aria-label="Close"
          disabled={isWorking}
          onClick={onClose}
          sx={{ position: "absolute", top: 16, right: 16 }}
        >
          <MinimalistIcon name="x" />
        </IconButton>
      )}
      {/* What is changed now would not count any more. */}
      <DialogContent inert={isWorking} sx={{ display: "grid", gap: 2.5 }}>
        {props.children}
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isWorking} onClick={onClose}>
          Cancel
        </Button>
        <Button
          ref={button}
          variant="contained"
          disabled={!canBegin || isWorking}
          onClick={onBegin}
        >
          {isWorking ? progress : action}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
