/**
 * Keeps an installed build current: looks for newer versions, tells the window how far one is, and
 * installs it when the user says so.
 */
import type { PostUpdateInfo, UpdateStatus } from "../../common/records/updates";
import { ConfigService } from "../app/config";
import { DISK_FULL, isDiskFull } from "../app/disk-full";
import { withoutPaths } from "../app/disk-paths";
import { logger } from "../app/log";
import { messageOf } from "../app/refusal";
import { papersTakenIn } from "../keys/stay-signed-in";
import { EventBroadcaster } from "../notices/event-broadcaster";
import { platform, type UpdateEvent } from "../platform/platform";
import { isNewer, isPreRelease } from "../platform/updates/versions";
import { SecurityService } from "../security/security-service";
import { BackgroundTaskManager } from "../sync/background-task-manager";

const FIRST_CHECK_MS = 5000;
/**
 * One hour. The log line in `startPeriodicChecks` spells out "1h" by itself and has to change
 * along with this.
 */
const BETWEEN_CHECKS_MS = 3_600_000;
/** Whatever still works with the vault has let go of it by then. */
const AFTER_CLEANUP_MS = 500;

/**
 * The status object is replaced, never changed in place, so this constant can serve as the start
 * and again in `startAfresh`.
 */
const NOTHING_KNOWN: UpdateStatus = { checking: false, available: false, downloaded: false };

/**
 * The client does the looking and fetching and reports by events; `take` turns each into the
 * status and a message to the window. Apart from `take`, only `startAfresh` sets the status, so
 * the answers of the methods don't carry what a check found.
 */
export class AutoUpdateService {
  private static instance: AutoUpdateService | null = null;

  /**
   * Read while the instance is constructed, so the platform must be set up before the first
   * `getInstance`.
   */
  private readonly updates = platform().updates;
  private readonly events = EventBroadcaster.getInstance();
  private readonly isDevelopment = !platform().application.isPackaged;
  private status = NOTHING_KNOWN;
  private stopTimer: (() => void) | null = null;
  /**
   * The installation under way, or the one that succeeded; null before the first and after a
   * failed one.
   */
  private installing: Promise<void> | null = null;

  static getInstance(): AutoUpdateService {
    AutoUpdateService.instance ??= new AutoUpdateService();
    return AutoUpdateService.instance;
  }

  constructor() {
    // On Windows only the user's own wish installs.
    this.updates.installsAtEnd = platform().application.osName !== "win32";
    // Pre-releases stay off until `initialize` has read the user's setting.
    this.updates.offerPreReleases(false);
    this.updates.onEvent((event) => this.take(event));
  }

  /**
   * The channel is set before any check is planned, so the first one already looks in the right
   * place. Both timers count from here: checks come after 5 seconds, after 1 hour, after 2 hours
   * and so on.
   */
  initialize(): void {
    if (this.isDevelopment) return logger.debug("AutoUpdateService: Skipping in development mode");
    const isBeta = this.isBetaChannelEnabled();
    this.updates.offerPreReleases(isBeta);
    logger.info(
      `AutoUpdateService: Initialized (beta channel: ${isBeta ? "enabled" : "disabled"})`,
    );
    platform().clock.after(FIRST_CHECK_MS, () => this.checkUnasked("Initial check failed"));
    this.startPeriodicChecks();
  }

  // --- looking for versions ----------------------------------------------------------------------

  /** What comes of it, the events tell. */
  async checkForUpdates(): Promise<void> {
    if (this.isDevelopment) {
      return logger.debug("AutoUpdateService: Skipping update check in development");
    }
    try {
      await this.updates.check();
    } catch (error) {
      logger.error("AutoUpdateService: Check for updates failed", error);
      throw error;
    }
  }

  /**
   * For checks nobody waits for. The failure ends here in the log; otherwise it would be an
   * unhandled rejection.
   */
  private checkUnasked(failure: string): void {
    this.checkForUpdates().catch((error) => logger.error(`AutoUpdateService: ${failure}`, error));
  }

  startPeriodicChecks(): void {
    // A second timer would overwrite the stop function of the first, which could then no longer be
    // stopped.
    if (this.stopTimer) return logger.warn("AutoUpdateService: Periodic checks already running");
    this.stopTimer = platform().clock.every(BETWEEN_CHECKS_MS, () => {
      logger.debug("AutoUpdateService: Running periodic update check");
      this.checkUnasked("Periodic check failed");
    });
    logger.info("AutoUpdateService: Periodic checks started (every 1h)");
  }

  stopPeriodicChecks(): void {
    this.stopTimer?.();
    // Null lets `startPeriodicChecks` work again, as `install` needs when the installer fails.
    // Stopping twice does no harm.
    this.stopTimer = null;
    logger.info("AutoUpdateService: Periodic checks stopped");
  }

  getUpdateStatus(): UpdateStatus {
    return { ...this.status };
  }

  private take(event: UpdateEvent): void {
    const { events } = this;
    switch (event.type) {
      case "checking":
        logger.info("AutoUpdateService: Checking for updates...");
        // Only `checking` changes: a package that is already downloaded can still be installed
        // while a new check runs.
        this.status = { ...this.status, checking: true };
        return events.broadcast("update-checking", {});
      case "available": {
        const { version, date: releaseDate, notes, isThere: downloaded } = event;
        logger.info("AutoUpdateService: Update available", version);
        const releaseNotes = notesAsText(notes);
        const found = { version, releaseDate, releaseNotes };
        // Built anew rather than spread from the old status, so an error from an earlier attempt
        // disappears here.
        this.status = { checking: false, available: true, downloaded, ...found };
        events.broadcast("update-available", { version, releaseDate });
        if (!downloaded) events.broadcast("update-downloading", {});
        return;
      }
      case "not-available":
        logger.debug("AutoUpdateService: Up to date", event.version);
        this.status = { ...this.status, checking: false };
        return events.broadcast("update-not-available", {});
      case "progress": {
        const { percent, transferred, total } = event;
        logger.debug(`AutoUpdateService: Download progress ${percent.toFixed(2)}%`);
        return events.broadcast("update-progress", { percent, transferred, total });
      }
      case "downloaded": {
        const { version, notes } = event;
        logger.info("AutoUpdateService: Update downloaded", version);
        this.status = { ...this.status, downloaded: true };
        return events.broadcast("update-downloaded", {
          version,
          releaseNotes: notesAsText(notes),
        });
      }
      case "error": {
        logger.error("AutoUpdateService: Error", event.error);
        // A full disk gets its fixed text; other messages lose their file paths before the window
        // sees them.
        const error = isDiskFull(event.error) ? DISK_FULL : withoutPaths(messageOf(event.error));
        // `available` and the version stay, so after a failed download the status still names what
        // was found.
        this.status = { ...this.status, checking: false, error };
        return events.broadcast("update-error", { error });
      }
    }
  }

  // --- installing --------------------------------------------------------------------------------

  /** Ends the application. Rejects when it can't; whoever asks once more gets the same answer. */
  installUpdate(): Promise<void> {
    // Calls during an installation share its promise. Only a failure clears it, which allows
    // another try; after a success later calls get the same fulfilled promise.
    this.installing ??= this.install().catch((error) => {
      this.installing = null;
      throw error;
    });
    return this.installing;
  }

  private async install(): Promise<void> {
    if (!this.status.downloaded) throw new Error("No update downloaded");
    // Gives a function that starts the installer for this very package, or nothing when the
    // package is gone or altered. It is fetched before the cleanup, so a lost package is noticed
    // while the vault is still open.
    const install = await this.updates.prepareInstall();
    if (!install) {
      // Somebody removed or changed the package: a new one is fetched.
      this.startAfresh();
      // Not waited for: the caller is refused at once, and the events tell when the new package is
      // there.
      this.checkUnasked("Check after a lost package failed");
      throw new Error("No update downloaded");
    }
    logger.info("AutoUpdateService: Installing update...");
    // A running sync is only noted in the log; it doesn't hold up the installation at this point.
    if (BackgroundTaskManager.getInstance().isSyncInProgress()) {
      logger.info(
        "AutoUpdateService: Sync in progress during update install, will complete naturally",
      );
    }
    try {
      // Documents on their way into the vault come first, because the cleanup closes it. A failure
      // in this block is logged and doesn't stop the installation.
      await papersTakenIn();
      await SecurityService.getInstance().performCleanup({ releaseLock: false });
      logger.debug("AutoUpdateService: Cleanup completed");
    } catch (error) {
      logger.error("AutoUpdateService: Cleanup failed", error);
    }
    await platform().clock.sleep(AFTER_CLEANUP_MS);
    this.stopPeriodicChecks();
    logger.info("AutoUpdateService: Quitting to install");
    try {
      await install();
    } catch (error) {
      // The application stays open when the installer fails, so the checks resume, with a full
      // hour until the next one.
      this.startPeriodicChecks();
      throw error;
    }
  }

  /** At the first start of a newer version the next backup renews what every drive holds. */
  getPostUpdateInfo(): PostUpdateInfo {
    const config = ConfigService.getInstance();
    const version = config.getAppVersion();
    // With 1.5.0 noted and 1.6.0 running this is true; with the same or an older version running
    // it is false.
    const show = isNewer(version, config.getPreviousAppVersion() ?? "");
    if (show) {
      logger.info("AutoUpdateService: Post-update pill will show for version", version);
      // Before the version is noted: if either can't be written, the next call does both.
      config.setMetadataSyncCompleted(false);
      logger.info("AutoUpdateService: Metadata sync flag set for next sync");
    }
    // Noted on each call, also for an older version. The answer can therefore be true only once
    // per update: a second call compares 1.6.0 with 1.6.0.
    config.setPreviousAppVersion(version);
    return { show, version };
  }

  // --- the beta channel --------------------------------------------------------------------------

  isBetaChannelEnabled(): boolean {
    return ConfigService.getInstance().getBetaChannel();
  }

  setBetaChannel(enabled: boolean): void {
    ConfigService.getInstance().setBetaChannel(enabled);
    // Must come before the check below, which would otherwise still pass over pre-releases.
    this.updates.offerPreReleases(enabled);
    logger.info(`AutoUpdateService: Beta channel ${enabled ? "enabled" : "disabled"}`);
    if (!enabled) {
      // Whatever came by the channel goes with it; a finished version stays.
      const { version } = this.status;
      // A known 1.6.0 stays, while 1.6.0-beta.1 is forgotten. With no version known the status is
      // reset as well, and the window hears "update-not-available".
      return version && !isPreRelease(version) ? undefined : this.startAfresh();
    }
    if (this.isDevelopment) return;
    logger.info("AutoUpdateService: Checking for beta updates...");
    this.checkUnasked("Beta check failed");
  }

  /**
   * Forgets the version, its notes and any error, and tells the window at once, without a check
   * before it.
   */
  private startAfresh(): void {
    this.status = NOTHING_KNOWN;
    this.events.broadcast("update-not-available", {});
  }
}

/** The maker's list has a text, or a list of texts and of records with a `note`. */
function notesAsText(notes: unknown): string | undefined {
  if (typeof notes === "string") return notes;
  if (!Array.isArray(notes)) return undefined;
  // A record without a `note`, or a null entry, becomes an empty line: ["Faster", { note: "Calmer"
  // }, {}] gives "Faster\nCalmer\n".
  return notes.map((entry) => (typeof entry === "string" ? entry : (entry?.note ?? ""))).join("\n");
}
