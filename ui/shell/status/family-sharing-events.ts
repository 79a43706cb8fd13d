/** Usage events of the family-sharing dialogs and of the read-only dialog. */
import { track } from "../analytics";

/**
 * The source is fixed here and not a parameter, so a second way into this dialog would be counted
 * as the badge until callers can pass their own.
 */
export const trackFamilySharingModalOpened = () =>
  track("family_sharing_modal_opened", { source: "sync_badge" });

/**
 * The events for adding a drive carry no id that joins them. Nothing here checks their order
 * either, so each caller must report its own step at the right moment.
 */
export const trackFamilySharingAddDriveOpened = () => track("family_sharing_add_drive_opened");
export const trackFamilySharingAddDriveStarted = () => track("family_sharing_add_drive_started");
export const trackFamilySharingAddDriveSucceeded = () =>
  track("family_sharing_add_drive_succeeded");
/** "timeout" when the countdown ran out. */
export const trackFamilySharingAddDriveFailed = (reason: string) =>
  track("family_sharing_add_drive_failed", { reason: reason.slice(0, 100) });
export const trackFamilySharingAddDriveCancelled = () =>
  track("family_sharing_add_drive_cancelled");

export const trackFamilySharingDriveMenuOpened = () => track("family_sharing_drive_menu_opened");
export const trackFamilySharingDriveAction = (
  action: "view_files" | "reconnect" | "force_sync" | "remove",
) => track("family_sharing_drive_action", { action });
export const trackFamilySharingDriveFilesOpened = (source: "menu" | "card_click") =>
  track("family_sharing_drive_files_opened", { source });
/**
 * One event with an outcome covers both results here, while adding a drive has a separate event
 * name for success and for failure.
 */
export const trackFamilySharingDriveRemoved = (outcome: "success" | "failed") =>
  track("family_sharing_drive_removed", { outcome });
export const trackFamilySharingOrphanedFilesCleanup = (outcome: "success" | "failed") =>
  track("family_sharing_orphaned_files_cleanup", { outcome });
export const trackFamilySharingZelvantiWebClicked = (source: "files" | "add_drive" | "modal") =>
  track("family_sharing_zelvanti_web_clicked", { source });

/**
 * These strings go out unchanged as `action`. Renaming one starts a new value in the statistics,
 * apart from what was counted under the old one.
 */
type ReadOnlyDialogAction =
  | "close"
  | "try_again"
  | "retry_data_up_to_date"
  | "update_password"
  | "sign_out_and_sign_in"
  | "cant_access_device"
  | "check_for_updates"
  | "contact_support";

export const trackReadOnlyDialogAction = (action: ReadOnlyDialogAction) =>
  track("read_only_dialog_action", { action });
