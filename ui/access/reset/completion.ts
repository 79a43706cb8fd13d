/** Watches the drives take the new password's keys, and then has it put in force on this computer. */
import { useEffect, useRef, useState } from "react";
import type { SyncStatus } from "../../../common/records/backup";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { securityService } from "../security-service";
import { backupStatusService } from "../sync/backup-status-service";
import { classifyCommitFailureReason, trackPasswordResetUploadFailed } from "./reset-events";

export type Phase = "in_progress" | "committing" | "completed" | "failed";

interface Completion {
  phase: Phase;
  message: string;
  /** The drives as they were when the password was put in force, or as they are. */
  status: SyncStatus | null;
}

const UPDATING =
  "We're updating your password across your drives. Keep Zelvanti open until this finishes.";
const CANT_RETRY = "Could not retry Drive upload. Please try again.";
const NOT_CHANGED = "Password reset failed. Your password has not been changed. Please try again.";

export function useCompletion(firstMessage: string) {
  const [shown, setShown] = useState<Completion>({
    phase: "in_progress",
    message: firstMessage,
    status: null,
  });
  const change = (changes: Partial<Completion>) => setShown((old) => ({ ...old, ...changes }));
  const current = useRef<Attempt | null>(null);

  const begin = () => {
    current.current?.end();
    current.current = new Attempt(change);
    current.current.begin();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the step is shown
  useEffect(() => {
    begin();
    return () => current.current?.end();
  }, []);

  /** The drives are only looked at once the core has begun anew: until then they show the old failure. */
  const tryAgain = async () => {
    const { status } = shown;
    current.current?.end();
    setShown({ phase: "in_progress", message: UPDATING, status: null });
    try {
      const { success, message } = await securityService.retryPasswordResetUpload();
      if (success) return begin();
      change({ phase: "failed", message, status });
    } catch (error) {
      logger.error("PasswordResetSuccess: retryPasswordResetUpload failed", error);
      change({ phase: "failed", message: CANT_RETRY, status });
    }
  };

  return { ...shown, tryAgain };
}

/** One upload to all drives, and the one commit that follows it. */
class Attempt {
  private isOver = false;
  private isCommitAsked = false;
  private stopListening = () => {};

  constructor(private readonly change: (changes: Partial<Completion>) => void) {}

  begin(): void {
    if (!isDesktopShell()) return;
    // The core knows by itself how far the upload is.
    const commit = () => void this.commit();
    const { getSyncStatus, setupSyncStatusListener } = backupStatusService;
    this.stopListening = setupSyncStatusListener(this.look, undefined, commit);
    getSyncStatus().then(this.look, (error) => {
      logger.error("PasswordResetSuccess: Failed to fetch initial sync status", error);
      commit();
    });
  }

  end(): void {
    this.isOver = true;
    this.stopListening();
  }

  private readonly look = (status: SyncStatus) => {
    if (this.isOver) return;
    this.change({ status });
    if (status.status !== "syncing") void this.commit();
  };

  private async commit(): Promise<void> {
    if (this.isOver || this.isCommitAsked) return;
    this.isCommitAsked = true;
    this.change({ phase: "committing" });
    try {
      const { success, message } = (await securityService.commitPasswordReset()).passwordReset;
      this.finish(success ? "completed" : "failed", message, classifyCommitFailureReason(message));
    } catch (error) {
      logger.error("PasswordResetSuccess: commitPasswordReset failed", error);
      this.finish("failed", NOT_CHANGED, "unknown");
    }
  }

  private finish(phase: "completed" | "failed", message: string, reason: string): void {
    if (this.isOver) return;
    this.end();
    if (phase === "failed") trackPasswordResetUploadFailed(reason);
    this.change({ phase, message });
  }
}
