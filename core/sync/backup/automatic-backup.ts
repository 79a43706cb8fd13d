/**
 * Starts backups by itself: soon after the last change of the vault, and again as long as a drive
 * lacks anything.
 */
import { BackgroundEvent } from "../../../common/events";
import { logger } from "../../app/log";
import { SessionManager } from "../../keys/session";
import { AppModeService } from "../../notices/app-mode";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { platform } from "../../platform/platform";
import { DatabaseService } from "../../store/database";
import { BackupSyncOrchestrator } from "./backup-runs";

/** Changes count as one burst until they have paused for so long. */
const DEBOUNCE_MS = 5_000;
/** The longest wait from the first change of a burst; after a failed run as well. */
const MAX_WAIT_MS = 300_000;

type TimerName = "quietPeriod" | "longestWait" | "overdue";

interface BackupTasks {
  isSyncInProgress(): boolean;
  runBackupSync(request: { emailIds: number[]; taskPrefix: string }): Promise<unknown>;
}

export class AutoSyncOrchestrator {
  private isActive = false;
  private wasWritable = false;
  private readonly timers = new Map<TimerName, () => void>();
  private subscriptions: (() => void)[] = [];

  constructor(private readonly tasks: BackupTasks) {}

  start(): void {
    if (this.isActive) return void logger.warn("AutoSyncOrchestrator: Already running");
    this.isActive = true;
    this.wasWritable = AppModeService.getInstance().canWrite();
    this.subscriptions = [
      EventBroadcaster.getInstance().on(BackgroundEvent.DB_VERSION_CHANGED, () =>
        this.onVersionChange(),
      ),
      AppModeService.getInstance().onModeChanged(() => this.onModeChange()),
    ];
    this.expectOverdue(DEBOUNCE_MS);
  }

  stop(): void {
    if (!this.isActive) return;
    this.isActive = false;
    for (const unsubscribe of this.subscriptions) unsubscribe();
    this.subscriptions = [];
    this.cancel(...this.timers.keys());
  }

  isRunning(): boolean {
    return this.isActive;
  }

  onVersionChange(): void {
    if (!this.isActive) return;
    this.expectQuiet();
    if (!this.timers.has("longestWait")) {
      this.arm("longestWait", MAX_WAIT_MS, () => this.checkAndTriggerSync());
    }
  }

  private onModeChange(): void {
    const isWritable = AppModeService.getInstance().canWrite();
    if (isWritable && !this.wasWritable) this.expectOverdue(DEBOUNCE_MS);
    this.wasWritable = isWritable;
  }

  /**
   * Any run, also one that the user started. What it left unsent waits for the next change, or so
   * long; a run of an earlier session says nothing about this one's chances, nor does one that had
   * no more time for documents.
   */
  runEnded(wasCutShort: boolean): void {
    if (this.isActive) this.expectOverdue(wasCutShort ? DEBOUNCE_MS : MAX_WAIT_MS);
  }

  /** No change may come any more to start the next run: what is unsent has to be sent all the same. */
  private expectOverdue(afterMs: number): void {
    this.arm("overdue", afterMs, () => {
      // A clean-up of the drives doesn't say when it ends.
      if (this.tasks.isSyncInProgress()) return this.expectOverdue(DEBOUNCE_MS);
      // While changes go on, their own timers decide.
      if (this.timers.has("longestWait")) return;
      if (!AppModeService.getInstance().canWrite()) return;
      const drives = BackupSyncOrchestrator.getInstance().listDrivesBehind();
      if (drives.length > 0) return this.checkAndTriggerSync(drives);
      // A document's file may still be on its way here from another drive.
      this.expectOverdue(MAX_WAIT_MS);
    });
  }

  async checkAndTriggerSync(emailIds: number[] = []): Promise<void> {
    if (!this.isActive) return;
    if (!SessionManager.getInstance().isSessionActive()) {
      return void logger.debug("AutoSyncOrchestrator: No session, no backup");
    }
    if (this.tasks.isSyncInProgress()) return this.expectQuiet();
    if (!DatabaseService.getInstance().isOpen()) return;

    // Whoever still types has the end of it backed up by the quiet period's own run.
    this.cancel("longestWait", "overdue");
    try {
      await this.tasks.runBackupSync({ emailIds, taskPrefix: "backup-sync-auto" });
    } catch (error) {
      logger.error("AutoSyncOrchestrator: Automatic backup failed", error);
    }
  }

  private expectQuiet(): void {
    this.arm("quietPeriod", DEBOUNCE_MS, () => this.checkAndTriggerSync());
  }

  private cancel(...names: TimerName[]): void {
    for (const name of names) {
      this.timers.get(name)?.();
      this.timers.delete(name);
    }
  }

  private arm(name: TimerName, ms: number, run: () => unknown): void {
    this.cancel(name);
    const cancel = platform().clock.after(ms, () => {
      this.timers.delete(name);
      run();
    });
    this.timers.set(name, cancel);
  }
}
