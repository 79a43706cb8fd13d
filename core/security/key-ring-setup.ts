/**
 * Makes the whole key ring and the empty database of a new vault in one go, and undoes all of it
 * when any step fails. A mark beside the database tells a creation that was interrupted from a vault
 * in use: only the former may ever be deleted.
 */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { AnalyticsService } from "../app/analytics";
import { writeFileAtomic } from "../app/atomic-write";
import { ConfigService } from "../app/config";
import { logger } from "../app/log";
import { isAskingPageGone } from "../app/requests";
import { DatabaseService } from "../store/database";
import { EncryptionService } from "../store/encryption";
import { OSKeystoreService } from "./key-ring-store";
import { SecureWipeService } from "./secure-memory";
import { SessionManager } from "./session";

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
      await this.storeKeys(pdk, {
        dek: own(this.encryption.createEscrowKey(dek, pdk)),
        oek: own(this.encryption.createEscrowKey(oek, pdk)),
        ebk,
      });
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
        error: error instanceof Error ? error.message : String(error),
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
      ConfigService.getInstance().resetOnboarding();
      logger.debug("✅ Onboarding reset completed");
    } catch (error) {
      logger.error("❌ Failed to reset onboarding data:", error);
    }
  }

  /** Every store is tried, so that the log tells all that the system refuses. */
  private async storeKeys(
    pdk: Buffer,
    wrapped: { dek: Buffer; oek: Buffer; ebk: Buffer },
  ): Promise<void> {
    const keystore = OSKeystoreService.getInstance();
    // Left by an earlier vault, it would be taken for this one's.
    await keystore.deleteRewriteNote();
    const stored = {
      pdkStored: await keystore.storePDK(pdk),
      encryptedDEKStored: await keystore.storeEncryptedDEK(wrapped.dek),
      encryptedOAuthKeyStored: await keystore.storeEncryptedOAuthKey(wrapped.oek),
      encryptedBEKStored: await keystore.storeEncryptedBEK(wrapped.ebk),
    };
    if (Object.values(stored).every(Boolean)) return;
    logger.error("Failed to store keys in OS keystore", stored);
    throw new Error("OS keystore storage failed");
  }
}

// --- the mark of an unfinished vault -------------------------------------------------------------

function databasePath(): string {
  return DatabaseService.getInstance().getDatabasePath();
}

function markPath(): string {
  return `${databasePath()}.unfinished`;
}

function isPlaceFree(): boolean {
  return !DatabaseService.getInstance().isOpen() && !existsSync(databasePath());
}

function markVaultAsUnfinished(): void {
  writeFileAtomic(
    markPath(),
    "This vault is being created. Without a password set up, it may go.\n",
  );
}

function removeMark(): void {
  rmSync(markPath(), { force: true });
}

/** At every start and when a set-up ends: once the password is set up, the vault is in use. */
export function keepFinishedVault(): void {
  try {
    if (ConfigService.getInstance().isPasswordSetupComplete()) removeMark();
  } catch (error) {
    logger.warn(
      "The mark of an unfinished vault could not be removed, the next start tries",
      error,
    );
  }
}

/** Deletes what an interrupted creation left, and nothing else. */
function removeUnfinishedVault(): void {
  const database = DatabaseService.getInstance();
  if (database.isOpen() || !existsSync(markPath())) return;
  if (ConfigService.getInstance().isPasswordSetupComplete() || !saysNoPassword()) return;
  logger.info("Removing a vault whose creation was interrupted");
  database.deleteDatabaseFilesIfExist(databasePath());
}

/** The file itself has to say it: a damaged or unreadable one may only have lost the password. */
function saysNoPassword(): boolean {
  const path = ConfigService.getInstance().getConfigPath();
  if (existsSync(`${path}.bad`)) return false;
  if (!existsSync(path)) return true;
  try {
    return JSON.parse(readFileSync(path, "utf8")).onboarding.passwordSetup === false;
  } catch {
    return false;
  }
}
