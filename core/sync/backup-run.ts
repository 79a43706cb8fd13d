/**
 * One backup run's permission to write to Google Drive. A computer that lost the edit lock, or slept
 * through a take-over, must not overwrite what the new holder has sent.
 */
import { platform } from "../platform/platform";
import { SessionManager } from "../security/session";
import { DatabaseService } from "../store/database";
import { DocumentTime } from "./backup/document-time";
import { isFreshReading } from "./lock-file";
import { LockWatch } from "./lock-watch";
import { SyncLockService } from "./sync-lock";

/** The run must stop at once and write nothing more. */
export class BackupRunEnded extends Error {
  constructor() {
    super("The backup was stopped because this computer no longer holds the edit lock.");
  }
}

export interface BackupRunOptions {
  /** The last run before sign-out begins although the session has timed out. */
  evenIfTimedOut?: boolean;
  /** When the time for documents ends; else it is counted from the first one. */
  documentsUntil?: number;
}

export class BackupRun {
  /** What began in time is finished: a slow line leaves none to send it all again. */
  readonly evenIfTimedOut: boolean;
  readonly documentTime: DocumentTime;
  private readonly lock = SyncLockService.getInstance();
  private readonly tenure = this.lock.tenure;
  private readonly watch = new LockWatch();
  private lastLook: { at: number; failure: unknown } | null = null;
  private looking: Promise<void> | null = null;

  constructor({ evenIfTimedOut = false, documentsUntil }: BackupRunOptions = {}) {
    this.evenIfTimedOut = evenIfTimedOut || SessionManager.getInstance().isSessionActive();
    this.documentTime = new DocumentTime(documentsUntil);
  }

  /** True once the session is over or the lock was lost, even if it was taken again since. */
  isOver(): boolean {
    return this.tenure !== this.lock.tenure || !DatabaseService.getInstance().isOpen();
  }

  /**
   * To be awaited before every write and every new try of one. Rejects with `BackupRunEnded` when
   * the run is over; with another error when the lock can't be read, which only stops the primary
   * account's drive.
   */
  async beforeWrite(drive: { is_master_account: boolean }): Promise<void> {
    if (!this.isOver() && !this.hasLookedLately()) {
      this.looking ??= this.look().finally(() => {
        this.looking = null;
      });
      await this.looking;
    }
    if (this.isOver()) throw new BackupRunEnded();
    if (drive.is_master_account && this.lastLook?.failure) throw this.lastLook.failure;
  }

  /**
   * After the last write: rejects unless this computer has the lock even now. Only then whoever takes
   * it over finds what was written.
   */
  async confirm(): Promise<void> {
    await this.look();
    if (this.isOver()) throw new BackupRunEnded();
    if (this.lastLook?.failure) throw this.lastLook.failure;
  }

  /** Whether somebody else may be editing by now; drives that don't hold the lock still go on. */
  get isLockUnknown(): boolean {
    return Boolean(this.lastLook?.failure);
  }

  end(): void {
    this.documentTime.close();
    this.watch.close();
  }

  private hasLookedLately(): boolean {
    return this.lastLook !== null && isFreshReading(this.lastLook.at);
  }

  private async look(): Promise<void> {
    try {
      this.lastLook = { at: await this.watch.look(), failure: null };
    } catch (failure) {
      this.lastLook = { at: platform().clock.now(), failure };
    }
  }
}
