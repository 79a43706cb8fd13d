/** Shows which files the vault keeps in one drive, and clears away those that nobody knows any more. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { DriveMetadata, DriveSyncEntry } from "../../../common/records/backup";
import { MinimalistIcon } from "../../shell/icons";
import { formatFileSize } from "../../shell/status/backup-status";
import type { PagesOptions } from "../../shell/tables/pages";
import { useLongPress } from "../long-press";
import { useDriveFiles } from "./drive-files";
import { DriveFilesTable } from "./drive-files-table";
import { OpenZelvantiWebLink, ZelvantiWebLink } from "./web-links";

interface DriveMetadataModalProps {
  /**
   * BackupStatusModal passes the entry from its current list while the drive is in there, so the
   * status can change while the dialog stands open.
   */
  drive: DriveSyncEntry;
  /** Outlasts the dialog. */
  rowsPerPage: PagesOptions["keptSize"];
  onClose(): void;
}

/** Each opening has one of its own, so that nothing of an earlier one can show in it. */
export function DriveMetadataModal({ drive, rowsPerPage, onClose }: DriveMetadataModalProps) {
  const { email, emailId, isPrimary, providerDisplayName, status } = drive;
  // The address selects what is read, the id what is cleaned up. The hook's state goes when the
  // dialog is unmounted.
  const { metadata, error, isCleaning, cleanUp } = useDriveFiles(email, emailId);

  // The order of the checks matters. An error comes first, so a cleanup that fails puts the alert
  // in place of a table that was already there; without an error, missing metadata means that the
  // first read is still under way.
  const content = () => {
    if (error) return <Alert severity="error">{error}</Alert>;
    if (!metadata) return <CircularProgress size={28} aria-label="Loading files" />;
    return (
      <>
        <Summary metadata={metadata} />
        {metadata.orphanedFilesCount > 0 && (
          <OldFilesNotice
            isCleaning={isCleaning}
            isSyncing={status === "syncing"}
            onLongPress={cleanUp}
          />
        )}
        <DriveFilesTable
          files={[...metadata.databaseFiles, ...metadata.documentFiles]}
          rowsPerPage={rowsPerPage}
        />
      </>
    );
  };

  // Fixed to open, because the parent shows and closes the dialog by mounting and unmounting it.
  return (
    <Dialog
      open
      onClose={onClose}
      aria-labelledby="drive-files-title"
      slotProps={{ paper: { sx: { width: "100%", maxWidth: 900 } } }}
    >
      <Box sx={{ display: "flex", alignItems: "flex-start", pr: 2, pt: 2 }}>
        <Box sx={{ flex: 1, minWidth: 0 }}>
          <DialogTitle id="drive-files-title" sx={{ pt: 1, pb: 0 }}>
            {providerDisplayName || "Drive"}
          </DialogTitle>
          <Box sx={{ px: 3, pb: 2, display: "flex", alignItems: "center", gap: 1 }}>
            <Typography variant="body2" sx={{ overflowWrap: "anywhere" }}>
              {email}
            </Typography>
            {isPrimary && <Chip size="small" label="Primary" />}
          </Box>
        </Box>
        <IconButton aria-label="Close" onClick={onClose}>
          <MinimalistIcon name="x" size="base" />
        </IconButton>
      </Box>
      <DialogContent
        sx={{ minHeight: 400, maxHeight: "70vh", display: "grid", alignContent: "start", gap: 2 }}
      >
        {content()}
      </DialogContent>
    </Dialog>
  );
}

function Summary({ metadata }: { metadata: DriveMetadata }) {
  // The chip shows a fixed short name, and the real path stands in its tooltip. The size is turned
  // into text for formatFileSize, which the table also calls with the size each file carries.
  const { folderPath, totalFiles, totalSize } = metadata;
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "center", gap: 1 }}>
      <MinimalistIcon name="folder" size="sm" />
      <Tooltip title={folderPath}>
        <Chip size="small" label="Zelvanti" sx={{ fontFamily: "monospace" }} />
      </Tooltip>
      <Typography variant="body2">
        {totalFiles} {totalFiles === 1 ? "file" : "files"} • {formatFileSize(String(totalSize))}
      </Typography>
      <Box sx={{ ml: "auto" }}>
        <OpenZelvantiWebLink source="files" />
      </Box>
    </Box>
  );
}

interface OldFilesNoticeProps {
  isCleaning: boolean;
  /**
   * Keeps a new press from starting during a backup, but leaves the notice and its link in place.
   */
  isSyncing: boolean;
  onLongPress(): void;
}

/** Holding it down deletes the files. It doesn't say so: support does, to whoever should. */
function OldFilesNotice({ isCleaning, isSyncing, onLongPress }: OldFilesNoticeProps) {
  // Called ahead of the early return below, since React needs the same hooks in the same order at
  // each render, and isCleaning changes while the notice is mounted.
  const { handlers } = useLongPress(onLongPress);
  // This branch carries no press handlers, so a second cleanup can't be started from the notice
  // while one is running.
  if (isCleaning) {
    return (
      <Box role="status" sx={[notice, busy]}>
        <CircularProgress size={16} aria-hidden />
        Removing old files...
      </Box>
    );
  }
  // The override has to follow the spread handlers, as the later prop wins: during a backup
  // onPointerDown becomes undefined and the other handlers stay. The span around the link stops
  // pointerdown from bubbling, so that holding the link down doesn't count as holding the notice.
  return (
    <Box
      {...handlers}
      // A press that has begun can still be released.
      {...(isSyncing && { onPointerDown: undefined })}
      sx={[notice, isSyncing && busy]}
    >
      <MinimalistIcon name="info" size="sm" style={{ flexShrink: 0, marginTop: 2 }} />
      <span>
        Your drive may contain backups from other Zelvanti desktop instances or old files. You can
        log into{" "}
        <span onPointerDown={(event) => event.stopPropagation()}>
          <ZelvantiWebLink source="files">Zelvanti Web</ZelvantiWebLink>
        </span>{" "}
        to access all your backups.
      </span>
    </Box>
  );
}

/**
 * A function, because its colours, radius and type come from the theme. In the sx arrays above it
 * stands before busy, whose values would win if both set the same key.
 */
const notice = ({ palette, typography, custom }: Theme) => ({
  display: "flex",
  gap: 1.25,
  px: 2,
  py: 1.5,
  borderRadius: custom.borderRadius.lg,
  backgroundColor: alpha(palette.info.main, 0.08),
  ...typography.body2,
});

/**
 * Changes the looks and nothing else. What stops a press is the missing handler in the cleaning
 * and syncing states.
 */
const busy = { opacity: 0.7, cursor: "not-allowed" };
