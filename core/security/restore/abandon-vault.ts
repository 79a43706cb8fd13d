/** Throws a vault away that was only just made, because the user's own one turned up in Google Drive. */
import type { CommandResult } from "../../../common/records/results";
import { ConfigService } from "../../app/config";
import { logger } from "../../app/log";
import { SERVICE_ACCESS_TOKEN, TokenStorage } from "../../data-service/token-storage";
import { forgetSpareName, ringName, withRing } from "../../keys/key-ring-name";
import { OSKeystoreService } from "../../keys/key-ring-store";
import { DatabaseService } from "../../store/database";
import { SecurityService } from "../security-service";
import {
  isPlaceFree,
  keepFinishedVault,
  markVaultAsUnfinished,
  oneVaultAtATime,
  removeMark,
  removeUnfinishedVault,
} from "../unfinished-vault";
import { SOMETHING_WENT_WRONG } from "./vault-unlock";

/** `email` is the account that the vault was signed in with, if it was. */
export function abandonNewVaultForRestore(email?: string): Promise<CommandResult> {
  return oneVaultAtATime(async () => {
    const config = ConfigService.getInstance();
    const refusal = { success: false as const, error: SOMETHING_WENT_WRONG };
    if (config.isOnboardingComplete()) return refusal;
    // Nothing was made here, or it was given up before. What lies there else is an older vault.
    if (!config.isPasswordSetupComplete()) {
      removeUnfinishedVault();
      return { success: true };
    }
    const ring = ringName();
    try {
      markVaultAsUnfinished(DatabaseService.getInstance().getFileIdentity());
      config.nowOrNever(() => config.resetOnboarding());
    } catch (error) {
      logger.error("OnboardingService: Failed to abandon new vault for restore", error);
      keepFinishedVault();
      return refusal;
    }
    await removeRest(email, ring);
    return { success: true };
  });
}

/** Nobody comes back to this vault now, so a step that fails keeps nobody from restoring theirs. */
async function removeRest(email: string | undefined, ring: string): Promise<void> {
  const database = DatabaseService.getInstance();
  const keystore = OSKeystoreService.getInstance();
  const steps = [
    () => SecurityService.getInstance().performCleanup(),
    () => database.imagesEnded(),
    () => database.deleteDatabase(),
    // A file that could not be deleted stays marked, so that the next attempt gets rid of it.
    () => isPlaceFree() && removeMark(),
    () => email && keystore.deleteEncryptedOAuthData(email),
    () => TokenStorage.getInstance().deleteToken(SERVICE_ACCESS_TOKEN),
    () => withRing(ring, () => keystore.deleteNewInstallKeyRing()),
    forgetSpareName,
  ];
  for (const step of steps) {
    try {
      await step();
    } catch (error) {
      logger.error("OnboardingService: Something of an abandoned vault is left", error);
    }
  }
}
