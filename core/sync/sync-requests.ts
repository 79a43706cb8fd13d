/** What the window asks about app mode and the vault's owner. */
import { logger } from "../app/log";
import type { Feature, RequestHandlers } from "../app/requests";
import { AppModeService, pushModeChanges } from "../notices/app-mode";
import { DatabaseService } from "../store/database";
import { EmailRepository } from "../store/email-accounts";
import { BackgroundTaskManager } from "./background-task-manager";
import { VaultSyncService } from "./freshness/vault-sync";

/**
 * The four asynchronous handlers turn a throw into an answer of their own kind, so the window gets
 * a refusal it can show rather than a rejected call. `getSnapshot` has no such net: what it throws
 * goes on to the caller.
 */
const appModeRequests: RequestHandlers<"appMode"> = {
  getSnapshot: () => AppModeService.getInstance().getSnapshot(),
  async ensureReady(options) {
    try {
      return { canWrite: await BackgroundTaskManager.getInstance().ensureAppModeReady(options) };
    } catch (error) {
      logger.error("Error readying app mode:", error);
      return { canWrite: false };
    }
  },
  async getDevicesStatus() {
    try {
      // The `await` matters although the value is only returned: without it a rejection would
      // leave the `try` before `catch` could turn it into an answer.
      return await BackgroundTaskManager.getInstance().getDevicesStatus();
    } catch (error) {
      logger.error("Error loading devices:", error);
      return { ok: false, reason: "failed", message: "Couldn't load devices" };
    }
  },
  async updatePasswordFromCloud(change) {
    try {
      // A request without a change or a password still goes on, as an empty text; it isn't turned
      // away here.
      const password = change?.password ?? "";
      return await BackgroundTaskManager.getInstance().updatePasswordFromCloud(password);
    } catch (error) {
      logger.error("Error taking over the new password:", error);
      const message = "Couldn't update the password on this device. Try again.";
      return { ok: false, reason: "failed", message };
    }
  },
  async applyDownloadedCloudData() {
    try {
      return await VaultSyncService.getInstance().applyStagedCloudData();
    } catch (error) {
      logger.error("Error applying downloaded data:", error);
      return { ok: false, message: "Couldn't apply the new changes right now" };
    }
  },
};

const accountRequests: RequestHandlers<"account"> = {
  /** Nobody is known by name while the vault is closed. */
  getProfile() {
    try {
      const owner = new EmailRepository().getMasterAccountEmail();
      // An owner with an empty name is shown as "User". No owner gives null, and so does a failed
      // read, so the window can't tell the two apart.
      return owner ? { name: owner.name || "User", email: owner.email } : null;
    } catch (error) {
      logger.error("Error getting account profile:", error);
      return null;
    }
  },
};

/**
 * `start` is handed over as a function and not called here; whoever starts the features decides
 * when mode changes begin to flow.
 */
export const sync: Feature = {
  requests: {
    account: accountRequests,
    appMode: appModeRequests,
    app: { getDbSchemaVersion: () => DatabaseService.getInstance().getDbSchemaVersion() },
  },
  start: pushModeChanges,
};
