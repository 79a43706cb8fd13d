/** Notices every change of the vault's data, whoever made it, and announces it. */
import { BackgroundEvent } from "../../../common/events";
import { logger } from "../../app/log";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { isoNow } from "../../platform/now";
import { platform } from "../../platform/platform";
import { DatabaseService } from "../../store/database";

const CHECK_INTERVAL_MS = 1000;

export class DatabaseVersionMonitor {
  private stopTimer: (() => void) | null = null;
  private lastKnownVersion: number | null = null;

  start(): void {
    if (this.isActive()) return void logger.warn("DatabaseVersionMonitor: Already monitoring");
    const database = DatabaseService.getInstance();
    if (!database.isOpen()) {
      return void logger.warn("DatabaseVersionMonitor: No database is open");
    }
    try {
      this.lastKnownVersion = database.getCurrentVersion();
    } catch (error) {
      return void logger.error("DatabaseVersionMonitor: The version can't be read", error);
    }
    this.stopTimer = platform().clock.every(CHECK_INTERVAL_MS, () => this.checkVersionChange());
  }

  checkVersionChange(): void {
    const database = DatabaseService.getInstance();
    if (!database.isOpen()) return this.stop();
    try {
      const currentVersion = database.getCurrentVersion();
      if (currentVersion === this.lastKnownVersion) return;
      this.lastKnownVersion = currentVersion;
      const timestamp = isoNow();
      EventBroadcaster.getInstance().broadcast(BackgroundEvent.DB_VERSION_CHANGED, {
        timestamp,
        currentVersion,
      });
    } catch (error) {
      logger.error("DatabaseVersionMonitor: The version can't be read", error);
    }
  }

  stop(): void {
    this.stopTimer?.();
    this.stopTimer = null;
    this.lastKnownVersion = null;
  }

  isActive(): boolean {
    return this.stopTimer !== null;
  }
}
