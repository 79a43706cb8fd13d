/**
 * The one door to the vault: signs the user in with the master password or the device's own unlock,
 * signs out always by the same clean-up, and adopts a password that was changed on another computer.
 */
import type { BiometricAuthResult, BiometricType } from "../../common/records/security";
import { ConfigService } from "../app/config";
import { auditLog, logger } from "../app/log";
import { CodedFailure, codeOf, type FailureCode, messageOf } from "../app/refusal";
import { hidingVault, isAskingPageGone } from "../app/requests";
import { within } from "../app/waiting";
import {
  type AdoptPasswordResult,
  type CloudPassword,
  takeOverChangedPassword,
} from "../keys/changed-password";
import { HardwareKeyService } from "../keys/hardware-key";
import { USER_CANCELLED } from "../keys/hardware-key-client";
import {
  keyRingSettled,
  mendKeyRing,
  returnKeyToDevice,
  type WrappedKeySet,
} from "../keys/key-ring-rewrite";
import { OSKeystoreService } from "../keys/key-ring-store";
import { clearRecoverySession, getRecoverySession } from "../keys/recovery-session";
import { SecureWipeService } from "../keys/secure-memory";
import { type SessionBackupKeys, SessionManager } from "../keys/session";
import { provideSignOut } from "../keys/sign-out";
import { PAPER_LIMIT_MS, papersTakenIn } from "../keys/stay-signed-in";
import { keyOfTypedPassword } from "../keys/typed-password";
import { AppModeService } from "../notices/app-mode";
import { DatabaseService } from "../store/database";
import { EncryptionService } from "../store/encryption";
import { isSchemaMigrationError } from "../store/schema/migrations";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import type { DriveAccount } from "../sync/cloud/primary-drive";
import { VaultSyncService } from "../sync/freshness/vault-sync";
import { RELEASE_LIMIT_MS } from "../sync/lock/sync-lock";
import { KeyRingSetupService } from "./key-ring-setup";
import { signInSentenceOf } from "./sign-in-failure";

/** How long a sign-out may take over the last backup. The edit lock comes after it, papers before. */
const LAST_BACKUP_LIMIT_MS = 30_000;
export const SIGN_OUT_LIMIT_MS = PAPER_LIMIT_MS + LAST_BACKUP_LIMIT_MS + RELEASE_LIMIT_MS;

const SIGNED_OUT_MEANWHILE = "Signed out meanwhile. Please sign in again.";

const NOT_OPENED = "Invalid password";
const REASONS: { [Code in FailureCode]?: string } = {
  wrongKey: NOT_OPENED,
  vaultUnreadable: NOT_OPENED,
  vaultMissing: "Database not found - please complete onboarding",
  saltMissing: "Database configuration incomplete",
};

type WrappedKeys = Record<"dek" | "oek" | "bek", Buffer>;

export class SecurityService {
  private static instance: SecurityService | null = null;

  private readonly encryption = EncryptionService.getInstance();
  private readonly keystore = OSKeystoreService.getInstance();
  private readonly session = SessionManager.getInstance();
  private readonly wiping = SecureWipeService.getInstance();
  private signOutUnderWay: Promise<void> | null = null;
  /** How often a session was ended: a sign-in that began before the last time must not open the vault. */
  private sessionsEnded = 0;

  static getInstance(): SecurityService {
    SecurityService.instance ??= new SecurityService();
    return SecurityService.instance;
  }

  // --- signing in --------------------------------------------------------------------------------

  /** Of a failure the caller learns no more than that it didn't work. */
  async authenticate(password: string): Promise<boolean> {
    try {
      const sessionsEnded = await this.endEarlierSession();
      const { passwordKey, keys } = await this.openKeyRing(password);
      await this.completeLoginWithPDK(passwordKey, keys, sessionsEnded);
      auditLog("LOGIN", { success: true, method: "password" });
      return true;
    } catch (error) {
      this.handleAuthenticationError(error);
      const reason = "authentication_failed";
      auditLog("LOGIN", { success: false, method: "password", reason });
      // Failures that no other password would change.
      if (isSchemaMigrationError(error)) throw error;
      const sentence = signInSentenceOf(error, "password");
      if (sentence) throw new Error(sentence);
      return false;
    } finally {
      this.wiping.wipePassword(password);
    }
  }

  async authenticateWithBiometrics(reason = "sign in"): Promise<BiometricAuthResult> {
    const method = "biometric";
    if (!(await HardwareKeyService.getInstance().isAvailable())) {
      logger.debug("Biometric authentication not available");
      auditLog("LOGIN", { success: false, method, reason: "not_available" });
      return { success: false, error: "Biometric authentication not available" };
    }
    const sessionsEnded = await this.endEarlierSession();
    const { data: passwordKey, error } = await this.keystore.getPDKForLogin(reason);
    if (!passwordKey && error === USER_CANCELLED) {
      logger.debug("Biometric authentication cancelled by user");
      auditLog("LOGIN", { success: false, method, reason: "user_cancelled" });
      return { success: false, cancelled: true };
    }
    if (!passwordKey) {
      logger.error("Biometric authentication failed:", error);
      auditLog("LOGIN", { success: false, method, reason: "authentication_failed" });
      return { success: false, error };
    }
    try {
      const mended = await mendKeyRing({
        source: "device",
        forKeys: async () => Buffer.from(passwordKey),
      });
      this.wiping.wipe(mended?.passwordKey);
      const keys = mended ? fromTexts(mended.keys) : undefined;
      await this.completeLoginWithPDK(passwordKey, keys, sessionsEnded);
      const biometricType = (await this.getBiometricType()) ?? "unknown";
      auditLog("LOGIN", { success: true, method, biometricType });
      return { success: true };
    } catch (failure) {
      this.handleAuthenticationError(failure);
      if (whyNotSignedIn(failure) === NOT_OPENED) {
        logger.error("Unexpected error during biometric authentication:", failure);
      }
      const error = signInSentenceOf(failure, "device") ?? messageOf(failure);
      return { success: false, error: error || "Authentication failed" };
    } finally {
      this.wiping.wipe(passwordKey);
    }
  }

  /** The second half of both roads. Wipes the password key in every outcome. */
  async completeLoginWithPDK(
    pdk: Buffer,
    known?: WrappedKeys,
    sessionsEnded = this.sessionsEnded,
  ): Promise<void> {
    const owned: Buffer[] = [pdk];
    const unwrap = (wrapped: Buffer) => {
      owned.push(wrapped);
      const key = this.encryption.decryptEscrowKey(wrapped, pdk);
      owned.push(key);
      return key;
    };
    try {
      const wrapped = known ?? (await this.readKeyRing());
      const dek = unwrap(wrapped.dek);
      const oek = unwrap(wrapped.oek);
      const bek = unwrap(wrapped.bek);
      if (sessionsEnded !== this.sessionsEnded) throw new Error(SIGNED_OUT_MEANWHILE);
      await this.openDatabaseAndCreateSession(dek, oek, bek, wrapped.bek);
      returnKeyToDevice(Buffer.from(pdk));
      logger.debug("🔐 Authentication successful");
      logger.debug("SecurityService: DEK, OEK, BEK, EBK stored in session");
    } catch (error) {
      if (codeOf(error) !== "wrongKey") throw error;
      throw new CodedFailure("wrongKey", "Invalid password. Please try again.");
    } finally {
      this.wiping.wipeMultiple(...owned);
    }
  }

  async isBiometricAvailable(): Promise<boolean> {
    try {
      return await HardwareKeyService.getInstance().isAvailable();
    } catch (error) {
      logger.error("Error checking biometric availability:", error);
      return false;
    }
  }

  async getBiometricType(): Promise<BiometricType> {
    try {
      return await HardwareKeyService.getInstance().getBiometricType();
    } catch (error) {
      logger.error("Error checking biometric type:", error);
      return null;
    }
  }

  /**
   * A session that timed out still holds the vault open, one being signed out or updated does for a
   * while, and so does a password reset whose window has gone. Answers `sessionsEnded` as it is when whatever comes
   * next begins.
   */
  async endEarlierSession(): Promise<number> {
    const update = VaultSyncService.getInstance().updateEnded();
    if (update) await update;
    while (this.signOutUnderWay) await this.signOutUnderWay.catch(() => {});
    const { session } = this;
    if (getRecoverySession()) await this.performCleanup({ releaseLock: true });
    if (session.getCurrentSessionToken() && session.checkSessionTimeout()) {
      await this.performCleanup({ releaseLock: false });
    }
    return this.sessionsEnded;
  }

  private async openKeyRing(password: string): Promise<{ passwordKey: Buffer; keys: WrappedKeys }> {
    const mended = await mendKeyRing({
      source: "password",
      forKeys: ({ salt, dek }) => keyOfTypedPassword(password, salt, Buffer.from(dek, "base64")),
    });
    if (mended) return { passwordKey: mended.passwordKey, keys: fromTexts(mended.keys) };
    const salt = ConfigService.getInstance().getSalt();
    if (!salt) throw new CodedFailure("saltMissing", "Database salt not found in configuration");
    const keys = await this.readKeyRing();
    return { passwordKey: await keyOfTypedPassword(password, salt, keys.dek), keys };
  }

  private async readKeyRing(): Promise<WrappedKeys> {
    const { dek, oek, bek } = await this.keystore.getKeyRing();
    if (!dek || !oek || !bek) {
      throw new Error("Failed to retrieve keys. Please contact support.");
    }
    return { dek, oek, bek };
  }

  /** The schema is brought up to date later, once it is known that this computer may change it. */
  private async openDatabaseAndCreateSession(
    dek: Buffer,
    oek: Buffer,
    bek: Buffer,
    ebk: Buffer,
  ): Promise<void> {
    await DatabaseService.getInstance().openDatabase(dek, undefined, { deferSchema: true });
    try {
      // The page that came after it shows the login screen, and nobody may be signed in behind that.
      if (isAskingPageGone()) throw new Error("The window was loaded anew meanwhile.");
      this.session.createSession();
      this.session.setDatabaseKey(dek);
      this.session.setOAuthKey(oek);
      this.session.setBackupKeys(bek, ebk);
    } catch (error) {
      this.clearSession("Session cleared: the sign-in could not be finished");
      throw error;
    }
  }

  private handleAuthenticationError(error: unknown): void {
    logger.error("Authentication error:", error);
    const reason = whyNotSignedIn(error);
    if (reason) logger.error(`Authentication failed: ${reason}`);
  }

  // --- signing out -------------------------------------------------------------------------------

  async logout(): Promise<void> {
    auditLog("LOGOUT", { reason: "user_initiated" });
    await this.performCleanup({ releaseLock: true });
  }

  /**
   * Ends the session and closes the vault. With `releaseLock` it first lets the last backup finish
   * and gives the edit lock back; without, nothing waits, so it also serves a process about to die.
   */
  performCleanup({ releaseLock }: { releaseLock?: boolean } = {}): Promise<void> {
    this.sessionsEnded += 1;
    getRecoverySession()?.end();
    if (releaseLock !== true) return hidingVault(() => this.cleanUpAtOnce());
    // Shared: a second one would close the vault while the first still gives the lock back by it.
    this.signOutUnderWay ??= hidingVault(() => this.cleanUpAndReleaseLock()).finally(() => {
      this.signOutUnderWay = null;
    });
    return this.signOutUnderWay;
  }

  /** Ends the session without any of the steps around it. */
  clearSession(reason?: string): void {
    try {
      this.session.clearSession(reason);
      clearRecoverySession();
    } finally {
      this.closeDatabaseIfOpen();
    }
  }

  /** No step here may wait. */
  private async cleanUpAtOnce(): Promise<void> {
    this.stopBackgroundWork();
    try {
      this.session.clearSession();
      clearRecoverySession();
      this.resetAppMode("SecurityService: Failed to reset gate caches during cleanup");
    } finally {
      this.closeDatabaseIfOpen();
    }
    logCleanup({ releaseLock: false, attemptedDriveRelease: false });
  }

  private async cleanUpAndReleaseLock(): Promise<void> {
    let attemptedDriveRelease = false;
    try {
      await papersTakenIn();
      this.stopBackgroundWork();
      const reset = getRecoverySession();
      const tasks = BackgroundTaskManager.getInstance();
      await withLimit(
        Promise.all([reset?.finished(), keyRingSettled(), tasks.finishBeforeSignOut()]),
        LAST_BACKUP_LIMIT_MS,
        "last backup",
      );
      attemptedDriveRelease = await this.giveLockBack(reset?.homeAccount ?? undefined);
    } finally {
      this.clearSession();
    }
    logCleanup({ releaseLock: true, attemptedDriveRelease });
  }

  /** Without an account it needs the vault open. Answers whether this computer had the lock. */
  async giveLockBack(account?: DriveAccount): Promise<boolean> {
    // Read before the reset forgets it. The release decides in the same moment as the reset.
    const isHeld =
      AppModeService.getInstance().getSnapshot().gates.syncLock?.ok === true ||
      getRecoverySession()?.mayHaveLock === true;
    this.resetAppMode("SecurityService: Failed to reset gate caches before lock release");
    if (isHeld) {
      const release = BackgroundTaskManager.getInstance().releaseLockAtSignOut(account);
      await withLimit(release, RELEASE_LIMIT_MS, "sync lock release");
    } else {
      logger.debug(
        "SecurityService: Skipping sync lock Drive release — this device did not hold the lock",
      );
    }
    return isHeld;
  }

  private stopBackgroundWork(): void {
    try {
      BackgroundTaskManager.getInstance().onUserLogout();
    } catch (error) {
      logger.error("SecurityService: Failed to stop background tasks during cleanup", error);
    }
  }

  private resetAppMode(failure: string): void {
    try {
      AppModeService.getInstance().reset();
    } catch (error) {
      logger.error(failure, error);
    }
  }

  private closeDatabaseIfOpen(): void {
    try {
      const database = DatabaseService.getInstance();
      if (database.isOpen()) database.close();
    } catch (error) {
      logger.error("SecurityService: Failed to close database during cleanup", error);
    }
  }

  // --- the session -------------------------------------------------------------------------------

  /** A session exists and has not timed out. */
  isAuthenticated(): boolean {
    return this.session.isSessionActive();
  }

  /** The session still exists while the last backup goes out, but nobody may take it up again. */
  isSigningOut(): boolean {
    return this.signOutUnderWay !== null;
  }

  updateLastActivity(): void {
    this.session.updateLastActivity();
  }

  checkSessionTimeout(graceSeconds?: number): boolean {
    return this.session.checkSessionTimeout(graceSeconds);
  }

  getSessionTimeout(): number {
    return this.session.getSessionTimeout();
  }

  setSessionTimeout(seconds: number): void {
    this.session.setSessionTimeout(seconds);
  }

  /** A fresh copy, which the caller wipes; readable until the session is cleared. */
  getCurrentDatabaseKey(): Buffer | null {
    return this.session.getDatabaseKey();
  }

  /** Fresh copies, which the caller wipes; readable until the session is cleared. */
  getBackupKeys(): SessionBackupKeys {
    return this.session.getBackupKeys();
  }

  // --- the master password -----------------------------------------------------------------------

  /** Makes the keys and the database of a new vault, and signs in to it. */
  completeOnboarding(password: string): Promise<boolean> {
    return KeyRingSetupService.getInstance().completeOnboarding(password);
  }

  /** Takes over a master password that was changed on another computer. */
  updatePasswordFromCloud(change: CloudPassword): Promise<AdoptPasswordResult> {
    return takeOverChangedPassword(change);
  }
}

function logCleanup(details: { releaseLock: boolean; attemptedDriveRelease: boolean }): void {
  logger.debug(
    "Cleanup completed: background tasks stopped, sync lock handled, sensitive memory cleared, database closed",
    details,
  );
}

/** Goes on after the limit; what was waited for may still finish behind it. Never rejects. */
async function withLimit(work: Promise<unknown>, limitMs: number, name: string): Promise<void> {
  const done = work.catch((error) =>
    logger.error(`SecurityService: ${name} failed during cleanup`, error),
  );
  if (await within(limitMs, done)) return;
  logger.warn(`SecurityService: ${name} timed out after ${limitMs}ms — continuing cleanup`);
}

function fromTexts({ dek, oek, bek }: WrappedKeySet): WrappedKeys {
  const bytes = (text: string) => Buffer.from(text, "base64");
  return { dek: bytes(dek), oek: bytes(oek), bek: bytes(bek) };
}

/** For the log. */
function whyNotSignedIn(error: unknown): string | undefined {
  const code = codeOf(error);
  return code && REASONS[code];
}

provideSignOut(() => SecurityService.getInstance());
