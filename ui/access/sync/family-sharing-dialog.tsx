/** Every drive that holds a backup of the vault, the family's included, and what can be done with it. */
import Box from "@mui/material/Box";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useRef, useState } from "react";
import { useLocation } from "react-router";
import type { DriveSyncEntry, StorageQuota, SyncStatus } from "../../../common/records/backup";
import { desktopBridge, isDesktopShell } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { formatTimeAgo } from "../../shell/formats/dates";
import { MinimalistIcon } from "../../shell/icons";
import { getContentCardClickableSx } from "../../shell/page/content-card";
import { unlessQuick } from "../../shell/page/loading";
import {
  trackFamilySharingAddDriveOpened,
  trackFamilySharingDriveAction,
  trackFamilySharingDriveFilesOpened,
} from "../../shell/status/family-sharing-events";
import { AddDriveDialog } from "./add-drive-dialog";
import { backupStatusService } from "./backup-status-service";
import { DriveMetadataModal } from "./drive-files-dialog";
import { type DriveActions, DriveMenu } from "./drive-menu";
import { DriveOwner, DriveStatusLine } from "./drive-status";
import { DriveStorage } from "./drive-storage";
import { RemoveDriveDialog } from "./remove-drive-dialog";
import { useReconnect } from "./use-reconnect";
import { LocalFirstNote } from "./web-links";

interface BackupStatusModalProps {
  open: boolean;
  onClose(): void;
}

/**
 * Stays mounted while closed, so its state outlives a closing. The hooks get open to know when to
 * ask and listen, and the smaller dialogs are driven by the three states below.
 */
export function BackupStatusModal({ open, onClose }: BackupStatusModalProps) {
  const { status, refresh, isForcing, forceSync } = useDrives(open);
  const reconnect = useReconnect("BackupStatusModal");
  // Keeps the entry and not just its id, so that RemoveDriveDialog still has a drive to show once
  // a refresh has dropped it from the list.
  const [toRemove, setToRemove] = useState<DriveSyncEntry | null>(null);
  const [isAdding, setAdding] = useState(false);
  // The entry as it was when clicked. The dialog below prefers the current one with the same id
  // and falls back to this one if the drive has left the list.
  const [opened, setOpened] = useState<DriveSyncEntry | null>(null);
  // The whole pair is handed down, since DriveMetadataModal is unmounted at each closing and would
  // lose the chosen size.
  const rowsPerPage = useState(10);
  // Before the first answer this is a new empty array at each render, so the hooks below depend on
  // its length or its joined addresses, never on the array.
  const drives = status?.emails ?? [];
  const quotas = useStorageQuotas(open, drives);
  const { cards, focusAfterRemoval } = useFocusAfterRemoval(drives.length);
  useAddressChange(() => {
    if (!open) return;
    // The inner dialogs have to be reset along with the closing: their state lives on here, and
    // they would stand open again at the next opening.
    setToRemove(null);
    setAdding(false);
    setOpened(null);
    onClose();
  });
  // Placed after the hooks, because these must run at each render, also where nothing is shown.
  if (!isDesktopShell()) return null;

  // Through the menu two events are tracked, the action view_files and then the opening with
  // source "menu"; a click on the card tracks the opening alone.
  const openFiles = (drive: DriveSyncEntry, source: "menu" | "card_click") => {
    trackFamilySharingDriveFilesOpened(source);
    setOpened(drive);
  };
  const actionsFor = (drive: DriveSyncEntry): DriveActions => ({
    reconnect() {
      trackFamilySharingDriveAction("reconnect");
      reconnect(drive.emailId);
    },
    forceSync() {
      trackFamilySharingDriveAction("force_sync");
      forceSync(drive.emailId);
    },
    viewFiles() {
      trackFamilySharingDriveAction("view_files");
      openFiles(drive, "menu");
    },
    remove() {
      trackFamilySharingDriveAction("remove");
      setToRemove(drive);
    },
  });

  return (
    <Dialog
      open={open}
      onClose={onClose}
      aria-labelledby="family-sharing-title"
      slotProps={{ paper: { sx: [{ width: 520, maxWidth: "90vw" }, !status && unlessQuick] } }}
    >
      <DialogTitle id="family-sharing-title">Family Sharing</DialogTitle>
      <IconButton
        aria-label="Close"
        onClick={onClose}
        sx={{ position: "absolute", top: 16, right: 16 }}
      >
        <MinimalistIcon name="x" size="base" />
      </IconButton>
      <DialogContent sx={{ maxHeight: "60vh" }}>
        <DrivesHeader
          count={drives.length}
          onShare={() => {
            trackFamilySharingAddDriveOpened();
            setAdding(true);
          }}
        />
        {drives.length === 0 && (
          <Typography variant="body2" sx={{ py: 4, textAlign: "center" }}>
            No drives connected
          </Typography>
        )}
        <Box ref={cards} sx={{ display: "grid", gap: 2 }}>
          {drives.map((drive) => (
            <DriveCard
              key={drive.emailId}
              drive={drive}
              quota={quotas[drive.email]}
              actions={actionsFor(drive)}
              isForcing={isForcing}
              onClick={() => openFiles(drive, "card_click")}
            />
          ))}
        </Box>
        <LocalFirstNote source="modal" />
      </DialogContent>
      <AddDriveDialog
        open={isAdding}
        onClose={() => setAdding(false)}
        onSuccess={() => refresh("Failed to refresh sync status after add drive")}
      />
      {opened && (
        <DriveMetadataModal
          drive={drives.find(({ emailId }) => emailId === opened.emailId) ?? opened}
          rowsPerPage={rowsPerPage}
          onClose={() => setOpened(null)}
        />
      )}
      {toRemove && (
        <RemoveDriveDialog
          drive={toRemove}
          onClose={() => setToRemove(null)}
          onRemoved={() => {
            // The place has to be looked up before the refresh, while the removed drive is still
            // in the list. The refresh then changes the count, which sets off the move of the
            // focus.
            focusAfterRemoval(drives.findIndex(({ emailId }) => emailId === toRemove.emailId));
            refresh();
          }}
        />
      )}
    </Dialog>
  );
}

/** The drives as long as the dialog is open; the last ones seen stand there until the core answers. */
function useDrives(open: boolean) {
  const [status, setStatus] = useState<SyncStatus | null>(null);
  const [isForcing, setForcing] = useState(false);

  // The argument is just the text for the log. After a failure the last status stays on show. The
  // empty dependency list keeps the function the same across renders; otherwise the effect below
  // would subscribe anew each time.
  const refresh = useCallback(async (failure = "Failed to fetch sync status:") => {
    try {
      setStatus(await backupStatusService.getSyncStatus());
    } catch (error) {
      logger.error(`BackupStatusModal: ${failure}`, error);
    }
  }, []);

  useEffect(() => {
    // The check guards the subscription too, since setupSyncStatusListener throws when there is no
    // bridge.
    if (!open || !isDesktopShell()) return;
    // The listener speaks up at later events alone, so the state at opening has to be read
    // separately. Should the two overlap, getSyncStatus sees to it that an older answer doesn't
    // replace a newer one.
    refresh();
    // What it returns ends the subscriptions, and serves as the effect's cleanup when the dialog
    // closes.
    return backupStatusService.setupSyncStatusListener((changed) => {
      setStatus(changed);
      // Any status but syncing unlocks the menus, even if the forced call hasn't returned yet.
      if (changed.status !== "syncing") setForcing(false);
    });
  }, [open, refresh]);

  const forceSync = async (emailId: number) => {
    setForcing(true);
    try {
      await backupStatusService.triggerSync([emailId], true);
    } catch (error) {
      logger.error("BackupStatusModal: Failed to trigger email resync:", error);
    } finally {
      // Needed besides the listener, which is gone once the dialog closes and hears nothing when
      // the call fails or is blocked. Without it the menu entries could stay disabled.
      setForcing(false);
    }
  };
  return { status, refresh, isForcing, forceSync };
}

/** The read-only notice can come up over the dialog, and lead to a page that would stay behind it. */
function useAddressChange(leave: () => void): void {
  const { key } = useLocation();
  // Starts with the present key, so mounting doesn't count as a change. The router gives each
  // navigation its own key, also one to the same path.
  const lastKey = useRef(key);
  // Has no dependency list on purpose: it runs after each render and so calls the newest leave,
  // which knows the current open. The comparison with the ref keeps that to one call for each
  // change of address.
  useEffect(() => {
    if (lastKey.current === key) return;
    lastKey.current = key;
    leave();
  });
}

/** A removed drive takes its menu button along, and with it the focus: its neighbour gets that. */
function useFocusAfterRemoval(count: number) {
  const cards = useRef<HTMLDivElement>(null);
  // A ref and not a state, since noting the place should cause no render; the focus waits until
  // the list has really changed.
  const removedPlace = useRef<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the card goes when the count changes.
  useEffect(() => {
    // The count also changes when the first answer arrives or a drive is added. No place is noted
    // then, and the focus stays where it is.
    if (removedPlace.current === null) return;
    // DriveMenu gives its button this attribute, and each card has one such button, so a button's
    // index equals the drive's place. Changing the attribute there would break the lookup here.
    const buttons = cards.current?.querySelectorAll<HTMLElement>('[aria-haspopup="menu"]') ?? [];
    // The next drive moves up into the freed place. After the last one the index is capped: with
    // place 2 and two buttons left, min(2, 1) focuses button 1. With none left the index is -1,
    // which finds nothing.
    buttons[Math.min(removedPlace.current, buttons.length - 1)]?.focus();
    removedPlace.current = null;
  }, [count]);
  const focusAfterRemoval = (place: number) => {
    removedPlace.current = place;
  };
  return { cards, focusAfterRemoval };
}

/** By address; null for a drive that doesn't tell. Asked for at each opening and for each new drive. */
function useStorageQuotas(open: boolean, drives: DriveSyncEntry[]) {
  const [quotas, setQuotas] = useState<Record<string, StorageQuota | null>>({});
  // A string compares by value, so a new status with the same addresses in the same order doesn't
  // ask for the quotas again, though its array is a new one.
  const addresses = drives.map(({ email }) => email).join("\n");

  useEffect(() => {
    if (!open || !addresses) return;
    let isWanted = true;
    // Not at its end: they stay until the dialog has faded away.
    setQuotas({});
    // readQuota turns its failures into null, so one unreachable drive doesn't make Promise.all
    // reject and cost the others their figures. The results are set together, which means that the
    // slowest drive decides when the loading rows go.
    const all = addresses.split("\n").map(async (email) => [email, await readQuota(email)]);
    Promise.all(all).then((entries) => {
      if (isWanted) setQuotas(Object.fromEntries(entries));
    });
    return () => {
      // Drops answers that arrive after a closing or for an earlier set of drives, so they can't
      // overwrite those of a newer request.
      isWanted = false;
    };
  }, [open, addresses]);
  return quotas;
}

async function readQuota(email: string): Promise<StorageQuota | null> {
  try {
    // Asks the bridge directly instead of through backupGroup, which would throw without one. The
    // ?? null is essential: DriveStorage takes undefined for still loading, so a drive without a
    // quota would never stop spinning.
    return (await desktopBridge()?.api.backup.getDriveMetadata(email))?.storageQuota ?? null;
  } catch (error) {
    logger.error(`BackupStatusModal: Failed to fetch metadata for ${email}:`, error);
    return null;
  }
}

function DrivesHeader({ count, onShare }: { count: number; onShare(): void }) {
  return (
    <Box sx={{ mb: 2, display: "flex", justifyContent: "space-between", alignItems: "baseline" }}>
      <Typography variant="h6" component="h3">
        Personal Drives ({count})
      </Typography>
      <Link
        component="button"
        underline="hover"
        onClick={onShare}
        sx={{ fontSize: "body2.fontSize", fontWeight: "fontWeightMedium" }}
      >
        + Share with family
      </Link>
    </Box>
  );
}

interface DriveCardProps {
  drive: DriveSyncEntry;
  quota: StorageQuota | null | undefined;
  actions: DriveActions;
  isForcing: boolean;
  /** Anywhere but on its menu, which has the same for the keyboard. */
  onClick(): void;
}

function DriveCard({ drive, quota, actions, isForcing, onClick }: DriveCardProps) {
  const lastSynced = describeLastBackup(drive);
  return (
    <Box onClick={onClick} sx={[getContentCardClickableSx, { p: 2, display: "grid", gap: 1.5 }]}>
      <Box sx={{ display: "flex", justifyContent: "space-between", alignItems: "center", gap: 1 }}>
        <DriveOwner drive={drive} />
        <DriveMenu drive={drive} actions={actions} isForcing={isForcing} />
      </Box>
      <DriveStorage quota={quota} />
      <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 1 }}>
        <Typography variant="caption">{lastSynced}</Typography>
        <DriveStatusLine drive={drive} />
      </Box>
    </Box>
  );
}

/** A drive that has yet to get its first backup says so by its status alone. */
function describeLastBackup({ lastBackupAt, status }: DriveSyncEntry): string | null {
  // With no backup time, a status such as error gives "Last synced: Never". For null the card
  // still renders the empty caption, and this keeps the status line at the right edge of its row.
  if (!lastBackupAt) return status === "never_synced" ? null : "Last synced: Never";
  return `Last synced: ${formatTimeAgo(lastBackupAt)}`;
}
