/** How long somebody waits for the answer to a new master password, whatever the vault holds. */
import { ConfigService } from "../../core/app/config";
import { OSKeystoreService } from "../../core/keys/key-ring-store";
import { getRecoverySession } from "../../core/keys/recovery-session";
import { OnboardingService } from "../../core/security/onboarding-service";
import { passwordReset } from "../../core/security/reset/reset-requests";
import { SecurityService } from "../../core/security/security-service";
import { useTestComputer } from "../../core/security/test-computer";
import { DatabaseService } from "../../core/store/database";
import { EmailRepository } from "../../core/store/email-accounts";
import { EncryptionService } from "../../core/store/encryption";
import { BackgroundTaskManager } from "../../core/sync/background-task-manager";
import { EmailSignInService } from "../../core/sync/google/email-sign-in";
import { startGoogleDouble } from "../../standins/google/google-double";
import { compare, type Measurement } from "../measurement";
import { fill } from "./store";

/**
 * Compares setting a new master password on a vault of 100,000 transactions with deriving one
 * password key. A vault is first set up, signed in against a Google double and filled. The reset's
 * steps then run in order, namely recovery keys, ownership of the address and the edit lock, and
 * stay outside the comparison. Only the final step is repeated in it.
 */
const OWNER = "asha@example.com";
const PASSWORD = "Mango-Lassi-2031";
const TRANSACTIONS = 100_000;

export async function measure(): Promise<Measurement[]> {
  const google = await startGoogleDouble();
  // The double's settings have to be in the environment before the services below are first asked
  // to reach Google.
  Object.assign(process.env, google.settings());
  const signInForIdentity = async () => ({ success: true as const, email: OWNER });
  // Overwrites the method on the shared instance, so whoever asks that instance for an identity
  // gets OWNER at once, with no browser involved.
  Object.assign(EmailSignInService.getInstance(), { signInForIdentity });
  const { security: reset } = passwordReset.requests;
  passwordReset.start();
  useTestComputer();
  await OnboardingService.getInstance().setupMasterPassword(PASSWORD);
  new EmailRepository().createMasterEmail(OWNER, "Asha Sharma", "gmail");
  await OSKeystoreService.getInstance().storeEncryptedOAuthData(OWNER, google.tokensFor(OWNER));
  fill(DatabaseService.getInstance().getDatabase(), TRANSACTIONS);
  BackgroundTaskManager.getInstance().onAppStartup();
  await SecurityService.getInstance().performCleanup();

  await reset.validateRecoveryKeysAndFetchEmail();
  await reset.verifyEmailOwnership();
  const lock = await reset.acquireSyncLock();
  // Without the lock there is nothing to measure, so the run stops here with the reason.
  if (!lock.ready) throw new Error(`No edit lock: ${lock.reason}`);
  const encryption = EncryptionService.getInstance();
  const salt = ConfigService.getInstance().getSalt() as string;
  const ratio = await compare(
    async () => {
      // The new password equals the old one, so every round starts from the same state and derives
      // from the same input as the floor. A refusal has to throw, or a quick failure would pass
      // for a quick reset.
      const { passwordReset: answer } = await reset.resetPassword(PASSWORD);
      if (!answer.success) throw new Error(answer.message);
    },
    async () => void (await encryption.derivePasswordKey(PASSWORD, salt)),
    // The upload goes on behind the answer.
    () => getRecoverySession()?.newPassword?.upload,
  );
  await reset.cleanupPasswordResetSession();
  await google.close();
  return [{ name: "new password for 100,000 transactions / one key", ratio, aim: 1.5 }];
}
