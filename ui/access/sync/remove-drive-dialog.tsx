/** Asks before a drive and the backup on it are given up. */
import Typography from "@mui/material/Typography";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { DriveSyncEntry } from "../../../common/records/backup";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { driveFailureText } from "../../shell/status/backup-status";
import { trackFamilySharingDriveRemoved } from "../../shell/status/family-sharing-events";
import { backupStatusService } from "./backup-status-service";

interface RemoveDriveDialogProps {
  drive: DriveSyncEntry;
  onClose(): void;
  onRemoved(): void;
}

export function RemoveDriveDialog({ drive, onClose, onRemoved }: RemoveDriveDialogProps) {
  const remove = async () => {
    const answer = await backupStatusService.removeDrive(drive.emailId);
    if (isWriteBlocked(answer)) onClose();
    else trackFamilySharingDriveRemoved(answer.success ? "success" : "failed");
    return answer.success ? answer : { ...answer, error: driveFailureText(answer.error) };
  };
  return (
    <ConfirmDialog
      title="Remove drive?"
      confirm="Remove"
      confirming="Removing…"
      run={remove}
      failure="Failed to remove drive"
      keepsFailure
      onClose={onClose}
      onDone={onRemoved}
    >
      Are you sure you want to remove this drive? Your Zelvanti data will be deleted from the drive
      and the connection will be removed.
      <Typography sx={{ mt: 2, fontWeight: "fontWeightMedium" }}>{drive.email}</Typography>
    </ConfirmDialog>
  );
}
