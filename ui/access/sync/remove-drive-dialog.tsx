/** Asks before a drive and the backup on it are given up. */
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { DriveSyncEntry } from "../../../common/records/backup";
import { logger } from "../../shell/bridge/logger";
import { trackFamilySharingDriveRemoved } from "../../shell/status/family-sharing-events";
import { backupStatusService } from "./backup-status-service";

interface RemoveDriveDialogProps {
  drive: DriveSyncEntry;
  onClose(): void;
  onRemoved(): void;
}

export function RemoveDriveDialog({ drive, onClose, onRemoved }: RemoveDriveDialogProps) {
  const [isRemoving, setRemoving] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const fail = (text: string) => {
    trackFamilySharingDriveRemoved("failed");
    setError(text);
  };

  const remove = async () => {
    setRemoving(true);
    setError(null);
    try {
      const answer = await backupStatusService.removeDrive(drive.emailId);
      if (isWriteBlocked(answer)) return onClose();
      if (!answer.success) return fail(answer.error || "Failed to remove drive");
      trackFamilySharingDriveRemoved("success");
      onRemoved();
    } catch (failure) {
      logger.error("BackupStatusModal: Failed to remove drive:", failure);
      fail(
        (failure instanceof Error && failure.message) ||
          "Failed to remove drive. Please try again.",
      );
    } finally {
      setRemoving(false);
    }
  };

  return (
    <Dialog
      open
      onClose={isRemoving ? undefined : onClose}
      maxWidth="xs"
      aria-labelledby="remove-drive-title"
    >
      <DialogTitle id="remove-drive-title">Remove drive?</DialogTitle>
      <DialogContent>
        <Typography variant="body2">
          Are you sure you want to remove this drive? Your Zelvanti data will be deleted from the
          drive and the connection will be removed.
        </Typography>
        <Typography sx={{ mt: 2, fontWeight: "fontWeightMedium", overflowWrap: "anywhere" }}>
          {drive.email}
        </Typography>
        {error && (
          <Typography role="alert" sx={{ mt: 2, fontSize: "body2.fontSize", color: "error.dark" }}>
            {error}
          </Typography>
        )}
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isRemoving} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant="contained"
          color="error"
          disabled={isRemoving}
          onClick={remove}
          startIcon={isRemoving && <CircularProgress size={16} color="inherit" />}
        >
          {isRemoving ? "Removing…" : "Remove"}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
