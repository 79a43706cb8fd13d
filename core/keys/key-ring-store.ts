/**
 * The vault's key ring on this computer: three keys, wrapped by the password key, in the system's
 * credential store, and the password key behind the device's own unlock. Nothing else reads or
 * writes it. Also keeps each Google account's tokens, sealed under a key of that account alone.
 */
import { normalizeEmail } from "../../common/text";
import { AnalyticsService } from "../app/analytics";
import { ConfigService } from "../app/config";
import { logger } from "../app/log";
import { CodedFailure, messageOf } from "../app/refusal";
import { TokenStorage } from "../data-service/token-storage";
import { CREDENTIAL_SERVICE } from "../platform/credential-store";
import { platform } from "../platform/platform";
import { EncryptionService } from "../store/encryption";
import { HardwareKeyService } from "./hardware-key";
import { type HardwareKeyResult, USER_CANCELLED } from "./hardware-key-client";
import { nameRing, ringName, settledRingName } from "./key-ring-name";
import { mendKeyRing } from "./key-ring-rewrite";
import { getOAuthKeyFromRecoverySession } from "./recovery-session";
import { SecureWipeService } from "./secure-memory";
import { SessionManager } from "./session";

/** Stored entries are found only by these texts, and the name of the ring: never change them. */
const ENTRIES = {
  encryptedDEKName: "database-key",
  encryptedOAuthKeyName: "oauth-key",
  encryptedBEKName: "backup-key",
  encryptedPDKBlobName: "password-key",
  keyRingRewriteName: "key-ring-rewrite",
} as const;

type EntryName = keyof typeof ENTRIES;

/** The one entry that all vaults of this user share: whose password key macOS keeps, by the ring's name. */
const DEVICE_KEY_OWNER = "password-key-owner";
const NO_NAME = "the ring without a name";
const NOT_KNOWN = "not known";

/** How the log names each wrapped key. */
const KEY_LABELS = {
  encryptedDEKName: "DEK",
  encryptedOAuthKeyName: "OAuth key",
  encryptedBEKName: "BEK",
} as const;

type WrappedKeyName = keyof typeof KEY_LABELS;

/** On macOS somebody denied it, or left the keychain locked. */
const KEYS_REFUSED = "The keychain didn't give the vault's keys. Please allow it and try again.";

const CHECK_REASON = "authenticate to verify device integrity.";
const TRY_AGAIN = "Authentication failed. Please try again or use your master password.";
const HELLO_NOT_SET_UP =
  "Windows Hello is not set up. Please set up Windows Hello first or use your master password.";
const HELLO_REQUIRED =
  "Windows Hello is required to reset your password. Please set up Windows Hello (PIN or biometric) in Windows Settings > Accounts > Sign-in options. Contact support if you need assistance.";

/** What Google answers at a sign-in, with the access token's expiry as a time (milliseconds). */
export interface OAuthTokenSet {
  access_token: string;
  refresh_token?: string;
  scope?: string;
  token_type?: string;
  id_token?: string;
  expiry_date?: number;
}

export class OSKeystoreService {
  private static instance: OSKeystoreService | null = null;

  private readonly encryption = EncryptionService.getInstance();
  private readonly wiping = SecureWipeService.getInstance();

  static getInstance(): OSKeystoreService {
    OSKeystoreService.instance ??= new OSKeystoreService();
    return OSKeystoreService.instance;
  }

  getServiceName(): string {
    return CREDENTIAL_SERVICE;
  }

  // --- the password key --------------------------------------------------------------------------

  async storePDK(pdk: Uint8Array): Promise<boolean> {
    const analytics = AnalyticsService.getInstance();
    try {
      await this.noteDeviceKeyOwner(NOT_KNOWN);
      const answer = await HardwareKeyService.getInstance().storePDK(pdk);
      if (await this.keepSealedPDK(answer)) {
        logger.info("✅ Master key stored successfully in OS keystore");
        return true;
      }
      logger.error("Failed to store master key:", answer.error);
      analytics.trackAuthSidecarFailure("store", answer.error ?? "Sidecar store failed");
    } catch (error) {
      logger.error("Failed to store master key:", error);
      analytics.trackAuthSidecarFailure("store", messageOf(error));
    }
    return false;
  }

  async updatePDK(pdk: Uint8Array): Promise<boolean> {
    try {
      await this.noteDeviceKeyOwner(NOT_KNOWN);
      const answer = await HardwareKeyService.getInstance().updatePDK(pdk);
      if (await this.keepSealedPDK(answer)) {
        logger.debug("✅ Master key updated successfully in OS keystore");
        return true;
      }
      logger.error("Failed to update master key:", answer.error);
    } catch (error) {
      logger.error("Failed to update master key:", error);
    }
    return false;
  }

  /** Asks the user, by biometrics only. A dismissed prompt answers the error "USER_CANCELLED". */
  async getPDKForLogin(reason = "sign in"): Promise<HardwareKeyResult<Buffer>> {
    const analytics = AnalyticsService.getInstance();
    try {
      const sealed = await this.getSealedPDK();
      if (this.isSealedPDKHere() && !sealed) {
        analytics.trackAuthKeyringFailure("get", HELLO_NOT_SET_UP);
        return { success: false, error: HELLO_NOT_SET_UP };
      }
      const answer = await HardwareKeyService.getInstance().getPDKForLogin(sealed, reason);
      if (!answer.success && answer.error !== USER_CANCELLED) {
        analytics.trackAuthSidecarFailure("get", answer.error ?? "Sidecar get failed");
      }
      return answer;
    } catch (error) {
      logger.error("Failed to get master key for login:", error);
      analytics.trackAuthSidecarFailure("get", messageOf(error));
      return { success: false, error: TRY_AGAIN };
    }
  }

  /** Asks the user, by any means the device has. */
  async getPDKForPasswordReset(reason = CHECK_REASON): Promise<HardwareKeyResult<Buffer>> {
    try {
      const sealed = await this.getSealedPDK();
      if (this.isSealedPDKHere() && !sealed) return { success: false, error: HELLO_REQUIRED };
      return await HardwareKeyService.getInstance().getPDKForPasswordReset(sealed, reason);
    } catch (error) {
      logger.error("Failed to get master key for password reset:", error);
      return { success: false, error: TRY_AGAIN };
    }
  }

  /** On Windows the sealed password key lies in the credential store; macOS keeps it by itself. */
  private isSealedPDKHere(): boolean {
    return platform().application.osName === "win32";
  }

  /** Null on macOS; rejects when the store can't say. */
  async getSealedPDK(): Promise<string | null> {
    return this.isSealedPDKHere() ? this.read("encryptedPDKBlobName") : null;
  }

  /** Puts back what `getSealedPDK` answered. */
  restoreSealedPDK(sealed: string): Promise<void> {
    return this.write("encryptedPDKBlobName", sealed);
  }

  /** macOS keeps one password key in all, so a vault that was made since may have taken its place. */
  async hasDeviceAnotherPDK(): Promise<boolean> {
    if (this.isSealedPDKHere()) return false;
    const account = this.accountName(DEVICE_KEY_OWNER);
    const owner = await platform().secrets.store.get(CREDENTIAL_SERVICE, account);
    return owner !== null && owner !== (ringName() || NO_NAME);
  }

  /** Not known while the device is being given a key: whoever is interrupted there can't tell which it has. */
  private async noteDeviceKeyOwner(owner: string): Promise<void> {
    if (this.isSealedPDKHere()) return;
    const account = this.accountName(DEVICE_KEY_OWNER);
    await platform().secrets.store.set(CREDENTIAL_SERVICE, account, owner);
  }

  private async keepSealedPDK(answer: HardwareKeyResult<string>): Promise<boolean> {
    if (!answer.success) return false;
    if (!this.isSealedPDKHere()) {
      await this.noteDeviceKeyOwner((await this.ownRing()) || NO_NAME);
      return true;
    }
    if (!answer.data) return false;
    await this.write("encryptedPDKBlobName", answer.data);
    return true;
  }

  // --- the wrapped keys --------------------------------------------------------------------------

  storeEncryptedDEK(wrapped: Uint8Array): Promise<boolean> {
    return this.storeWrapped("encryptedDEKName", wrapped);
  }

  storeEncryptedOAuthKey(wrapped: Uint8Array): Promise<boolean> {
    return this.storeWrapped("encryptedOAuthKeyName", wrapped);
  }

  storeEncryptedBEK(wrapped: Uint8Array): Promise<boolean> {
    return this.storeWrapped("encryptedBEKName", wrapped);
  }

  updateEncryptedDEK(wrapped: Uint8Array): Promise<boolean> {
    return this.storeEncryptedDEK(wrapped);
  }

  updateEncryptedOAuthKey(wrapped: Uint8Array): Promise<boolean> {
    return this.storeEncryptedOAuthKey(wrapped);
  }

  updateEncryptedBEK(wrapped: Uint8Array): Promise<boolean> {
    return this.storeEncryptedBEK(wrapped);
  }

  getEncryptedDEK(): Promise<Buffer | null> {
    return this.getWrapped("encryptedDEKName");
  }

  getEncryptedOAuthKey(): Promise<Buffer | null> {
    return this.getWrapped("encryptedOAuthKeyName");
  }

  getEncryptedBEK(): Promise<Buffer | null> {
    return this.getWrapped("encryptedBEKName");
  }

  /** For a sign-in: null stands for a missing key only, and a store that refuses to tell fails the call. */
  async getKeyRing(): Promise<Record<"dek" | "oek" | "bek", Buffer | null>> {
    return {
      dek: await this.readWrapped("encryptedDEKName"),
      oek: await this.readWrapped("encryptedOAuthKeyName"),
      bek: await this.readWrapped("encryptedBEKName"),
    };
  }

  /** Asks the user for the password key, and answers whether every key of the ring is there. */
  async hasKeyRing(): Promise<boolean> {
    const { data: pdk } = await this.getPDKForPasswordReset(CHECK_REASON);
    if (!pdk) return false;
    const read: (Buffer | null)[] = [];
    try {
      const mended = await mendKeyRing({ source: "device", forKeys: async () => Buffer.from(pdk) });
      this.wiping.wipe(mended?.passwordKey);
      read.push(await this.getEncryptedDEK());
      read.push(await this.getEncryptedOAuthKey());
      read.push(await this.getEncryptedBEK());
      return read.every(Boolean);
    } catch (error) {
      logger.error("Failed to check key ring availability:", error);
      return false;
    } finally {
      this.wiping.wipeMultiple(pdk, ...read);
    }
  }

  /** Removes the wrapped keys of a vault that nobody will open any more. */
  async deleteNewInstallKeyRing(): Promise<void> {
    for (const name of Object.keys(KEY_LABELS) as WrappedKeyName[]) {
      try {
        await this.remove(name);
      } catch (error) {
        logger.warn("OSKeystoreService: Failed to delete keychain item", error);
      }
    }
  }

  private async storeWrapped(name: WrappedKeyName, wrapped: Uint8Array): Promise<boolean> {
    try {
      await this.write(name, Buffer.from(wrapped).toString("base64"));
      logger.debug(`Encrypted ${KEY_LABELS[name]} stored successfully in OS keystore`);
      return true;
    } catch (error) {
      logger.error(`Failed to store encrypted ${KEY_LABELS[name]} in OS keystore:`, error);
      AnalyticsService.getInstance().trackAuthKeyringFailure("store", messageOf(error));
      return false;
    }
  }

  private getWrapped(name: WrappedKeyName): Promise<Buffer | null> {
    return this.readWrapped(name).catch(() => null);
  }

  private async readWrapped(name: WrappedKeyName): Promise<Buffer | null> {
    try {
      const text = await this.read(name);
      return text ? Buffer.from(text, "base64") : null;
    } catch (error) {
      logger.error(`Failed to get encrypted ${KEY_LABELS[name]} from OS keystore:`, error);
      AnalyticsService.getInstance().trackAuthKeyringFailure("get", messageOf(error));
      throw new CodedFailure("keysRefused", KEYS_REFUSED, { cause: error });
    }
  }

  // --- the note of a rewrite ---------------------------------------------------------------------

  /** The text that an unfinished rewrite of the ring left; rejects when the store can't say. */
  getRewriteNote(): Promise<string | null> {
    return this.read("keyRingRewriteName");
  }

  storeRewriteNote(note: string): Promise<void> {
    return this.write("keyRingRewriteName", note);
  }

  async deleteRewriteNote(): Promise<void> {
    await this.remove("keyRingRewriteName");
  }

  // --- tokens of the Google accounts -------------------------------------------------------------

  /**
   * A fresh copy of the key that all tokens depend on. Without a session it asks the user for it, so
   * nothing that may outlive a sign-out should call this or any read of tokens.
   */
  async getOAuthEncryptionKey(): Promise<Buffer | null> {
    try {
      return this.getHeldOAuthKey() ?? (await this.unwrapOAuthKey());
    } catch (error) {
      logger.error("Failed to get OAuth encryption key:", error);
      return null;
    }
  }

  private getHeldOAuthKey(): Buffer | null {
    return SessionManager.getInstance().getOAuthKey() ?? getOAuthKeyFromRecoverySession();
  }

  /**
   * Asks nobody: renewed tokens also arrive while or after the user signs out, and may go then. Where
   * there is no session yet, the caller gives the key; it is wiped.
   */
  async storeEncryptedOAuthData(
    email: string,
    tokens: OAuthTokenSet,
    oauthKey = this.getHeldOAuthKey(),
  ): Promise<boolean> {
    const address = normalizeEmail(email);
    try {
      return await this.withTokenKey(oauthKey, address, false, async (tokenKey) => {
        const sealed = this.encryption.encryptOAuthTokens(tokens, tokenKey).toString("base64");
        const stored = await TokenStorage.getInstance().storeToken(
          this.accountName(address),
          sealed,
        );
        if (stored) logger.debug(`✅ OAuth tokens stored successfully for: ${address}`);
        else logger.error(`❌ Failed to store OAuth tokens for: ${address}`);
        return stored;
      });
    } catch (error) {
      logger.error(`Failed to store encrypted OAuth data for ${address}:`, error);
      return false;
    }
  }

  async getEncryptedOAuthData(email: string): Promise<OAuthTokenSet | null> {
    return this.readTokens(email, await this.getOAuthEncryptionKey());
  }

  /**
   * Google's number for the account, which outlasts its address; null when it isn't known here. Asks
   * nobody: a sign-in at Google can outlast the session.
   */
  async getAccountNumber(email: string): Promise<string | null> {
    const tokens = await this.readTokens(email, this.getHeldOAuthKey());
    try {
      const [, identity = ""] = tokens?.id_token?.split(".") ?? [];
      return JSON.parse(Buffer.from(identity, "base64url").toString("utf8")).sub ?? null;
    } catch {
      return null;
    } finally {
      this.wiping.wipeOAuthTokens(tokens);
    }
  }

  /** Wipes the key. */
  private async readTokens(email: string, oauthKey: Buffer | null): Promise<OAuthTokenSet | null> {
    const address = normalizeEmail(email);
    try {
      return await this.withTokenKey(oauthKey, address, null, async (tokenKey) => {
        const sealed = await TokenStorage.getInstance().getToken(this.accountName(address));
        if (!sealed) return null;
        return this.encryption.decryptOAuthTokens<OAuthTokenSet>(
          Buffer.from(sealed, "base64"),
          tokenKey,
        );
      });
    } catch (error) {
      logger.error(`Failed to get encrypted OAuth data for ${address}:`, error);
      return null;
    }
  }

  /** Needs no key, so it never asks the user. */
  async deleteEncryptedOAuthData(email: string): Promise<boolean> {
    const address = normalizeEmail(email);
    try {
      const deleted = await TokenStorage.getInstance().deleteToken(this.accountName(address));
      if (deleted) logger.debug(`OAuth tokens deleted for: ${address}`);
      return deleted;
    } catch (error) {
      logger.error(`Failed to delete encrypted OAuth data for ${address}:`, error);
      return false;
    }
  }

  /** Wipes both keys in the end. */
  private async withTokenKey<Answer>(
    oauthKey: Buffer | null,
    address: string,
    withoutKey: Answer,
    use: (tokenKey: Buffer) => Promise<Answer>,
  ): Promise<Answer> {
    if (!oauthKey) {
      logger.error("❌ OAuth encryption key not found in OS keystore");
      return withoutKey;
    }
    let tokenKey: Buffer | null = null;
    try {
      tokenKey = await this.encryption.deriveOAuthTokenKey(oauthKey, address);
      return await use(tokenKey);
    } finally {
      this.wiping.wipeMultiple(oauthKey, tokenKey);
    }
  }

  private async unwrapOAuthKey(): Promise<Buffer | null> {
    const { data: pdk, error } = await this.getPDKForPasswordReset(CHECK_REASON);
    if (!pdk) {
      logger.error("❌ OAuth encryption key not available: Failed to retrieve master key:", error);
      return null;
    }
    const wrapped = await this.getEncryptedOAuthKey();
    try {
      if (wrapped) return this.encryption.decryptEscrowKey(wrapped, pdk);
      logger.error("❌ OAuth encryption key not available: Encrypted OAuth Key not found");
    } catch (failure) {
      logger.error("❌ Failed to unwrap OAuth encryption key:", failure);
    } finally {
      this.wiping.wipeMultiple(pdk, wrapped);
    }
    return null;
  }

  // --- the credential store ----------------------------------------------------------------------

  private accountName(identifier: string): string {
    return this.encryption.generateObscureAccountName(identifier);
  }

  private read(name: EntryName): Promise<string | null> {
    return platform().secrets.store.get(CREDENTIAL_SERVICE, this.entryName(name, ringName()));
  }

  private async write(name: EntryName, value: string): Promise<void> {
    const account = this.entryName(name, await this.ownRing());
    await platform().secrets.store.set(CREDENTIAL_SERVICE, account, value);
  }

  private async remove(name: EntryName): Promise<void> {
    const account = this.entryName(name, await this.ownRing());
    await platform().secrets.store.delete(CREDENTIAL_SERVICE, account);
  }

  /**
   * A vault whose folder was moved aside may come back for its keys. So a new one takes the ring without
   * a name only when that is free, and otherwise one of its own.
   */
  private async ownRing(): Promise<string> {
    const config = ConfigService.getInstance();
    // Both come after the keys, so a vault that has either is in use.
    const isInUse = config.getSalt() !== null || config.isPasswordSetupComplete();
    if (settledRingName() === null && !isInUse) nameRing(await this.findFreeRing());
    return ringName();
  }

  /** Answers the name of a ring that no vault uses. */
  async findFreeRing(): Promise<string> {
    const account = this.entryName("encryptedDEKName", "");
    const isTaken = (await platform().secrets.store.get(CREDENTIAL_SERVICE, account)) !== null;
    return isTaken ? this.encryption.generateUUID() : "";
  }

  private entryName(name: EntryName, ring: string): string {
    return this.accountName(ring ? `${ENTRIES[name]}-${ring}` : ENTRIES[name]);
  }
}
