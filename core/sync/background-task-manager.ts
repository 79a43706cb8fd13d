/**
 * What happens around a user's session without being asked for: makes the vault writable after
 * sign-in, runs every backup, refreshes prices, and sends the last edits before sign-out.
 */
import type { BackupSyncResult } from "../../common/records/backup";
import type { DevicesStatus } from "../../common/records/devices";
import { ConfigService } from "../app/config";
import { logger } from "../app/log";
import { within } from "../app/waiting";
import { SessionManager } from "../keys/session";
import { signOutService } from "../keys/sign-out";
import { AppModeService } from "../notices/app-mode";
import {
  postAttentionNotices,
  type UpdateOutcome,
  updateEquityPrices,
  updateNavs,
} from "../notices/daily-updates";
import { EventBroadcaster } from "../notices/event-broadcaster";
import { NotificationService } from "../notices/notifications";
import { reachSessionMoment } from "../notices/session-moments";
import { now } from "../platform/now";
import { type AppWindow, platform } from "../platform/platform";
import { DatabaseService } from "../store/database";
import { EmailRepository } from "../store/email-accounts";
import { AutoSyncOrchestrator } from "./backup/automatic-backup";
import { BackupRun, type BackupRunOptions } from "./backup/backup-run";
import { type BackupRequest, BackupSyncOrchestrator } from "./backup/backup-runs";
import { tellOfDamage } from "./backup/damage";
import { DatabaseVersionMonitor } from "./backup/database-version-monitor";
import { DocumentKeeper } from "./backup/documents/document-keeper";
import { CloudKnowledge } from "./cloud/cloud-knowledge";
import type { DriveAccount } from "./cloud/primary-drive";
import { readDevicesStatus } from "./freshness/devices-status";
import { tellOfKeptCopies } from "./freshness/kept-copies";
import { type EnsureReadyOptions, ReadinessChain } from "./freshness/readiness";
import { VaultSyncService } from "./freshness/vault-sync";
import { LockRetry } from "./lock/lock-retry";
import { RELEASE_LIMIT_MS, SyncLockService } from "./lock/sync-lock";
import { TakeOverWatch } from "./lock/take-over-watch";

export interface BackupSyncRequest extends BackupRequest {
  /** The task's id begins with it. */
  taskPrefix?: string;
  /** "recovery": to all drives after a master-password reset, while nobody is signed in. */
  sessionType?: "authenticated" | "recovery";
}

export interface BackgroundTaskRecord {
  id: string;
  type: "backup-sync" | "nav-update" | "equity-price-update";
  status: "running" | "completed" | "failed";
  /** Empty when the task has no notification. */
  notificationId: string;
  startTime: Date;
  endTime?: Date;
  result?: unknown;
}

const FINISH_LIMIT_MS = 30_000;
/** More may be typed while the last edits are on their way. */
const MOST_LAST_RUNS = 3;
/** On a slow line, an image that lacks the last edits would use up the time for one that has them. */
const OUTDATED_RUN_LIMIT_MS = 10_000;
/** How long an application that ends waits for a backup that has outlasted the sign-out. */
const LAST_TRANSFER_LIMIT_MS = 20_000;
/** A document filed a moment ago still goes up, but the vault must have time to follow with its id. */
const LAST_DOCUMENTS_MS = 10_000;
const LOOK_FOR_USER_MS = 10_000;
/** By then a window that works has long signed out. */
const WINDOW_GRACE_SECONDS = 60;
const WAIT_STEP_MS = 500;

export class BackgroundTaskManager {
  private static instance: BackgroundTaskManager | null = null;

  private readonly lock = SyncLockService.getInstance();
  private readonly knowledge = CloudKnowledge.getInstance();
  private readonly readiness = new ReadinessChain();
  private readonly lockRetry = new LockRetry(
    () => void this.ensureAppModeReady({ resume: true, quietly: true }),
  );
  private readonly takeOverWatch = new TakeOverWatch();
  private readonly backgroundTasks = new Map<string, BackgroundTaskRecord>();
  private mainWindow: AppWindow | null = null;
  private databaseVersionMonitor: DatabaseVersionMonitor | null = null;
  private autoSyncOrchestrator: AutoSyncOrchestrator | null = null;
  private stopLookingForUser: (() => void) | null = null;
  private stopWaitingForPrices = () => {};
  /** The backup or drive clean-up that is going on; there is never a second one beside it. */
  private activeSyncTaskId: string | null = null;
  private activeRun: BackupRun | null = null;
  private whenIdle: (() => void)[] = [];
  private isSigningOut = false;

  static getInstance(): BackgroundTaskManager {
    BackgroundTaskManager.instance ??= new BackgroundTaskManager();
    return BackgroundTaskManager.instance;
  }

  setMainWindow(window: AppWindow): void {
    this.mainWindow = window;
    NotificationService.getInstance().setMainWindow(window);
    EventBroadcaster.getInstance().setMainWindow(window);
  }

  /** It may have been closed since. */
  getMainWindow(): AppWindow | null {
    return this.mainWindow;
  }

  getBackgroundTasks(): BackgroundTaskRecord[] {
    return [...this.backgroundTasks.values()];
  }

  getBackgroundTask(id: string): BackgroundTaskRecord | null {
    return this.backgroundTasks.get(id) ?? null;
  }

  /** Once per start, before the request handlers are registered. */
  onAppStartup(): void {
    this.backgroundTasks.clear();
    this.setFree();
    NotificationService.getInstance().clearOnStartup();
    logger.info("BackgroundTaskManager: App startup");
  }

  // --- a session ---------------------------------------------------------------------------------

  /** After every successful sign-in; not waited for, never rejects. */
  async onUserLogin(): Promise<void> {
    logger.info("BackgroundTaskManager: User logged in");
    void tellOfDamage();
    const { session } = this.lock;
    const isOver = () =>
      this.isSigningOut || session !== this.lock.session || !DatabaseService.getInstance().isOpen();
    const canWrite = await this.ensureAppModeReady();
    if (isOver()) return;

    DocumentKeeper.getInstance().start();
    this.attempt("Kept copies", tellOfKeptCopies);
    postAttentionNotices();
    reachSessionMoment("signed-in");
    // A price service that doesn't answer takes long, and what is typed meanwhile has to be noticed.
    this.startMonitoringServices();
    if (!canWrite) {
      const mode = AppModeService.getInstance();
      logger.info(
        "BackgroundTaskManager: AppMode is read_only — skipping price updates and backup sync",
        { primaryBlockingGate: mode.getSnapshot().primaryBlockingGate },
      );
      // Whoever signs in before the Wi-Fi is there would otherwise see old prices all day.
      this.stopWaitingForPrices = mode.whenWritable(() => void this.updatePrices());
      return;
    }
    await this.updatePrices();
    if (isOver()) return;
    this.runBackupSyncInTurn().catch((error) => {
      logger.error("BackgroundTaskManager: The backup after sign-in failed", error);
    });
  }

  /** First step of every sign-out clean-up: stops what runs by itself. Never waits. */
  onUserLogout(): void {
    if (DatabaseService.getInstance().isOpen()) reachSessionMoment("signing-out");
    DocumentKeeper.getInstance().stop();
    if (this.isSyncInProgress()) {
      logger.info("BackgroundTaskManager: Sync in progress during logout, will complete naturally");
    }
    this.lockRetry.stop();
    this.stopWaitingForPrices();
    this.databaseVersionMonitor?.stop();
    this.databaseVersionMonitor = null;
    this.autoSyncOrchestrator?.stop();
    this.autoSyncOrchestrator = null;
    this.stopLookingForUser?.();
    this.stopLookingForUser = null;
    this.takeOverWatch.stop();
    logger.info("BackgroundTaskManager: Background tasks stopped");
  }

  /**
   * Before app mode is reset, only when the edit lock is to be released: sends what was typed and
   * isn't in Google Drive yet. Ends within 30 s and never rejects.
   */
  async finishBeforeSignOut(): Promise<void> {
    this.isSigningOut = true;
    const { session } = this.lock;
    try {
      await within(
        FINISH_LIMIT_MS,
        this.sendTheRest(() => session !== this.lock.session),
      );
    } catch (error) {
      logger.error("BackgroundTaskManager: The last backup failed", error);
    } finally {
      this.isSigningOut = false;
    }
  }

  private async sendTheRest(isOver: () => boolean): Promise<void> {
    // Whoever quits at the login screen: a backup that has outlasted the session is waited for later.
    if (!DatabaseService.getInstance().isOpen()) return;
    const documentsUntil = platform().clock.now() + LAST_DOCUMENTS_MS;
    if (!(await within(OUTDATED_RUN_LIMIT_MS, this.idle()))) {
      if (this.activeRun?.isOutdated()) this.activeRun.cutOff();
      await this.idle();
    }
    for (let run = 1; run <= MOST_LAST_RUNS; run++) {
      if (isOver() || !this.knowledge.isPrimaryBehind()) return;
      const drive = new EmailRepository().getMasterAccountEmail();
      if (!drive || !AppModeService.getInstance().canWrite()) return;
      const request = { emailIds: [drive.id] };
      const options = { evenIfTimedOut: true, documentsUntil };
      const results = await this.backUp("backup-sync-sign-out", request, options);
      // A document that can't be sent doesn't count: it isn't what another computer would overwrite.
      if (!results.some(({ dbStatus }) => dbStatus === "success")) return;
    }
  }

  /**
   * Right after app mode was reset (no wait in between), in place of a direct release: gives the
   * edit lock back, or keeps it when edits are still unsent. A backup that is still on its way gives
   * it back when it gets there. Ends within 10 s and never rejects. The account is for whoever may
   * have the vault closed.
   */
  async releaseLockAtSignOut(account?: DriveAccount): Promise<void> {
    if (this.activeRun) return this.activeRun.leaveSession();
    if (this.isSyncInProgress() || this.knowledge.isPrimaryBehind()) {
      logger.warn(
        "BackgroundTaskManager: Changes are not in Google Drive yet; this device keeps the sync lock",
      );
      return;
    }
    const released = await within(RELEASE_LIMIT_MS, this.lock.release(account));
    if (!released) {
      logger.warn(
        `BackgroundTaskManager: sync lock release timed out after ${RELEASE_LIMIT_MS}ms — continuing cleanup`,
      );
    }
  }

  /** After the quit clean-up: a claim that is still on its way gives the lock back by itself. */
  waitForLockClaim(): Promise<void> {
    return this.lock.claimEnded(RELEASE_LIMIT_MS);
  }

  /** The same for a backup that has outlasted the session. One that takes longer is made anew next time. */
  async waitForLastBackup(): Promise<void> {
    if (this.activeRun) await within(LAST_TRANSFER_LIMIT_MS, this.idle());
  }

  startMonitoringServices(): void {
    this.attempt("Database version monitor", () => {
      this.databaseVersionMonitor ??= new DatabaseVersionMonitor();
      this.databaseVersionMonitor.start();
    });
    this.attempt("Automatic backup", () => {
      this.autoSyncOrchestrator ??= new AutoSyncOrchestrator(this);
      this.autoSyncOrchestrator.start();
    });
    this.lockRetry.start();
    this.takeOverWatch.start();
    this.stopLookingForUser ??= platform().clock.every(LOOK_FOR_USER_MS, () =>
      this.signOutWhenNobodyIsThere(),
    );
  }

  /**
   * A window signs out by itself after the idle time. Without one, or with one that has crashed or
   * hangs, the vault would stay open and the lock here for good.
   */
  private signOutWhenNobodyIsThere(): void {
    const hasWindow = this.mainWindow !== null && !this.mainWindow.isDestroyed();
    // A window's first run has no time limit.
    if (hasWindow && !ConfigService.getInstance().isOnboardingComplete()) return;
    const graceSeconds = hasWindow ? WINDOW_GRACE_SECONDS : 0;
    if (!SessionManager.getInstance().checkSessionTimeout(graceSeconds)) return;
    logger.info("BackgroundTaskManager: No activity and no window that signs out, signing out");
    signOutService()
      .performCleanup({ releaseLock: true })
      .catch((error) => {
        logger.error("BackgroundTaskManager: Signing out failed", error);
      });
  }

  private attempt(name: string, work: () => void): void {
    try {
      work();
    } catch (error) {
      logger.error(`BackgroundTaskManager: ${name} failed`, error);
    }
  }

  // --- readiness and devices ---------------------------------------------------------------------

  /** Makes the vault writable if it can be; answers whether it is. */
  ensureAppModeReady(options: EnsureReadyOptions = {}): Promise<boolean> {
    return this.readiness.run(options);
  }

  getDevicesStatus(): Promise<DevicesStatus> {
    return readDevicesStatus();
  }

  async updatePasswordFromCloud(
    password: string,
  ): Promise<{ ok: true; canWrite: boolean } | { ok: false; reason: string; message: string }> {
    const answer = await VaultSyncService.getInstance().updatePasswordFromCloud(password);
    if (!answer.ok) {
      logger.info("BackgroundTaskManager: The new password was not taken over", answer.reason);
      return answer;
    }
    try {
      return { ok: true, canWrite: await this.ensureAppModeReady({ resume: true }) };
    } catch (error) {
      logger.error("BackgroundTaskManager: Not ready after the new password", error);
      return { ok: true, canWrite: false };
    }
  }

  // --- backups -----------------------------------------------------------------------------------

  /** Answers one result per drive; none when the application is read-only. */
  async runBackupSync({
    taskPrefix = "backup-sync",
    sessionType,
    ...request
  }: BackupSyncRequest = {}): Promise<BackupSyncResult[]> {
    if (sessionType === "recovery") return this.backUpAfterPasswordReset(taskPrefix);
    if (!AppModeService.getInstance().canWrite() || this.isSigningOut) {
      logger.info("BackgroundTaskManager: Backup skipped, AppMode is read_only");
      return [];
    }
    return this.backUp(taskPrefix, request);
  }

  /** The same, but after whatever is going on now. */
  async runBackupSyncInTurn(request?: BackupSyncRequest): Promise<BackupSyncResult[]> {
    // Of several that have waited, one comes first.
    do await this.idle();
    while (this.isSyncInProgress());
    return this.runBackupSync(request);
  }

  private backUp(
    taskPrefix: string,
    request: BackupRequest,
    options?: BackupRunOptions,
  ): Promise<BackupSyncResult[]> {
    return this.whileBusy(taskPrefix, options, async (run) => {
      const results = await BackupSyncOrchestrator.getInstance().syncBackupToCloud(run, request);
      if (!run.isOver()) await this.lock.revalidateOwnershipAfterSync();
      // The session may have ended during that last look, too.
      if (run.isOver()) await run.giveLockBack();
      return results;
    });
  }

  /** Shows the drives as syncing before anything is waited for, so that no older outcome passes for its own. */
  private async backUpAfterPasswordReset(taskPrefix: string): Promise<BackupSyncResult[]> {
    const orchestrator = BackupSyncOrchestrator.getInstance();
    const drives = orchestrator.getEmailsToProcess();
    orchestrator.beginRecovery(drives);
    let results: BackupSyncResult[] = [];
    try {
      // It would only bring the forgotten password's keys once more.
      this.activeRun?.cutOff();
      await this.idle();
      results = await this.whileBusy(taskPrefix, {}, (run) =>
        orchestrator.syncBackupToCloudAfterPasswordReset(run, drives),
      );
      return results;
    } finally {
      orchestrator.endRecovery(drives, results);
    }
  }

  /** Runs one backup under the one flag, with a task record. */
  private async whileBusy(
    taskPrefix: string,
    options: BackupRunOptions | undefined,
    work: (run: BackupRun) => Promise<BackupSyncResult[]>,
  ): Promise<BackupSyncResult[]> {
    if (this.isSyncInProgress()) {
      logger.warn("BackgroundTaskManager: Already in progress", this.activeSyncTaskId);
      throw new Error("Backup sync is already in progress");
    }
    const task = this.addTask(taskPrefix, "backup-sync");
    this.activeSyncTaskId = task.id;
    const run = new BackupRun(options);
    this.activeRun = run;
    try {
      const results = await work(run);
      const hasSuccess = results.some(({ status }) => status !== "error");
      const hasErrors = results.some(({ status }) => status === "error");
      this.completeTask(task, hasSuccess || !hasErrors, { results, hasSuccess, hasErrors });
      logger.info(`BackgroundTaskManager: ${task.id} ended`, { hasSuccess, hasErrors });
      return results;
    } catch (error) {
      logger.error(`BackgroundTaskManager: ${task.id} failed`, error);
      this.completeTask(task, false, { error: String(error) });
      throw error;
    } finally {
      run.end();
      this.activeRun = null;
      this.setFree();
      this.autoSyncOrchestrator?.runEnded(run.isOver() || run.documentTime.signal.aborted);
    }
  }

  // --- the one flag for backups and drive clean-ups ----------------------------------------------

  isSyncInProgress(): boolean {
    return this.activeSyncTaskId !== null;
  }

  tryAcquireCleanupLock(id: string): boolean {
    if (this.isSyncInProgress()) {
      logger.warn(`BackgroundTaskManager: ${id} refused, in progress: ${this.activeSyncTaskId}`);
      return false;
    }
    this.activeSyncTaskId = id;
    logger.info(`BackgroundTaskManager: ${id} started`);
    return true;
  }

  releaseCleanupLock(id: string): void {
    this.setFree();
    logger.info(`BackgroundTaskManager: ${id} ended`);
  }

  /** False when it still goes on after the limit. */
  async waitForSyncComplete(limitMs = 5000): Promise<boolean> {
    const { clock } = platform();
    const start = clock.now();
    while (this.isSyncInProgress()) {
      await clock.sleep(WAIT_STEP_MS);
      if (this.isSyncInProgress() && clock.now() - start > limitMs) {
        logger.warn(`BackgroundTaskManager: Still syncing after ${limitMs}ms`);
        return false;
      }
    }
    return true;
  }

  /** Resolves when neither a backup nor a clean-up is going on. */
  async idle(): Promise<void> {
    while (this.isSyncInProgress()) {
      await new Promise<void>((resolve) => this.whenIdle.push(resolve));
    }
  }

  private setFree(): void {
    this.activeSyncTaskId = null;
    const waiting = this.whenIdle;
    this.whenIdle = [];
    for (const resolve of waiting) resolve();
  }

  // --- prices ------------------------------------------------------------------------------------

  private async updatePrices(): Promise<void> {
    await this.runNavUpdate();
    await this.runEquityPriceUpdate();
  }

  runNavUpdate(): Promise<void> {
    return this.runDailyUpdate("nav-update", updateNavs);
  }

  runEquityPriceUpdate(): Promise<void> {
    return this.runDailyUpdate("equity-price-update", updateEquityPrices);
  }

  private async runDailyUpdate(
    type: "nav-update" | "equity-price-update",
    update: () => Promise<UpdateOutcome>,
  ): Promise<void> {
    const task = this.addTask(type, type);
    const outcome = await update();
    if (!outcome) return void this.backgroundTasks.delete(task.id);
    task.notificationId = outcome.notificationId;
    this.completeTask(task, outcome.success, outcome.result);
  }

  // --- task records ------------------------------------------------------------------------------

  private addTask(prefix: string, type: BackgroundTaskRecord["type"]): BackgroundTaskRecord {
    const startTime = now();
    const id = `${prefix}-${startTime.getTime()}`;
    const task = { id, type, status: "running" as const, notificationId: "", startTime };
    this.backgroundTasks.set(id, task);
    return task;
  }

  private completeTask(task: BackgroundTaskRecord, success: boolean, result: unknown): void {
    task.status = success ? "completed" : "failed";
    task.endTime = now();
    task.result = result;
  }
}
