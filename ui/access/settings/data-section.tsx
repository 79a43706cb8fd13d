/** Everywhere that the household's data lies: one folder here, and the family's drives. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Chip from "@mui/material/Chip";
import CircularProgress from "@mui/material/CircularProgress";
import { useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useState } from "react";
import type { DriveSyncEntry, SyncStatus } from "../../../common/records/backup";
import { track } from "../../shell/analytics";
import { logger } from "../../shell/bridge/logger";
import { messageOf } from "../../shell/message-of";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { driveStatusText, getStatusTextColor } from "../../shell/status/backup-status";
import { backupStatusService } from "../sync/backup-status-service";
import { DriveBadge } from "../sync/drive-status";
import { BackupStatusModal } from "../sync/family-sharing-dialog";
import { dataLocationService } from "./data-location-service";
import { formatLastSynced } from "./device-texts";
import { SettingsSection } from "./settings-section";

/**
 * Shows one of three things: the spinner, the error, or both groups of locations. The outer box
 * borrows the grid of `place` but widens its gap, as it holds whole groups. A status that is null
 * counts as having no drives.
 */
export function DataSection() {
  const { isLoading, error, vaultPath, status, refreshDrives } = useLocations();
  return (
    <SettingsSection title="Data storage">
      <Typography variant="body2">
        Your data is encrypted and stored only in the following locations. Zelvanti does not have a
        central server or database.
      </Typography>
      <Box sx={[place, { mt: 4, gap: 4 }]}>
        {isLoading && <CircularProgress size={28} aria-label="Loading data storage" />}
        {error && <Alert severity="error">{error}</Alert>}
        {!isLoading && !error && (
          <>
            <LocalStorage vaultPath={vaultPath} />
            <CloudBackup drives={status?.emails ?? []} onManaged={refreshDrives} />
          </>
        )}
      </Box>
    </SettingsSection>
  );
}

/**
 * Reads both locations once when the section appears, and hands out a way to read the drives
 * again. The folder isn't read a second time.
 */
function useLocations() {
  const [isLoading, setLoading] = useState(true);
  const [error, setError] = useState<string | null>(null);
  const [vaultPath, setVaultPath] = useState<string | null>(null);
  const [status, setStatus] = useState<SyncStatus | null>(null);

  useEffect(() => {
    track("settings_data_page_viewed");
    // The two are asked side by side and shown together. If either fails, the error takes the
    // place of both, even if the other one has answered.
    Promise.all([dataLocationService.getVaultLocation(), backupStatusService.getSyncStatus()])
      .then(([location, status]) => {
        // An empty path becomes null as well, so the card says "Unavailable" and the Open button
        // is disabled.
        setVaultPath(location?.vaultPath || null);
        setStatus(status);
      })
      .catch((failure) => {
        logger.error("DataSection: Failed to load data settings", failure);
        setError(messageOf(failure) || "Failed to load data settings");
      })
      .finally(() => setLoading(false));
  }, []);

  // Leaves `isLoading` and `error` alone, so the section stays on screen while the drives are read
  // again. A failure is only logged, and the list read before remains.
  const refreshDrives = () =>
    backupStatusService
      .getSyncStatus()
      .then(setStatus, (failure) =>
        logger.error("DataSection: Failed to refresh sync status", failure),
      );
  return { isLoading, error, vaultPath, status, refreshDrives };
}

/**
 * Keeps its own error, apart from that of the section: a folder that won't open leaves the path
 * and the drives in view.
 */
function LocalStorage({ vaultPath }: { vaultPath: string | null }) {
  const [isOpening, setOpening] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const open = async () => {
    // Takes away the message of an earlier attempt before the next one starts.
    setError(null);
    setOpening(true);
    try {
      const answer = await dataLocationService.openVaultFolder();
      // An unsuccessful answer is thrown to join the failed calls below. Its own text is what the
      // alert then shows, with the general sentence for a failure that has none.
      if (!answer.success) throw new Error(answer.error);
      // Reached only when the folder was opened; a failed attempt isn't tracked here.
      track("settings_vault_folder_opened");
    } catch (failure) {
      setError(messageOf(failure) || "Failed to open vault folder");
    } finally {
      // Runs after success and failure alike, or the button would stay disabled with "Opening…" on
      // it.
      setOpening(false);
    }
  };

  return (
    <Place title="Local storage">
      <Box sx={[getContentCardSxNoHover, { px: 2.5, py: 2 }]}>
        <Typography sx={path}>{vaultPath ?? "Unavailable"}</Typography>
      </Box>
      <Button variant="outlined" disabled={!vaultPath || isOpening} onClick={open}>
        {isOpening ? "Opening…" : "Open"}
      </Button>
      {error && <Alert severity="error">{error}</Alert>}
    </Place>
  );
}

interface CloudBackupProps {
  drives: DriveSyncEntry[];
  /** The drives may be others now. */
  onManaged(): void;
}

/**
 * Lists the drives it is given and holds no copy of them. Changes made in the dialog show up only
 * once `onManaged` has had the owner read the status again.
 */
function CloudBackup({ drives, onManaged }: CloudBackupProps) {
  const [isManaging, setManaging] = useState(false);
  return (
    <Place title="Cloud backup">
      {drives.length === 0 && <Typography variant="body2">No drives connected.</Typography>}
      {drives.map((drive) => (
        <DriveCard key={drive.emailId} drive={drive} />
      ))}
      <Button
        variant="outlined"
        onClick={() => {
          track("settings_manage_drives_opened");
          setManaging(true);
        }}
      >
        Manage drives
      </Button>
      <BackupStatusModal
        open={isManaging}
        onClose={() => {
          // The drives are read again at every closing, whether or not something was changed in
          // the dialog.
          setManaging(false);
          onManaged();
        }}
      />
    </Place>
  );
}

/**
 * Shows the time of the last backup in the colour of the drive's status. Only the status "error"
 * adds a second line that says what is wrong. A long address is cut off, with the whole of it in
 * `title`.
 */
function DriveCard({ drive }: { drive: DriveSyncEntry }) {
  const theme = useTheme();
  return (
    <Box
      sx={[
        getContentCardSxNoHover,
        { px: 2.5, py: 1.5, display: "flex", alignItems: "center", gap: 1.5 },
      ]}
    >
      <DriveBadge provider={drive.provider} size={24} />
      <Box sx={{ minWidth: 0 }}>
        <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
          <Typography noWrap title={drive.email} sx={{ fontSize: "body2.fontSize" }}>
            {drive.email}
          </Typography>
          {drive.isPrimary && <Chip size="small" label="Primary" />}
        </Box>
        <Typography variant="caption" sx={{ color: getStatusTextColor(drive.status, theme) }}>
          {formatLastSynced(drive.lastBackupAt)}
          {drive.status === "error" && <Box>{driveStatusText(drive)}</Box>}
        </Typography>
      </Box>
    </Box>
  );
}

/**
 * Gives both groups the same heading and grid. Buttons must be its direct children to keep their
 * own width, as the rule in `place` reaches no deeper.
 */
function Place({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Box sx={place}>
      <Typography variant="h5" component="h3">
        {title}
      </Typography>
      {children}
    </Box>
  );
}

/**
 * The minimum of 0 lets the column get narrower than its contents; otherwise a long path or
 * address could push it beyond the page. Grid items stretch by default, so `justifySelf` keeps the
 * buttons from filling the row.
 */
const place = {
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  gap: 1.5,
  "& > button": { justifySelf: "start" },
};

/**
 * A path may have no space to wrap at, so it may break between any two characters.
 */
const path = { fontFamily: "monospace", fontSize: "0.8125rem", wordBreak: "break-all" };
