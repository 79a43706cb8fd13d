/** How the state of a drive's backup is coloured, drawn and put into words. */
import type { Theme } from "@mui/material/styles";
import type { DriveStatus, DriveSyncEntry } from "../../../common/records/backup";
import type { IconName } from "../icons";

export { isSignInFailure } from "../../../common/sign-in";

const STATUS_COLOR: Record<DriveStatus, "success" | "primary" | "warning" | "error"> = {
  synced: "success",
  syncing: "primary",
  out_of_sync: "warning",
  never_synced: "warning",
  error: "error",
};

/** For icons and dots; words in a status colour take the theme's `dark` shade of it. */
export function getEmailStatusColor(status: DriveStatus | null | undefined, theme: Theme): string {
  const name = status && STATUS_COLOR[status];
  return name ? theme.palette[name].main : theme.palette.text.secondary;
}

export const getOverallStatusColor = getEmailStatusColor;

/** The same for words, in a shade that can be read. */
export function getStatusTextColor(status: DriveStatus | null | undefined, theme: Theme): string {
  const name = status && STATUS_COLOR[status];
  return name ? theme.palette[name].dark : theme.palette.text.secondary;
}

export function driveStatusText({ status, syncError }: DriveSyncEntry): string {
  switch (status) {
    case "synced":
      return "Synced to Drive";
    case "syncing":
      return "Syncing…";
    case "out_of_sync":
    case "never_synced":
      return "Preparing to sync";
    case "error":
      return syncError ? `Sync failed: ${syncError}` : "Sync failed";
    default:
      return "Unknown status";
  }
}

export function driveStatusIcon(status: DriveStatus): IconName {
  if (status === "synced") return "cloud-check";
  return status === "error" ? "cloud-alert" : "cloud-upload";
}

const UNITS = ["B", "KB", "MB", "GB", "TB"];

/** "1536" is "1.50 KB". Drives give byte counts as texts. */
export function formatFileSize(bytes: string | number | null | undefined): string {
  if (!bytes) return "Unknown";
  let size = Number.parseInt(String(bytes), 10);
  if (Number.isNaN(size)) return "Unknown";
  if (size === 0) return "0 B";
  let unit = 0;
  while (size >= 1024 && unit < UNITS.length - 1) {
    size /= 1024;
    unit += 1;
  }
  return `${size.toFixed(2)} ${UNITS[unit]}`;
}

export function formatStorageQuota(bytes: string | null | undefined): string {
  return bytes ? formatFileSize(bytes) : "N/A";
}
