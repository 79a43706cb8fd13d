/** Where every file of the core lies inside the one data folder of this user. */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { platform } from "../platform/platform";
import { deleteFile } from "../platform/rename.mjs";
import { logger } from "./log";

export class PathManager {
  private static readonly instance = new PathManager();

  static getInstance(): PathManager {
    return PathManager.instance;
  }

  getUserDataPath(): string {
    return platform().application.folders.userData;
  }

  getConfigPath(): string {
    return join(this.getUserDataPath(), "config.json");
  }

  getLogsDir(): string {
    return join(this.getUserDataPath(), "logs");
  }

  getVaultRoot(): string {
    return join(this.getUserDataPath(), "vault");
  }

  getDatabasePath(): string {
    return join(this.getVaultRoot(), "zelvanti.db");
  }

  getAuthSyncPath(): string {
    return join(this.getVaultRoot(), "tokens.json");
  }

  getBackupsRoot(): string {
    return join(this.getVaultRoot(), "backups");
  }

  getDocumentsDir(): string {
    return join(this.getVaultRoot(), "documents");
  }

  /** Files of a download or restore in progress. */
  getVaultCloudDir(): string {
    return join(this.getVaultRoot(), "cloud");
  }

  /** A downloaded database, waiting to take the live one's place. */
  getVaultCloudStagingDbPath(): string {
    return join(this.getVaultCloudDir(), "zelvanti.cloud.db");
  }

  /** The live database, moved aside while a downloaded one takes its place. */
  getVaultCloudLocalDbPath(): string {
    return join(this.getVaultCloudDir(), "zelvanti.local.db");
  }

  /** Without this folder not even the log could tell what is wrong. */
  ensureUserData(): void {
    ensureDirectory(this.getUserDataPath());
  }

  ensureDirectories(): void {
    const folders = [
      this.getVaultRoot(),
      this.getBackupsRoot(),
      this.getVaultCloudDir(),
      this.getDocumentsDir(),
      this.getLogsDir(),
    ];
    for (const folder of folders) ensureDirectory(folder);
    logger.info("PathManager: All required directories ensured");
  }

  clearVaultCloudDir(): void {
    const folder = this.getVaultCloudDir();
    if (!existsSync(folder)) return;
    try {
      for (const name of readdirSync(folder)) deleteFile(join(folder, name));
    } catch (error) {
      logger.error("PathManager: Failed to clear vault/cloud/", error);
      throw error;
    }
    logger.debug("PathManager: Cleared files in vault/cloud/");
  }
}

function ensureDirectory(folder: string): void {
  try {
    // Answers nothing when the folder is there already, and fails when a file stands in its place.
    const created = mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (created) logger.debug(`PathManager: Created directory: ${folder}`);
    // Only writing tells: access lists, locked disks and protected places don't show in its rights.
    const trial = join(folder, `trial-${process.pid}.tmp`);
    writeFileSync(trial, "");
    deleteFile(trial);
  } catch (error) {
    logger.error(`PathManager: Failed to create directory: ${folder}`, error);
    throw error;
  }
}
