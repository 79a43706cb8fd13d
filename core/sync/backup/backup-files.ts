/** The local folder of backup images: its paths, and the clean-up of what a crash left there. */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { LOCAL_BUFFER_FILENAME, LOCAL_DB_FILENAME } from "../../../common/cloud-objects";
import { logger } from "../../app/log";
import { PathManager } from "../../app/paths";

/**
 * A write in progress: "name.tmp", or "name.tmp-<ms>" where two writes may meet. One of a database
 * has its logs beside it.
 */
const TEMPORARY_FILE = /\.tmp(-\d+)?(-(wal|shm|journal))?$/;

export class BackupFileManager {
  private static instance: BackupFileManager | null = null;

  static getInstance(): BackupFileManager {
    BackupFileManager.instance ??= new BackupFileManager();
    return BackupFileManager.instance;
  }

  getBackupsRoot(): string {
    return PathManager.getInstance().getBackupsRoot();
  }

  getBufferBackupPath(): string {
    return join(this.getBackupsRoot(), LOCAL_BUFFER_FILENAME);
  }

  bufferBackupExists(): boolean {
    return existsSync(this.getBufferBackupPath());
  }

  getDbBackupPath(): string {
    return join(this.getBackupsRoot(), LOCAL_DB_FILENAME);
  }

  getDbBackupTempPath(): string {
    return `${this.getDbBackupPath()}.tmp`;
  }

  dbBackupExists(): boolean {
    return existsSync(this.getDbBackupPath());
  }

  /** Removes unfinished files and the folders of an older layout; the images stay. Never throws. */
  cleanupBackupsDirectory(): void {
    const root = this.getBackupsRoot();
    if (!existsSync(root)) return;
    let files = 0;
    let folders = 0;
    try {
      for (const entry of readdirSync(root, { withFileTypes: true })) {
        const stale = entry.isDirectory() || (entry.isFile() && TEMPORARY_FILE.test(entry.name));
        if (!stale) continue;
        try {
          rmSync(join(root, entry.name), { recursive: true });
          if (entry.isDirectory()) folders++;
          else files++;
        } catch (error) {
          logger.error("BackupFileManager: Could not remove a stale entry", entry.name, error);
        }
      }
    } catch (error) {
      logger.error("BackupFileManager: Could not list the backups folder", error);
    }
    if (files + folders > 0) {
      logger.info("BackupFileManager: Removed stale entries", { files, folders });
    }
  }
}
