/** Brings a vault back from Google Drive to a computer that has none. */
import { NET_WORTH_WELCOME_TOUR_ID } from "../../../common/tours";
import { ConfigService } from "../../app/config";
import { auditLog } from "../../app/log";
import { answerOr, readableMessageOf } from "../../app/refusal";
import type { Feature } from "../../app/requests";
import { readSignInRequest } from "../email-sign-in-request";
import { abandonNewVaultForRestore } from "./abandon-vault";
import { clearRestoreSession, signInForRestore } from "./restore-session";
import { discoverVaults } from "./vault-search";
import { SOMETHING_WENT_WRONG, unlockWithMasterPassword } from "./vault-unlock";

const failure = (error = SOMETHING_WENT_WRONG) => ({ success: false as const, error });
const failed = (error: unknown) => failure(readableMessageOf(error));

export const restore = {
  requests: {
    onboarding: {
      restoreEmailSignIn(request) {
        const asked = readSignInRequest(request);
        if ("error" in asked) return failure(asked.error);
        return signInForRestore(asked.provider, asked.cancellationId);
      },

      restoreClearSession() {
        clearRestoreSession();
        return { success: true };
      },

      restoreDiscoverVaults: discoverVaults,

      restoreUnlock(request) {
        const password = typeof request === "string" ? request : request?.password;
        if (typeof password !== "string" || password === "") {
          return { ...failure("Password is required"), reason: "failed" };
        }
        return unlockWithMasterPassword(password);
      },

      abandonNewVaultForRestore(request) {
        const email = request?.email;
        // A vault whose first account isn't connected yet has none to name.
        const config = ConfigService.getInstance();
        const isBeforeAccount =
          !config.isOnboardingComplete() && config.getOnboardingStep() === "email";
        const isAbsent = email === undefined && isBeforeAccount;
        if (!isAbsent && (typeof email !== "string" || !email.trim())) {
          return failure("Email is required");
        }
        return answerOr(
          () => abandonNewVaultForRestore(email?.trim()),
          "OnboardingService: Failed to abandon new vault for restore",
          failed,
        );
      },

      /** Signing in is up to the user: the restore has opened nothing. */
      completeRestore: () =>
        answerOr(
          () => {
            const config = ConfigService.getInstance();
            // Else the login screen would ask for the password of a vault that isn't there.
            if (config.getOnboardingStep() !== "done") return failure();
            // Whoever has a vault already knows what it shows.
            config.markTourCompleted(NET_WORTH_WELCOME_TOUR_ID);
            config.markOnboardingComplete();
            auditLog("ONBOARDING", { stage: "completed" });
            return { success: true };
          },
          "OnboardingService: Failed to complete restore onboarding",
          failed,
        ),
    },
  },
} satisfies Feature;
