/** Tells that a backup didn't reach every drive, and offers what mends each of them. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Typography from "@mui/material/Typography";
import { useEffect, useRef, useState } from "react";
import type { DriveSyncEntry, SyncStatus } from "../../../common/records/backup";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { isSignInFailure } from "../../shell/status/backup-status";
import { backupStatusService } from "./backup-status-service";
import { DriveOwner, DriveStatusLine } from "./drive-status";
import { useReconnect } from "./use-reconnect";

const buttonId = (emailId: number) => `mend-drive-${emailId}`;

interface SyncFailureDialogProps {
  open: boolean;
  status: SyncStatus | null;
  onClose(): void;
}

/** The same trouble may keep the vault read-only, and then nothing is backed up either. */
async function backUpAgain(emailId: number): Promise<void> {
  await desktopBridge()?.api.appMode.ensureReady({ resume: true });
  await backupStatusService.triggerSync([emailId], true);
}

export function SyncFailureDialog({ open, status, onClose }: SyncFailureDialogProps) {
  const reconnect = useReconnect("SyncFailureDialog");
  const [isMending, setMending] = useState(false);
  const isBusy = isMending || status?.status === "syncing";
  const drives = [...(status?.emails ?? [])].sort(
    (one, other) => Number(other.isPrimary) - Number(one.isPrimary),
  );

  // While its drive is busy a pressed button is gone, and the focus with it.
  const pressed = useRef<number | null>(null);
  useEffect(() => {
    if (isBusy || pressed.current === null) return;
    const isFocusLost = !document.activeElement?.matches("button");
    if (isFocusLost) document.getElementById(buttonId(pressed.current))?.focus();
    pressed.current = null;
  }, [isBusy]);

  const mend = async (emailId: number, action: Promise<unknown>) => {
    pressed.current = emailId;
    setMending(true);
    try {
      await action;
    } catch (error) {
      logger.error("SyncFailureDialog: Failed to sync drive", error);
    } finally {
      setMending(false);
    }
  };

  const remedy = ({ status, syncError, emailId }: DriveSyncEntry) => {
    if (status !== "error") return null;
    const [label, action] = isSignInFailure(syncError)
      ? ["Reconnect this drive", () => reconnect(emailId)]
      : ["Try again", () => backUpAgain(emailId)];
    return (
      <Button
        id={buttonId(emailId)}
        variant="contained"
        size="small"
        disabled={isBusy}
        onClick={() => mend(emailId, action())}
        sx={{ mt: 1.5, ml: "auto", display: "flex" }}
      >
        {label}
      </Button>
    );
  };

  return (
    <Dialog
      open={open}
      onClose={onClose}
      aria-labelledby="sync-failure-title"
      slotProps={{ paper: { sx: { width: 440, maxWidth: "calc(100vw - 32px)", m: 2 } } }}
    >
      <DialogTitle id="sync-failure-title">Your changes are not synced to every Drive</DialogTitle>
      <DialogContent sx={{ display: "grid", gap: 2 }}>
        <Typography variant="body2">
          One or more Google Drives did not update. Reconnect or try again to sync.
        </Typography>
        {drives.map((drive) => (
          <Box key={drive.emailId} sx={[getContentCardSxNoHover, { p: 2 }]}>
            <DriveOwner drive={drive} />
            <Box sx={{ mt: 1 }}>
              <DriveStatusLine drive={drive} />
            </Box>
            {remedy(drive)}
          </Box>
        ))}
      </DialogContent>
      <DialogActions>
        <Button variant="text" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
    </Dialog>
  );
}
