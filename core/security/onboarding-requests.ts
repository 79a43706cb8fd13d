/** What the first-run wizard asks of the core on the way to a new vault. */
import type { CommandResult } from "../../common/records/results";
import { ConfigService } from "../app/config";
import { auditLog, logger } from "../app/log";
import { answerOr, messageOf, readableMessageOf } from "../app/refusal";
import type { Feature, RequestHandlers } from "../app/requests";
import { reachSessionMoment } from "../notices/session-moments";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import { readSignInRequest } from "./email-sign-in-request";
import { OnboardingService } from "./onboarding-service";

const failure = (error: string) => ({ success: false as const, error });

export const onboardingRequests: Pick<
  RequestHandlers<"onboarding">,
  | "checkStatus"
  | "getStep"
  | "getPath"
  | "setPath"
  | "setupPassword"
  | "emailSignIn"
  | "markOnboardingComplete"
> = {
  checkStatus: () =>
    answerOr(
      () => ConfigService.getInstance().isOnboardingComplete(),
      "Error checking onboarding status:",
      () => false,
    ),

  getStep: () =>
    answerOr(
      () => ConfigService.getInstance().getOnboardingStep(),
      "Error getting onboarding step:",
      () => "password",
    ),

  getPath: () =>
    answerOr(
      () => ConfigService.getInstance().getOnboardingPath(),
      "Error getting onboarding path:",
      () => null,
    ),

  setPath(path) {
    if (path !== "new" && path !== "restore" && path !== null) {
      return failure("Invalid onboarding path");
    }
    return answerOr<CommandResult>(
      () => {
        OnboardingService.getInstance().setOnboardingPath(path);
        return { success: true };
      },
      "Error setting onboarding path:",
      () => failure(path ? "Failed to save setup choice" : "Failed to clear setup choice"),
    );
  },

  setupPassword: (password) =>
    answerOr(
      () => OnboardingService.getInstance().setupMasterPassword(password),
      "Error setting up master password:",
      () => false,
    ),

  emailSignIn(request) {
    const asked = readSignInRequest(request);
    if ("error" in asked) return failure(asked.error);
    const { provider, cancellationId } = asked;
    logger.info("Starting email sign-in for provider:", provider);
    return answerOr(
      async () => {
        const onboarding = OnboardingService.getInstance();
        const result = await onboarding.signInEmailProvider(provider, cancellationId);
        // Taking the edit lock and looking for newer data go on behind the answer.
        if (result.success) void BackgroundTaskManager.getInstance().ensureAppModeReady();
        return result;
      },
      "Email sign-in failed:",
      (error) => ({ success: false, error: readableMessageOf(error) }),
    );
  },

  async markOnboardingComplete() {
    const isNoted = await answerOr(
      () => {
        ConfigService.getInstance().markOnboardingComplete();
        logger.info("Onboarding marked as complete from finish step");
        auditLog("ONBOARDING", { stage: "completed" });
        return true;
      },
      "Error marking onboarding complete:",
      () => false,
    );
    // The window goes on either way, and whatever is typed there needs its backup.
    reachSessionMoment("first-run-ended");
    BackgroundTaskManager.getInstance().startMonitoringServices();
    void startFirstBackup();
    return isNoted;
  },
};

export const onboarding: Feature = { requests: { onboarding: onboardingRequests } };

async function startFirstBackup(): Promise<void> {
  const tasks = BackgroundTaskManager.getInstance();
  try {
    // Whoever is quick comes here before the edit lock does, and nothing would be sent.
    await tasks.ensureAppModeReady({ resume: true });
    await tasks.runBackupSync({ taskPrefix: "backup-sync-onboarding", force: true });
  } catch (error) {
    logger.error("Initial cloud backup failed after onboarding (non-blocking):", error);
    auditLog("ONBOARDING", {
      stage: "initial_backup",
      success: false,
      error: messageOf(error, "Unknown error"),
    });
  }
}
