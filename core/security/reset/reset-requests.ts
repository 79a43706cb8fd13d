/** A new master password for somebody who has forgotten theirs. */
import type { CommandResult } from "../../../common/records/results";
import { answerOr, readableMessageOf } from "../../app/refusal";
import type { Feature } from "../../app/requests";
import { getRecoverySessionKeys } from "../../keys/recovery-session";
import { DatabaseBackupService } from "../../sync/backup/database-backup";
import { SecurityService } from "../security-service";
import { verifyEmailOwnership } from "./account-proof";
import { validateRecoveryKeysAndFetchEmail } from "./device-check";
import { commitPasswordReset, resetPassword, retryPasswordResetUpload } from "./new-password";
import { acquireSyncLock } from "./reset-lock";

export const passwordReset = {
  requests: {
    security: {
      validateRecoveryKeysAndFetchEmail,
      verifyEmailOwnership: (request?: { cancellationId?: string }) =>
        verifyEmailOwnership(request?.cancellationId),
      acquireSyncLock,
      resetPassword: async (password) => ({
        passwordReset: await resetPassword(password),
        cloudBackup: null,
      }),
      commitPasswordReset: async () => ({ passwordReset: await commitPasswordReset() }),
      retryPasswordResetUpload,
      cleanupPasswordResetSession: () =>
        answerOr(
          async (): Promise<CommandResult> => {
            await SecurityService.getInstance().endEarlierSession();
            return { success: true };
          },
          "Error cleaning up password reset session:",
          (error) => ({ success: false, error: readableMessageOf(error) ?? "Unknown error" }),
        ),
      /** Its keys alone can't go: the edit lock would be left with nobody, and the vault open. */
      async clearRecoverySession() {
        await SecurityService.getInstance().endEarlierSession();
        return true;
      },
    },
  },
  start: () => DatabaseBackupService.getInstance().useRecoverySession(getRecoverySessionKeys),
} satisfies Feature;
