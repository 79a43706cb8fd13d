/** A new master password for somebody who has forgotten theirs. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const passwordReset: Feature = {
  requests: {
    security: {
      validateRecoveryKeysAndFetchEmail: notBuiltYet,
      verifyEmailOwnership: notBuiltYet,
      acquireSyncLock: notBuiltYet,
      resetPassword: notBuiltYet,
      commitPasswordReset: notBuiltYet,
      retryPasswordResetUpload: notBuiltYet,
      cleanupPasswordResetSession: notBuiltYet,
      clearRecoverySession: notBuiltYet,
    },
  },
};
