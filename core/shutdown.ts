/** The one clean-up at the end of the process: nothing ends it with the vault open. */
import { logger } from "./app/log";
import { requestsEnded, untilAnswered } from "./app/unanswered";
import { platform } from "./platform/platform";
import { SecurityService, SIGN_OUT_LIMIT_MS } from "./security/security-service";
import { DatabaseService } from "./store/database";
import { BackgroundTaskManager } from "./sync/background-task-manager";
import { RELEASE_LIMIT_MS } from "./sync/lock/sync-lock";

/** Within this time an application that was asked to end has ended, its window included. */
export const LONGEST_END_MS = SIGN_OUT_LIMIT_MS + RELEASE_LIMIT_MS + 10_000;

/** The window saves what was just typed when it hears of the end: it is done when it asks no more. */
const LAST_REQUESTS_QUIET_MS = 100;
const LAST_REQUESTS_LIMIT_MS = 2000;

let running: Promise<void> | null = null;
let done = false;

export function wasCleanedUp(): boolean {
  return done;
}

/** Whoever asks first starts it; everybody else waits for the same one. Never rejects. */
export async function performShutdownCleanup(options: { releaseLock: boolean }): Promise<void> {
  if (done) return;
  running ??= cleanUp(options).finally(() => {
    done = true;
  });
  await running;
}

async function cleanUp({ releaseLock }: { releaseLock: boolean }): Promise<void> {
  try {
    if (releaseLock) {
      announceQuit();
      await requestsEnded(LAST_REQUESTS_QUIET_MS, LAST_REQUESTS_LIMIT_MS);
    }
    await SecurityService.getInstance().performCleanup({ releaseLock });
    if (releaseLock) {
      const tasks = BackgroundTaskManager.getInstance();
      await Promise.all([tasks.waitForLockClaim(), tasks.waitForLastBackup()]);
      // The end of the process would tear their thread out of the database.
      await DatabaseService.getInstance().imagesEnded();
    }
    logger.debug("Cleanup completed on app exit");
  } catch (error) {
    logger.error("Failed to perform cleanup on app exit:", error);
  }
}

function announceQuit(): void {
  // At a terminal nothing else shows that the last backup may take a while.
  console.log("Zelvanti is closing …");
  try {
    const window =
      BackgroundTaskManager.getInstance().getMainWindow() ?? platform().windows.all()[0];
    // A busy page hears it late, and only then sends what was typed.
    void untilAnswered(async () => window?.push("preparing-to-quit", {}));
  } catch (error) {
    logger.error("Failed to notify renderer of preparing-to-quit:", error);
  }
}

/** After an error that nothing caught: what can be done at once, without giving the edit lock away. */
export function startCrashCleanup(): void {
  try {
    SecurityService.getInstance()
      .performCleanup({ releaseLock: false })
      .catch((error) => logger.error("Cleanup failed during crash:", error));
  } catch (error) {
    logger.error("Cleanup failed during crash:", error);
  }
}
