/**
 * The new master password: first its keys go to every backup drive, and only then are they put in
 * force on this computer. Until that moment the old password still opens the vault here.
 */
import type { BackupSyncResult } from "../../../common/records/backup";
import {
  DRIVE_UNREACHABLE,
  type ResetStepResult,
  type SyncLockAttempt,
} from "../../../common/records/security";
import { normalizeEmail } from "../../../common/text";
import { ConfigService } from "../../app/config";
import { DISK_FULL, hasNoRoom, isDiskFull } from "../../app/disk-full";
import { codeOfKept } from "../../app/kept-failures";
import { logger } from "../../app/log";
import { readableMessageOf } from "../../app/refusal";
import { KeyRingRewriteError, rewriteKeyRing } from "../../keys/key-ring-rewrite";
import { getRecoverySession, NewPassword, type RecoverySession } from "../../keys/recovery-session";
import { SecureWipeService } from "../../keys/secure-memory";
import { AppModeService } from "../../notices/app-mode";
import { platform } from "../../platform/platform";
import { EncryptionService } from "../../store/encryption";
import { BackgroundTaskManager } from "../../sync/background-task-manager";
import { BackupRun, BackupRunEnded } from "../../sync/backup/backup-run";
import { acquireSyncLock, EXPIRED, openVault } from "./reset-lock";

const UPLOADING =
  "We're updating your password across your drives. Keep Zelvanti open until this finishes.";
const CHANGED =
  "Your password has been changed successfully. You can now log in with your new password.";
const NOT_CHANGED = "Password reset failed. Your password has not been changed. Please try again.";
const DRIVES_NOT_READY =
  "We couldn't update every drive, so your password was not changed on this device. Try again once all drives are reachable.";
const LOCK_LOST =
  "Another device took over editing, so your password was not changed on this device. Try again.";
const HALF_CHANGED =
  "Password reset failed and system recovery failed. Your account may be in an inconsistent state. Please contact support.";
const NO_SESSION = "Recovery session not active. Please restart password reset flow.";
const CANT_OPEN = "Could not open the vault for Drive upload. Please try again.";
const CANT_RETRY = "Could not retry Drive upload. Please try again.";

/** The last look at the edit lock decides about an upload of the whole vault. */
const MOST_LOOKS = 4;
const FIRST_PAUSE_MS = 1_000;

const done = (message: string): ResetStepResult => ({ success: true, message });
const refuse = (message: string): ResetStepResult => ({ success: false, message });

/** Answers while the upload goes on. */
export async function resetPassword(password: string): Promise<ResetStepResult> {
  const session = getRecoverySession();
  if (!session?.isOwnerProven || !session.isLockHeld || session.isOver) return refuse(NO_SESSION);
  if (typeof password !== "string" || password === "") return refuse("Password is required");
  try {
    // An upload takes the keys as they are when it comes to a drive, so they mustn't change under it.
    await session.newPassword?.upload;
    session.dropNewPassword();
    session.newPassword = await prepareNewPassword(session, password);
    if (session.isOver) throw new Error(NO_SESSION);
    await openVault(session).catch((cause) => {
      logger.error("Password reset: the vault can't be opened", cause);
      throw new Error(CANT_OPEN, { cause });
    });
    startUpload(session.newPassword);
    return done(UPLOADING);
  } catch (error) {
    logger.error("Password reset: the new password could not be prepared", error);
    session.dropNewPassword();
    return refuse(readableMessageOf(error) ?? NOT_CHANGED);
  } finally {
    SecureWipeService.getInstance().wipePassword(password);
  }
}

async function prepareNewPassword(
  session: RecoverySession,
  password: string,
): Promise<NewPassword> {
  const encryption = EncryptionService.getInstance();
  const salt = encryption.generateSalt();
  const passwordKey = await encryption.derivePasswordKey(password, salt);
  const { dek, oek, bek } = session.getKeys();
  const wrap = (key: Buffer) => encryption.createEscrowKey(key, passwordKey);
  const wrapped = { dek: wrap(dek), oek: wrap(oek), bek: wrap(bek) };
  try {
    return new NewPassword(salt, passwordKey, wrapped);
  } finally {
    SecureWipeService.getInstance().wipeMultiple(
      ...[passwordKey, dek, oek, bek],
      ...Object.values(wrapped),
    );
  }
}

export async function retryPasswordResetUpload(): Promise<ResetStepResult> {
  const session = getRecoverySession();
  const newPassword = session?.newPassword;
  if (!newPassword || session.isOver) return refuse(EXPIRED);
  if (newPassword.isCommitted) return refuse("Password reset already completed on this device.");
  try {
    // Taking the lock would break it off.
    await newPassword.upload;
    // Somebody may have taken over meanwhile, and what they did has to be here before all is sent again.
    const lock = await acquireSyncLock();
    if (!lock.ready) return refuse(describeRefusal(lock));
    startUpload(newPassword);
    return done(UPLOADING);
  } catch (error) {
    logger.error("Password reset: the upload could not be tried again", error);
    return refuse(readableMessageOf(error) ?? CANT_RETRY);
  }
}

function describeRefusal({ reason, holderDeviceName, message }: SyncLockAttempt): string {
  if (reason === "cancelled") return EXPIRED;
  if (reason === "blocked") {
    return `It looks like you’re signed in on ${holderDeviceName}. Close Zelvanti on that device, then click Try Again.`;
  }
  return message ?? (reason === "offline" ? DRIVE_UNREACHABLE : CANT_RETRY);
}

function startUpload(newPassword: NewPassword): void {
  // If this ends half-way, ordinary backups go on until all drives have the same keys.
  ConfigService.getInstance().setMetadataSyncCompleted(false);
  newPassword.uploadCount += 1;
  newPassword.upload = BackgroundTaskManager.getInstance()
    .runBackupSync({ taskPrefix: "backup-sync-password-reset", sessionType: "recovery" })
    .catch((error) => {
      logger.error("Password reset: the upload failed", error);
      return [];
    });
}

/** Once per attempt, whoever asks meanwhile. The clean-up waits for it. */
export async function commitPasswordReset(): Promise<ResetStepResult> {
  const session = getRecoverySession();
  if (!session?.newPassword || session.isOver) {
    logger.error("Password reset: there is no new password to put in force");
    return refuse(NOT_CHANGED);
  }
  const { newPassword } = session;
  newPassword.commit ??= session.finish(commit(session, newPassword)).finally(() => {
    newPassword.commit = null;
  });
  return newPassword.commit;
}

async function commit(
  session: RecoverySession,
  newPassword: NewPassword,
): Promise<ResetStepResult> {
  if (newPassword.isCommitted) return done(CHANGED);
  const results = await newPassword.upload;
  if (!AppModeService.getInstance().getSnapshot().gates.syncLock?.ok) return refuse(LOCK_LOST);
  if (!hasReachedDrives(session, newPassword, results)) {
    const isFull = results.some(({ error }) => codeOfKept(error) === "diskFull") || hasNoRoom();
    return refuse(isFull ? DISK_FULL : DRIVES_NOT_READY);
  }
  const trouble = await findLockTrouble();
  if (trouble) return refuse(trouble);
  let passwordKey: Buffer | null = null;
  try {
    passwordKey = newPassword.getPasswordKey();
    await rewriteKeyRing(newPassword.getKeyRing(), passwordKey);
    newPassword.isCommitted = true;
    return done(CHANGED);
  } catch (error) {
    logger.error("Password reset: the new password could not be put in force", error);
    // Also when the old keys couldn't be put back: with room on the disk, the next attempt mends them.
    if (isDiskFull(error) || hasNoRoom()) return refuse(DISK_FULL);
    if (!(error instanceof KeyRingRewriteError) || error.isUndone) return refuse(NOT_CHANGED);
    logger.error("Password reset: the old keys could not be put back, the user may be locked out");
    return refuse(HALF_CHANGED);
  } finally {
    SecureWipeService.getInstance().wipe(passwordKey);
  }
}

/**
 * Null while this computer still has the lock. Whoever took it over during the upload, or since, may
 * send the old password's keys again.
 */
async function findLockTrouble(): Promise<string | null> {
  const run = new BackupRun();
  try {
    for (let look = 1; ; look++) {
      try {
        await run.confirm();
        return null;
      } catch (error) {
        logger.warn("Password reset: the edit lock was lost or can't be read", error);
        if (error instanceof BackupRunEnded) return LOCK_LOST;
        if (look === MOST_LOOKS) return DRIVES_NOT_READY;
        await platform().clock.sleep(FIRST_PAUSE_MS * 2 ** (look - 1));
      }
    }
  } finally {
    run.end();
  }
}

/**
 * Other computers, and this one's next sign-in, go by the primary drive. A relative's may be full or
 * signed out, which nobody can mend before signing in: it stops only the first attempt.
 */
function hasReachedDrives(
  { homeAccount }: RecoverySession,
  { uploadCount }: NewPassword,
  results: BackupSyncResult[],
): boolean {
  const isPrimary = ({ email }: BackupSyncResult) =>
    normalizeEmail(email) === normalizeEmail(homeAccount?.email ?? "");
  const hasNewKeys = ({ dbStatus, metadataStatus }: BackupSyncResult) =>
    dbStatus === "success" && metadataStatus === "success";
  return (
    results.some(isPrimary) &&
    results.every((drive) => hasNewKeys(drive) || (!isPrimary(drive) && uploadCount > 1))
  );
}
