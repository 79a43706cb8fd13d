/**
 * The one list of everything that the window can ask for and who answers it. A group is put in
 * service by its line here; two services can share a group. Until a service exists, its line says
 * `notBuiltYet`.
 */
import {
  analyticsRequests,
  appRequests,
  linkRequests,
  logRequests,
  tourRequests,
  windowRequests,
} from "./app/app-requests";
import { notBuiltYet, RequestRegistry } from "./app/requests";
import { onboardingRequests } from "./security/onboarding-requests";
import { securityRequests } from "./security/security-requests";
import { DatabaseService } from "./store/database";
import { AppModeService, checkWriteAllowed, pushModeChanges } from "./sync/app-mode";
import { backupRequests } from "./sync/backup/backup-requests";
import { emailRequests } from "./sync/google/email-requests";
import { accountRequests, appModeRequests, notificationRequests } from "./sync/sync-requests";

/** Once per process, before the first window opens. */
export function registerAllRequests(): RequestRegistry {
  const requests = new RequestRegistry({
    checkWriteAllowed,
    blockingGate: () => AppModeService.getInstance().getSnapshot().primaryBlockingGate,
  });

  requests.add("file", notBuiltYet);
  requests.add("onboarding", onboardingRequests);
  requests.add("onboarding", {
    restoreEmailSignIn: notBuiltYet,
    restoreClearSession: notBuiltYet,
    restoreDiscoverVaults: notBuiltYet,
    restoreUnlock: notBuiltYet,
    abandonNewVaultForRestore: notBuiltYet,
    completeRestore: notBuiltYet,
  });
  requests.add("tours", tourRequests);
  requests.add("security", securityRequests);
  requests.add("security", {
    validateRecoveryKeysAndFetchEmail: notBuiltYet,
    verifyEmailOwnership: notBuiltYet,
    acquireSyncLock: notBuiltYet,
    resetPassword: notBuiltYet,
    commitPasswordReset: notBuiltYet,
    retryPasswordResetUpload: notBuiltYet,
    cleanupPasswordResetSession: notBuiltYet,
    clearRecoverySession: notBuiltYet,
  });
  requests.add("email", emailRequests);
  requests.add("mutualFunds", notBuiltYet);
  requests.add("netWorth", notBuiltYet);
  requests.add("account", accountRequests);
  requests.add("appMode", appModeRequests);
  requests.add("background", notificationRequests);
  requests.add("background", linkRequests);
  requests.add("family", notBuiltYet);
  requests.add("backup", backupRequests);
  requests.add("portal", notBuiltYet);
  requests.add("epf", notBuiltYet);
  requests.add("ppf", notBuiltYet);
  requests.add("nps", notBuiltYet);
  requests.add("demat", notBuiltYet);
  requests.add("credentials", notBuiltYet);
  requests.add("notes", notBuiltYet);
  requests.add("insurance", notBuiltYet);
  requests.add("liabilities", notBuiltYet);
  requests.add("deposits", notBuiltYet);
  requests.add("realEstate", notBuiltYet);
  requests.add("otherAssets", notBuiltYet);
  requests.add("document", notBuiltYet);
  requests.add("documentFolder", notBuiltYet);
  requests.add("update", notBuiltYet);
  requests.add("app", appRequests);
  requests.add("app", {
    getDbSchemaVersion: () => DatabaseService.getInstance().getDbSchemaVersion(),
  });
  requests.add("support", notBuiltYet);
  requests.add("analytics", analyticsRequests);
  requests.add("window", windowRequests);
  requests.add("logger", logRequests);

  requests.open();
  pushModeChanges();
  return requests;
}
