/** What the window asks about the backups and their drives. */

import { logger } from "../app/log";
import type { Feature } from "../app/requests";
import { BackgroundTaskManager } from "./background-task-manager";
import { BackupStatusService } from "./backup/backup-status";
import {
  cleanupOrphanedFiles,
  getCloudMetadata,
  reconnectDrive,
  removeBackupDrive,
} from "./drive-maintenance";

export const backupRequests = {
  getSyncStatus: () =>
    loggingFailure("Error getting sync status:", () =>
      BackupStatusService.getInstance().getOverallSyncStatus(),
    ),
  triggerSync: (emailIds, force = false) =>
    loggingFailure("Error triggering backup sync:", () =>
      BackgroundTaskManager.getInstance().runBackupSync({
        emailIds,
        taskPrefix: force ? "backup-sync-manual-force" : "backup-sync-manual",
        force,
        forceDocumentReupload: force,
      }),
    ),
  reconnectEmail: (emailId) =>
    answeringFailure(
      () => reconnectDrive(emailId),
      (message) => ({ success: false, error: message || "Reconnect failed" }),
    ),
  removeDrive: (emailId) =>
    answeringFailure(
      () => removeBackupDrive(emailId),
      (message) => ({
        success: false,
        error: message || "Failed to remove drive. Please try again.",
      }),
    ),
  addDrive: (request) => BackupStatusService.getInstance().addBackupDrive(request),
  getDriveMetadata: (email) =>
    loggingFailure("Error getting cloud metadata:", () => getCloudMetadata(email)),
  cleanupOrphanedFiles: (emailId) =>
    answeringFailure(
      () => cleanupOrphanedFiles(emailId),
      (message) => ({
        success: false,
        emailId,
        email: "",
        deletedCount: 0,
        trackedCount: 0,
        deletedFiles: [],
        error: message || "Unknown error",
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

async function answeringFailure<Answer>(
  work: () => Promise<Answer>,
  answer: (message: string) => Answer,
): Promise<Answer> {
  try {
    return await work();
  } catch (error) {
    logger.error("Backup request failed:", error);
    return answer(error instanceof Error ? error.message : "");
  }
}
