/** The pages' way to the backups in the family's drives, and to what the core tells of their progress. */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { BackupSyncResult, SyncStatus } from "../../../common/records/backup";
import type { EmailSignInRequest } from "../../../common/records/onboarding";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { failure } from "../../shell/bridge/facade";
import { logger } from "../../shell/bridge/logger";
import { messageOf } from "../../shell/message-of";

const UNAVAILABLE = "Backup service not available";

let lastAsked = 0;
let newest: { asked: number; status: SyncStatus } | null = null;

export const backupStatusService = {
  /** Never goes back: an answer that a newer one has overtaken gives way to it. */
  async getSyncStatus(): Promise<SyncStatus> {
    const asked = ++lastAsked;
    const status = await ask("Failed to get sync status", (backup) => backup.getSyncStatus());
    if (!newest || newest.asked < asked) newest = { asked, status };
    return newest.status;
  },

  /** Signs in to the drive's account again, and then backs up to it. */
  reconnectEmail: (emailId: number) =>
    ask("Failed to reconnect", (backup) => backup.reconnectEmail(emailId)),

  addDrive: (request: EmailSignInRequest) =>
    ask("Failed to add drive", (backup) => backup.addDrive(request)),

  /** Its failures are for the user as they are. */
  async removeDrive(emailId: number) {
    try {
      return await backupGroup().removeDrive(emailId);
    } catch (error) {
      logger.error("BackupStatusModal: Failed to remove drive:", error);
      return failure("Failed to remove drive. Please try again.")(error);
    }
  },

  /** Nothing happens while the application is read-only, so there are no results either. */
  async triggerSync(emailIds: number[], force = false): Promise<BackupSyncResult[]> {
    const answer = await ask("Failed to trigger sync", (backup) =>
      backup.triggerSync(emailIds, force),
    );
    return isWriteBlocked(answer) ? [] : answer;
  },

  /** Reads the status anew at everything that may have changed it. Answers the end of it. */
  setupSyncStatusListener(
    onStatus: (status: SyncStatus) => void,
    onComplete?: (status: SyncStatus) => void,
    onUnreadable?: () => void,
  ): () => void {
    const events = desktopBridge()?.events.background;
    if (!events) throw new Error(UNAVAILABLE);
    const tell = async (event: string, ...listeners: (typeof onComplete)[]) => {
      try {
        const status = await backupStatusService.getSyncStatus();
        for (const listener of listeners) listener?.(status);
      } catch (error) {
        logger.error(`Failed to fetch sync status on ${event}:`, error);
        onUnreadable?.();
      }
    };
    const subscriptions = [
      events.onCloudSyncStart(() => tell("CLOUD_SYNC_START", onStatus)),
      events.onCloudSyncComplete(() => tell("CLOUD_SYNC_COMPLETE", onStatus, onComplete)),
      events.onDbVersionChanged(() => tell("DB_VERSION_CHANGED", onStatus)),
    ];
    return () => {
      for (const end of subscriptions) end();
    };
  },
};

export function backupGroup(): BridgeApi["backup"] {
  const group = desktopBridge()?.api.backup;
  if (!group) throw new Error(UNAVAILABLE);
  return group;
}

async function ask<Answer>(
  failure: string,
  request: (backup: BridgeApi["backup"]) => Promise<Answer>,
): Promise<Answer> {
  const group = backupGroup();
  try {
    return await request(group);
  } catch (error) {
    const reason = messageOf(error);
    throw new Error(reason ? `${failure}: ${reason}` : failure);
  }
}
