/** Brings a vault back from Google Drive to a computer that has none. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const restore: Feature = {
  requests: {
    onboarding: {
      restoreEmailSignIn: notBuiltYet,
      restoreClearSession: notBuiltYet,
      restoreDiscoverVaults: notBuiltYet,
      restoreUnlock: notBuiltYet,
      abandonNewVaultForRestore: notBuiltYet,
      completeRestore: notBuiltYet,
    },
  },
};
