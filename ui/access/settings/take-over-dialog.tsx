/** Makes sure that whoever takes the editing over knows what another device may lose by it. */
import Button from "@mui/material/Button";
import Checkbox from "@mui/material/Checkbox";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import FormControlLabel from "@mui/material/FormControlLabel";
import { useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { MinimalistIcon } from "../../shell/icons";

/**
 * The caller owns open and busy. Confirming doesn't close the dialog; the caller does that when
 * its work is done.
 */
interface TakeOverEditingDialogProps {
  open: boolean;
  deviceName: string;
  busy?: boolean;
  onCancel(): void;
  onConfirm(): void;
}

export function TakeOverEditingDialog(props: TakeOverEditingDialogProps) {
  // While busy, onClose is left undefined, so Escape and a click on the backdrop do nothing. The
  // default is passed on after the spread of the props, which keeps an undefined busy from
  // reaching Question.
  const { open, busy = false, onCancel } = props;
  const { palette } = useTheme();
  return (
    <Dialog
      open={open}
      onClose={busy ? undefined : onCancel}
      maxWidth="xs"
      fullWidth
      aria-labelledby="take-over-title"
    >
      <DialogTitle id="take-over-title" sx={{ display: "flex", alignItems: "center", gap: 1.5 }}>
        <MinimalistIcon name="alert-triangle" color={palette.warning.main} />
        Edit on this device
      </DialogTitle>
      <Question {...props} busy={busy} />
    </Dialog>
  );
}

/** Gone when the dialog closes, and the tick with it. */
function Question({ deviceName, busy, onCancel, onConfirm }: TakeOverEditingDialogProps) {
  // Has to live in this child. Material UI unmounts what is inside a closed Dialog, while
  // TakeOverEditingDialog itself stays mounted, so a tick kept up there would still be set at the
  // next opening and the warning could be passed unread.
  const [isAcknowledged, setAcknowledged] = useState(false);
  // A name that is empty or only spaces becomes "another device", so the sentences below still
  // read properly.
  const device = <strong>{deviceName.trim() || "another device"}</strong>;
  // Confirming needs the tick and an idle dialog. While busy, the checkbox and both buttons are
  // locked, and the label "Switching…" shows that the work goes on.
  return (
    <>
      <DialogContent sx={{ display: "grid", gap: 2 }}>
        <Typography variant="body2">
          It looks like you’re signed in on {device}. Only one device can add or edit at a time.
        </Typography>
        <Typography variant="body2">
          If you can still open Zelvanti on that device, close it there first — that’s the safest
          option.
        </Typography>
        <Typography variant="body2" sx={{ color: "warning.dark" }}>
          If you take over from here, any changes on {device} that never synced to Google Drive will
          be lost.
        </Typography>
        <FormControlLabel
          control={
            <Checkbox
              size="small"
              checked={isAcknowledged}
              disabled={busy}
              onChange={(_, isChecked) => setAcknowledged(isChecked)}
            />
          }
          label={<>I understand unsynced changes from {device} will be lost</>}
          slotProps={{ typography: { variant: "body2" } }}
        />
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={busy} onClick={onCancel}>
          Cancel
        </Button>
        <Button
          variant="outlined"
          color="warning"
          disabled={busy || !isAcknowledged}
          onClick={onConfirm}
        >
          {busy ? "Switching…" : "Edit on this device"}
        </Button>
      </DialogActions>
    </>
  );
}
