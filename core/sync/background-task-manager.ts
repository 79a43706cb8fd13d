/**
 * What happens around a user's session without being asked for: makes the vault writable after
 * sign-in, runs every backup, refreshes prices, and sends the last edits before sign-out.
 */
import type { AppWindow } from "../platform/platform";

export interface EnsureReadyOptions {
  /** Repeats only the steps whose gates don't pass. */
  resume?: boolean;
  /** Takes the edit lock even from another computer. */
  forceAcquireLock?: boolean;
}

export type BackupSessionType = "authenticated" | "recovery";

export class BackgroundTaskManager {
  private static instance: BackgroundTaskManager | null = null;
  private mainWindow: AppWindow | null = null;

  static getInstance(): BackgroundTaskManager {
    BackgroundTaskManager.instance ??= new BackgroundTaskManager();
    return BackgroundTaskManager.instance;
  }

  setMainWindow(window: AppWindow): void {
    this.mainWindow = window;
  }

  getMainWindow(): AppWindow | null {
    return this.mainWindow;
  }

  /** Once per start, before the request handlers are registered. */
  onAppStartup(): void {}

  /** After every successful sign-in; not waited for, never rejects. */
  async onUserLogin(): Promise<void> {}

  /** First step of every sign-out clean-up: stops the timers. Never waits. */
  onUserLogout(): void {}

  /**
   * Before app mode is reset, only when the edit lock is to be released: sends what was typed and
   * isn't in Google Drive yet. Ends within 30 s and never rejects.
   */
  async finishBeforeSignOut(): Promise<void> {}

  /**
   * Right after app mode was reset (no wait in between), in place of a direct release: gives the
   * edit lock back, or keeps it when edits are still unsent. Ends within 10 s and never rejects.
   */
  async releaseLockAtSignOut(): Promise<void> {}

  /** Makes the vault writable if it can be; answers whether it is. */
  async ensureAppModeReady(_options: EnsureReadyOptions = {}): Promise<boolean> {
    return false;
  }

  startMonitoringServices(): void {}

  async runBackupSync(
    _emailIds?: number[],
    _taskPrefix = "backup-sync",
    _force = false,
    _sessionType: BackupSessionType = "authenticated",
    _forceDocumentReupload = false,
  ): Promise<unknown[]> {
    return [];
  }

  isSyncInProgress(): boolean {
    return false;
  }

  tryAcquireCleanupLock(_id: string): boolean {
    return false;
  }

  releaseCleanupLock(_id: string): void {}

  async waitForSyncComplete(_limitMs = 5000): Promise<boolean> {
    return true;
  }
}
