/**
 * The first proof of a password reset: the device itself unlocks the vault's keys. They stay in the
 * recovery session, and the vault tells whose account it belongs to.
 */
import type { RecoveryCheckResult } from "../../../common/records/security";
import { ConfigService } from "../../app/config";
import { logger } from "../../app/log";
import { codeOf, messageOf, readableMessageOf } from "../../app/refusal";
import { isAskingPageGone } from "../../app/requests";
import { USER_CANCELLED } from "../../keys/hardware-key-client";
import { mendKeyRing } from "../../keys/key-ring-rewrite";
import { OSKeystoreService } from "../../keys/key-ring-store";
import {
  getRecoverySession,
  type RecoverySession,
  startRecoverySession,
} from "../../keys/recovery-session";
import { SecureWipeService } from "../../keys/secure-memory";
import { DatabaseService } from "../../store/database";
import { type EmailAccountRecord, EmailRepository } from "../../store/email-accounts";
import { EncryptionService } from "../../store/encryption";
import { closeDrive, type DriveAccount, openDrive } from "../../sync/cloud/primary-drive";
import { lacksPermission } from "../../sync/google/drive-errors";
import { signInSentenceOf } from "../sign-in-failure";

const KEY_DAMAGED = "The recovery key is invalid or corrupted. Please contact support.";
const KEY_OF_ANOTHER_VAULT =
  "This Mac now unlocks another vault, so the password of this one can't be reset here. Reset it on another computer that has this vault, or contact support.";

type Refusal = Omit<RecoveryCheckResult, "canReset">;

export async function validateRecoveryKeysAndFetchEmail(): Promise<RecoveryCheckResult> {
  const refuse = (refusal: Refusal) => ({ canReset: false, ...refusal });
  try {
    const refusal = await initializeRecoverySession();
    if (refusal) return refuse(refusal);
    const session = getRecoverySession();
    if (!session) return refuse({ error: "Recovery session not active." });

    const account = await readHomeAccount(session);
    if (!account?.email) return refuse({ error: "Primary email not found in database." });
    const { email, provider } = account;
    if (!provider?.trim() || provider === "unknown") {
      logger.error("Password reset: the primary account has no provider");
      return refuse({ error: "Email provider not configured." });
    }
    session.homeAccount = { email, provider };
    session.hasDriveAccess ??= hasDriveAccess(session, session.homeAccount);
    return { canReset: true, primaryEmail: email, provider };
  } catch (error) {
    logger.error("Password reset: the device check failed", error);
    if (codeOf(error) === "wrongKey") return refuse({ error: KEY_DAMAGED });
    const sentence = signInSentenceOf(error, "device") ?? readableMessageOf(error);
    return refuse({ error: sentence ?? "Device integrity verification failed." });
  }
}

/** Asks the device once; answers why it came to nothing, or null when the session is there. */
async function initializeRecoverySession(): Promise<Refusal | null> {
  if (getRecoverySession()) return null;
  const keystore = OSKeystoreService.getInstance();
  const wiping = SecureWipeService.getInstance();
  const { data: passwordKey, error } = await keystore.getPDKForPasswordReset();
  if (!passwordKey && error === USER_CANCELLED) {
    return { cancelled: true, error: "Authentication cancelled. Please try again." };
  }
  if (!passwordKey) return { error: error || "Failed to retrieve recovery key." };

  const owned: (Buffer | null)[] = [passwordKey];
  try {
    const mended = await mendKeyRing({
      source: "device",
      forKeys: async () => Buffer.from(passwordKey),
    });
    owned.push(mended?.passwordKey ?? null);
    const { dek, oek, bek } = await keystore.getKeyRing();
    if (!dek || !oek || !bek || !ConfigService.getInstance().getSalt()) {
      return { error: "Recovery keys are missing. Unable to reset password." };
    }
    const unwrap = (wrapped: Buffer) => {
      const key = EncryptionService.getInstance().decryptEscrowKey(wrapped, passwordKey);
      owned.push(key);
      return key;
    };
    const keys = { dek: unwrap(dek), oek: unwrap(oek), bek: unwrap(bek) };
    // Whoever looks at the window now has begun anew, or is even signed in.
    if (isAskingPageGone()) return { error: "The window was loaded anew meanwhile." };
    startRecoverySession(keys, bek.toString("base64"));
    return null;
  } catch (error) {
    if (codeOf(error) !== "wrongKey" || !(await keystore.hasDeviceAnotherPDK())) throw error;
    logger.error("Password reset: the device has another vault's key", messageOf(error));
    return { error: KEY_OF_ANOTHER_VAULT };
  } finally {
    wiping.wipeMultiple(...owned);
  }
}

async function readHomeAccount(session: RecoverySession): Promise<EmailAccountRecord | undefined> {
  const database = DatabaseService.getInstance();
  const { dek, oek, bek } = session.getKeys();
  try {
    await database.openDatabase(dek, undefined, { deferSchema: true, readonly: true });
  } finally {
    SecureWipeService.getInstance().wipeMultiple(dek, oek, bek);
  }
  try {
    return new EmailRepository().getMasterAccountEmail();
  } finally {
    database.close();
  }
}

/** Only what a new sign-in would mend counts as lost. When the line is down, the next check looks again. */
async function hasDriveAccess(session: RecoverySession, account: DriveAccount): Promise<boolean> {
  try {
    closeDrive(await openDrive(account));
    return true;
  } catch (error) {
    logger.info("Password reset: the primary drive can't be reached yet", messageOf(error));
    if (codeOf(error) === "signInLapsed" || lacksPermission(error)) return false;
    session.hasDriveAccess = null;
    return true;
  }
}
