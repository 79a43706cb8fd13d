/** What the window asks about the backups and their drives. */
import { asId } from "../../common/text";
import { logger } from "../app/log";
import { answerOr, messageOf } from "../app/refusal";
import type { Feature } from "../app/requests";
import { BackgroundTaskManager } from "./background-task-manager";
import { BackupStatusService } from "./backup/backup-status";
import {
  cleanupOrphanedFiles,
  getCloudMetadata,
  reconnectDrive,
  removeBackupDrive,
} from "./drive-maintenance";

const FAILED = "Backup request failed:";

export const backupRequests = {
  getSyncStatus: () =>
    loggingFailure("Error getting sync status:", () =>
      BackupStatusService.getInstance().getOverallSyncStatus(),
    ),
  triggerSync: (emailIds = [], force = false) =>
    loggingFailure("Error triggering backup sync:", () =>
      BackgroundTaskManager.getInstance().runBackupSync({
        // What is no list names one drive, if any: an empty list would be all of them.
        emailIds: Array.isArray(emailIds) ? emailIds : [asId(emailIds)],
        taskPrefix: force ? "backup-sync-manual-force" : "backup-sync-manual",
        force,
        forceDocumentReupload: force,
      }),
    ),
  reconnectEmail: (emailId) =>
    answerOr(
      () => reconnectDrive(emailId),
      FAILED,
      (error) => ({ success: false, error: messageOf(error, "Reconnect failed") }),
    ),
  removeDrive: (emailId) =>
    answerOr(
      () => removeBackupDrive(emailId),
      FAILED,
      (error) => ({
        success: false,
        error: messageOf(error, "Failed to remove drive. Please try again."),
      }),
    ),
  addDrive: (request) => BackupStatusService.getInstance().addBackupDrive(request),
  getDriveMetadata: (email) =>
    loggingFailure("Error getting cloud metadata:", () =>
      getCloudMetadata(typeof email === "string" ? email : ""),
    ),
  cleanupOrphanedFiles: (emailId) =>
    answerOr(
      () => cleanupOrphanedFiles(emailId),
      FAILED,
      (error) => ({
        success: false,
        emailId,
        email: "",
        deletedCount: 0,
        trackedCount: 0,
        deletedFiles: [],
        error: messageOf(error, "Unknown error"),
      }),
    ),
} satisfies Feature["requests"]["backup"];

export const backup: Feature = { requests: { backup: backupRequests } };

/** The window's request fails with the same message. */
async function loggingFailure<Answer>(
  text: string,
  work: () => Answer | Promise<Answer>,
): Promise<Answer> {
  try {
    return await work();
  } catch (error) {
    logger.error(text, error);
    throw error;
  }
}
