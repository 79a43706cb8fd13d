/**
 * Makes the whole key ring and the empty database of a new vault in one go, and undoes all of it
 * when any step fails.
 */
import { AnalyticsService } from "../app/analytics";
import { ConfigService } from "../app/config";
import { logger } from "../app/log";
import { messageOf } from "../app/refusal";
import { isAskingPageGone } from "../app/requests";
import { forgetSpareName } from "../keys/key-ring-name";
import { OSKeystoreService } from "../keys/key-ring-store";
import { SecureWipeService } from "../keys/secure-memory";
import { SessionManager } from "../keys/session";
import { DatabaseService } from "../store/database";
import { EncryptionService } from "../store/encryption";
import {
  isPlaceFree,
  markVaultAsUnfinished,
  removeMark,
  removeUnfinishedVault,
} from "./unfinished-vault";

export class KeyRingSetupService {
  private static instance: KeyRingSetupService | null = null;

  private readonly encryption = EncryptionService.getInstance();
  private readonly wiping = SecureWipeService.getInstance();

  static getInstance(): KeyRingSetupService {
    KeyRingSetupService.instance ??= new KeyRingSetupService();
    return KeyRingSetupService.instance;
  }

  /** True when keys, database and session stand; false after a failure, with everything undone. */
  async completeOnboarding(password: string): Promise<boolean> {
    const keys: Buffer[] = [];
    const own = <Key extends Buffer>(key: Key): Key => {
      keys.push(key);
      return key;
    };
    let isOurs = false;
    try {
      removeUnfinishedVault();
      const salt = this.encryption.generateSalt();
      const dek = own(this.encryption.generateDatabaseEncryptionKey());
      isOurs = isPlaceFree();
      if (isOurs) markVaultAsUnfinished();
      await DatabaseService.getInstance().createDatabase(dek);

      const pdk = own(await this.encryption.derivePasswordKey(password, salt));
      const oek = own(this.encryption.generateOAuthEncryptionKey());
      const bek = own(this.encryption.generateRandomKey());
      const ebk = own(this.encryption.createEscrowKey(bek, pdk));
      const stored = await storeKeyRing(pdk, {
        dek: own(this.encryption.createEscrowKey(dek, pdk)),
        oek: own(this.encryption.createEscrowKey(oek, pdk)),
        ebk,
      });
      if (!isWhole(stored)) throw new Error("OS keystore storage failed");
      // The device may have kept the user waiting until everything was closed. And a page that was
      // loaded anew asks for the password again.
      if (!DatabaseService.getInstance().isOpen() || isAskingPageGone())
        throw new Error("Signed out meanwhile");
      ConfigService.getInstance().setSalt(salt);

      const session = SessionManager.getInstance();
      session.createSession();
      session.setDatabaseKey(dek);
      session.setOAuthKey(oek);
      session.setBackupKeys(bek, ebk);
      logger.info("🔐 Onboarding completed successfully with key ring architecture");
      logger.info(
        "🔐 Session created with DEK, OAuth key, BEK, and EBK for subsequent onboarding steps",
      );
      return true;
    } catch (error) {
      logger.error("Failed to complete onboarding:", error);
      AnalyticsService.getInstance().track("onboarding_create_password_failed", {
        error: messageOf(error),
      });
      // What was there before this attempt, or belongs to another one, stays.
      if (isOurs) await this.resetOnboardingData();
      return false;
    } finally {
      this.wiping.wipeMultiple(...keys);
      this.wiping.wipePassword(password);
    }
  }

  /** Throws the vault away that was just made. Never fails. */
  async resetOnboardingData(): Promise<void> {
    try {
      logger.debug("🧹 Resetting onboarding data...");
      SessionManager.getInstance().clearSession();
      DatabaseService.getInstance().deleteDatabase();
      // A file that could not be deleted stays marked, so that the next attempt gets rid of it.
      if (isPlaceFree()) removeMark();
      // Left there, they would pass for those of a vault that may come back.
      await OSKeystoreService.getInstance().deleteNewInstallKeyRing();
      forgetSpareName();
      ConfigService.getInstance().resetOnboarding();
      logger.debug("✅ Onboarding reset completed");
    } catch (error) {
      logger.error("❌ Failed to reset onboarding data:", error);
    }
  }
}

/** Every store is tried, so that the log tells all that the system refuses. */
export async function storeKeyRing(
  pdk: Buffer,
  wrapped: { dek: Buffer; oek: Buffer; ebk: Buffer },
) {
  const keystore = OSKeystoreService.getInstance();
  // Left by an earlier vault, it would be taken for this one's.
  await keystore.deleteRewriteNote();
  const stored = {
    pdkStored: await keystore.storePDK(pdk),
    encryptedDEKStored: await keystore.storeEncryptedDEK(wrapped.dek),
    encryptedOAuthKeyStored: await keystore.storeEncryptedOAuthKey(wrapped.oek),
    encryptedBEKStored: await keystore.storeEncryptedBEK(wrapped.ebk),
  };
  if (!isWhole(stored)) logger.error("Failed to store keys in OS keystore", stored);
  return stored;
}

export function isWhole(stored: Awaited<ReturnType<typeof storeKeyRing>>): boolean {
  return Object.values(stored).every(Boolean);
}
