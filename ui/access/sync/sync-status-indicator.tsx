/** The cloud in the title bar: how the backups are doing, and the way to the family's drives. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import { useTheme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { Suspense, useEffect, useRef, useState } from "react";
import { DATABASE_DAMAGED, type SyncStatus } from "../../../common/records/backup";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { MinimalistIcon } from "../../shell/icons";
import { screen } from "../../shell/page/routing";
import {
  getOverallStatusColor,
  getStatusTextColor,
  STATUS_LOOKS,
  statusOnThisDevice,
} from "../../shell/status/backup-status";
import { trackFamilySharingModalOpened } from "../../shell/status/family-sharing-events";
import { titleBarButton } from "../title-bar-button";
import { backupStatusService } from "./backup-status-service";
import { SyncFailureDialog } from "./sync-failure-dialog";

const BackupStatusModal = screen(
  async () => (await import("./family-sharing-dialog")).BackupStatusModal,
);

interface SyncStatusIndicatorProps {
  isCompact: boolean;
  onFailureOpen(isOpen: boolean): void;
}

export function SyncStatusIndicator(props: SyncStatusIndicatorProps) {
  return (
    // The welcome tour points at it.
    <Box data-tour="sync-status" sx={{ display: "flex", ml: 2 }}>
      {isDesktopShell() && <SyncBadge {...props} />}
    </Box>
  );
}

function SyncBadge({ isCompact, onFailureOpen }: SyncStatusIndicatorProps) {
  const theme = useTheme();
  const { status, isFailureOpen, closeFailure } = useSyncStatus();
  /** Null until it was first opened. */
  const [isSharingOpen, setSharingOpen] = useState<boolean | null>(null);
  useEffect(() => onFailureOpen(isFailureOpen), [isFailureOpen, onFailureOpen]);
  // Until the first answer the badge keeps its place and says nothing.
  if (status === undefined) return null;

  const overall = status && statusOnThisDevice(status);
  const { icon, text } = overall
    ? (STATUS_LOOKS[overall] ?? { icon: "cloud-off", text: "Unknown status" })
    : ({ icon: "cloud-off", text: "backup not setup" } as const);
  return (
    <>
      <Tooltip title="Manage family sharing" placement="bottom" arrow>
        <ButtonBase
          aria-label={`${text}. Manage family sharing`}
          aria-haspopup="dialog"
          onClick={() => {
            trackFamilySharingModalOpened();
            setSharingOpen(true);
          }}
          sx={[titleBarButton, { color: getStatusTextColor(overall, theme) }]}
        >
          <MinimalistIcon name={icon} size="sm" color={getOverallStatusColor(overall, theme)} />
          {!isCompact && text}
        </ButtonBase>
      </Tooltip>
      <Suspense>
        {isSharingOpen !== null && (
          <BackupStatusModal open={isSharingOpen} onClose={() => setSharingOpen(false)} />
        )}
      </Suspense>
      <SyncFailureDialog open={isFailureOpen} status={status} onClose={closeFailure} />
    </>
  );
}

/**
 * The status since the first answer, null if that failed. After a run that left a drive behind, the
 * failure dialog opens by itself, but only once: from then on the badge is enough.
 */
function useSyncStatus() {
  const [status, setStatus] = useState<SyncStatus | null>();
  const [isFailureOpen, setFailureOpen] = useState(false);
  const wasShown = useRef(false);

  useEffect(() => {
    const showFirst = (first: SyncStatus) => {
      setStatus(first);
      // Found before this listened, and nothing else will tell of it.
      if (first.emails.some(({ syncError }) => syncError === DATABASE_DAMAGED))
        setFailureOpen(true);
    };
    backupStatusService.getSyncStatus().then(showFirst, (error) => {
      logger.error("SyncStatusIndicator: Failed to fetch sync status:", error);
      setStatus((known) => known ?? null);
    });
    return backupStatusService.setupSyncStatusListener(setStatus, (latest) => {
      const overall = statusOnThisDevice(latest);
      // Other drives of the same run are still on their way.
      if (overall === "syncing") return;
      if (overall !== "error") return setFailureOpen(false);
      if (wasShown.current) return;
      wasShown.current = true;
      setFailureOpen(true);
    });
  }, []);

  return { status, isFailureOpen, closeFailure: () => setFailureOpen(false) };
}
