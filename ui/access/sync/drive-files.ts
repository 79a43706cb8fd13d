/** What the vault keeps in one drive, as long as somebody looks at it. */
import { useEffect, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { DriveMetadata } from "../../../common/records/backup";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { driveFailureText } from "../../shell/status/backup-status";
import { trackFamilySharingOrphanedFilesCleanup } from "../../shell/status/family-sharing-events";
import { backupGroup } from "./backup-status-service";

export function useDriveFiles(email: string, emailId: number) {
  const [metadata, setMetadata] = useState<DriveMetadata | null>(null);
  // Set by a failed read or a failed cleanup. The dialog shows it instead of the files.
  const [error, setError] = useState<string | null>(null);
  const [isCleaning, setCleaning] = useState(false);
  const latest = useLatestAnswer();

  useEffect(() => {
    latest.ask(readFiles(email), setMetadata, (failure) => {
      logger.error("DriveMetadataModal: Failed to fetch metadata:", failure);
      // With || an empty text falls back to the general message too, which ?? would let through.
      setError(driveFailureText(messageOf(failure)) || "Failed to fetch Drive metadata");
    });
  }, [email, latest]);

  const cleanUp = () => {
    setCleaning(true);
    latest.ask(
      deleteOldFiles(email, emailId),
      (files) => {
        // Null means that the vault is read-only: the files on show stay as they are, and just the
        // busy state ends.
        if (files) setMetadata(files);
        setCleaning(false);
      },
      (failure) => {
        logger.error("Cleanup failed:", failure);
        setError(driveFailureText(messageOf(failure)) || "Cleanup failed");
        setCleaning(false);
      },
    );
  };
  return { metadata, error, isCleaning, cleanUp };
}

/**
 * Being async matters here: without a bridge backupGroup throws at once, and async turns that into
 * a rejection for the failure callback instead of an exception inside the effect.
 */
async function readFiles(email: string): Promise<DriveMetadata> {
  return backupGroup().getDriveMetadata(email);
}

/** Answers what is there afterwards; nothing when the vault can't be changed. */
async function deleteOldFiles(email: string, emailId: number): Promise<DriveMetadata | null> {
  const tell = trackFamilySharingOrphanedFilesCleanup;
  const answer = await backupGroup()
    .cleanupOrphanedFiles(emailId)
    .catch((failure) => {
      tell("failed");
      throw failure;
    });
  // Comes before the tracking, so a blocked attempt counts neither as a success nor as a failure.
  // A rejected call was already counted in the catch above and doesn't get this far.
  if (isWriteBlocked(answer)) return null;
  tell(answer.success ? "success" : "failed");
  if (!answer.success) throw new Error(answer.error);
  const { deletedCount, trackedCount } = answer;
  logger.info(`Cleanup complete: ${deletedCount} files deleted, ${trackedCount} files kept`);
  // Read again so that the totals and orphanedFilesCount fit what is left; the dialog drops its
  // notice once that count is 0.
  return readFiles(email);
}
