/** How the state of a drive's backup is coloured, drawn and put into words. */
import type { Theme } from "@mui/material/styles";
import {
  type DriveStatus,
  type DriveSyncEntry,
  overallStatus,
  type SyncStatus,
} from "../../../common/records/backup";
import type { IconName } from "../icons";

export { isSignInFailure } from "../../../common/sign-in";

interface StatusLook {
  color: "success" | "primary" | "warning" | "error";
  icon: IconName;
  text: string;
}

const PREPARING: StatusLook = {
  color: "warning",
  icon: "cloud-upload",
  text: "Preparing to sync",
};

/** Of one drive, and of all of them together. */
export const STATUS_LOOKS: Record<DriveStatus, StatusLook> = {
  synced: { color: "success", icon: "cloud-check", text: "Synced to Drive" },
  syncing: { color: "primary", icon: "cloud-upload", text: "Syncing…" },
  out_of_sync: PREPARING,
  never_synced: PREPARING,
  error: { color: "error", icon: "cloud-alert", text: "Sync failed" },
};

/** For icons and dots; words in a status colour take the theme's `dark` shade of it. */
export function getEmailStatusColor(status: DriveStatus | null | undefined, theme: Theme): string {
  const look = status && STATUS_LOOKS[status];
  return look ? theme.palette[look.color].main : theme.palette.text.secondary;
}

export const getOverallStatusColor = getEmailStatusColor;

/** The same for words, in a shade that can be read. */
export function getStatusTextColor(status: DriveStatus | null | undefined, theme: Theme): string {
  const look = status && STATUS_LOOKS[status];
  return look ? theme.palette[look.color].dark : theme.palette.text.secondary;
}

/** How the core names an account without tokens here: after a restore, every one but the primary. */
const NO_TOKENS = /^OAuth tokens not found/;

/** The failure of a drive as people read it. */
export function driveFailureText(error: string): string {
  return NO_TOKENS.test(error) ? "This Google account isn't signed in on this device." : error;
}

/**
 * How the drives stand that somebody at this device can see to. A relative's that was connected on
 * another one may never be signed in here, and must not alarm whoever finds all others in order; nor is
 * it worth a word that it is tried again every few minutes.
 */
export function statusOnThisDevice({ emails }: SyncStatus): DriveStatus {
  const isLeftToOthers = ({ isPrimary, syncError }: DriveSyncEntry) =>
    !isPrimary && NO_TOKENS.test(syncError ?? "");
  return overallStatus(emails.filter((drive) => !isLeftToOthers(drive)));
}

export function driveStatusText({
  status,
  syncError,
  missingDocuments: [missing, ...others] = [],
}: DriveSyncEntry): string {
  if (status === "out_of_sync" && missing) {
    return `Not in Drive yet: ${missing}${others.length > 0 ? ` and ${others.length} more` : ""}`;
  }
  const text = STATUS_LOOKS[status]?.text ?? "Unknown status";
  return status === "error" && syncError ? `${text}: ${driveFailureText(syncError)}` : text;
}

export function driveStatusIcon(status: DriveStatus): IconName {
  return STATUS_LOOKS[status]?.icon ?? "cloud-upload";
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
