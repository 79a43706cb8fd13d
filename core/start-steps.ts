/**
 * What has to be done before the first window opens, in this order. A step that fails ends the
 * start. Work that a domain needs done at every start gets a line here.
 */
import { AnalyticsService } from "./app/analytics";
import { ConfigService } from "./app/config";
import { logger } from "./app/log";
import { PathManager } from "./app/paths";
import { platform } from "./platform/platform";
import { keepFinishedVault } from "./security/unfinished-vault";
import { BackupFileManager } from "./sync/backup/backup-files";
import { AutoUpdateService } from "./updates/auto-update-service";

export const startSteps: readonly (() => void | Promise<void>)[] = [
  () => AutoUpdateService.getInstance().initialize(),
  prepareFolders,
  () => BackupFileManager.getInstance().cleanupBackupsDirectory(),
  keepFinishedVault,
  reportLaunch,
  noteFirstSetUp,
];

function prepareFolders(): void {
  logger.debug("User data path:", PathManager.getInstance().getUserDataPath());
  PathManager.getInstance().ensureDirectories();
}

function reportLaunch(): void {
  const { osName, architecture, version } = platform().application;
  const properties = { platform: osName, arch: architecture, version };
  AnalyticsService.getInstance().track("app_launch", properties);
}

function noteFirstSetUp(): void {
  const isComplete = ConfigService.getInstance().isOnboardingComplete();
  logger.debug("Onboarding status:", isComplete ? "Complete" : "Incomplete");
  logger.debug("App initialization complete - database will be initialized after authentication");
}
