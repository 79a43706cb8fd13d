/** Opens the vault that was found in Drive with its master password, and brings it to this computer. */
import type { RestoreUnlockResult } from "../../../common/records/onboarding";
import { DISK_FULL, hasNoRoom } from "../../app/disk-full";
import { auditLog, logger } from "../../app/log";
import { DatabaseService } from "../../store/database";
import { EncryptionService } from "../../store/encryption";
import { downloadIfThere, findBoard, type OpenDrive } from "../../sync/cloud-vault";
import { messageOf } from "../answering";
import { SecureWipeService } from "../secure-memory";
import { keyOfTypedPassword } from "../typed-password";
import { isVaultInUse } from "../unfinished-vault";
import {
  clearRestoreSession,
  getRestoreSession,
  type RestoreSession,
  withAccountsDrive,
} from "./restore-session";
import { type DownloadedVault, installVault, RestoreFailure } from "./vault-install";
import { type FoundVault, findVaults } from "./vault-search";

export const SOMETHING_WENT_WRONG = "Something went wrong. Please try again.";

const SENTENCES: Record<RestoreFailure["reason"], string> = {
  failed: SOMETHING_WENT_WRONG,
  no_session: "Couldn't continue. Sign out and try again.",
  no_vault: "Couldn't find your Zelvanti to unlock. Go back and search again.",
  wrongPassword: "Invalid master password. Please try again.",
  download:
    "Couldn't download your Zelvanti from Google Drive. Check your connection and try again.",
  decrypt: "Unable to decrypt your Zelvanti. Try again or contact support.",
  // The window has an alert for it.
  windowsKeystore: "tpm_and_windows_hello",
};

let isUnlocking = false;

export async function unlockWithMasterPassword(password: string): Promise<RestoreUnlockResult> {
  if (isUnlocking || isVaultInUse()) {
    return { success: false, reason: "failed", error: SOMETHING_WENT_WRONG };
  }
  isUnlocking = true;
  const audit = (details: object) =>
    auditLog("ONBOARDING", { stage: "restore_unlock", ...details });
  try {
    const session = getRestoreSession();
    if (!session) throw new RestoreFailure("no_session");
    const { provider } = session;
    await restore(password, session);
    clearRestoreSession();
    audit({ success: true, provider });
    return { success: true };
  } catch (error) {
    const reason = error instanceof RestoreFailure ? error.reason : "failed";
    if (reason === "wrongPassword") logger.info("Restore: the password doesn't open the vault");
    else logger.error("Restore: the vault was not unlocked", reason, error);
    audit({ success: false, reason });
    const isFull = reason === "failed" && (messageOf(error) === DISK_FULL || hasNoRoom());
    return { success: false, reason, error: isFull ? DISK_FULL : SENTENCES[reason] };
  } finally {
    isUnlocking = false;
    SecureWipeService.getInstance().wipePassword(password);
  }
}

async function restore(password: string, session: RestoreSession): Promise<void> {
  // Its own copy: whoever signs out or in with another account meanwhile changes nothing here.
  const account = { ...session, tokens: { ...session.tokens } };
  const secrets: Buffer[] = [];
  try {
    const [found] = session.vaults;
    if (!found) throw new RestoreFailure("no_vault");
    const vault = await withAccountsDrive(account, async (drive) => {
      const download = (found: FoundVault) => downloadVault(drive, password, found, secrets);
      const vault = await download(found);
      if (vault) return vault;
      // Another computer that has taken it over since the search sends its image as a new file.
      const newest = (await ofDrive(findVaults(drive))).find(({ isOwn }) => isOwn);
      return newest ? download(newest) : null;
    });
    if (!vault) throw new RestoreFailure("download");
    await installVault(vault, account);
  } finally {
    SecureWipeService.getInstance().wipeMultiple(...secrets);
    SecureWipeService.getInstance().wipeOAuthTokens(account.tokens);
  }
}

/** Null when the image is gone. Every key and the image are added to `secrets`. */
async function downloadVault(
  drive: OpenDrive,
  password: string,
  found: FoundVault,
  secrets: Buffer[],
): Promise<DownloadedVault | null> {
  const { databaseFileId: imageFileId, payload } = found.bundle;
  const salt = payload.salt.trim();
  const wrappedBackupKey = Buffer.from(payload.key.trim(), "base64");
  if (wrappedBackupKey.length === 0) throw new Error("The bundle holds no backup key");
  DatabaseService.getInstance().expectImage();
  const passwordKey = await keyOfTypedPassword(password, salt, wrappedBackupKey);
  secrets.push(passwordKey);
  const backupKey = openBackupKey(wrappedBackupKey, passwordKey);
  secrets.push(backupKey);

  // Before the image: what is written later than the board is then known to be newer.
  const board = (await ofDrive(findBoard(drive)))?.board ?? null;
  const image = await ofDrive(downloadIfThere(drive, imageFileId));
  if (!image) return null;
  secrets.push(image);
  if (image.length === 0) throw new RestoreFailure("download");
  return { image, imageFileId, board, salt, passwordKey, backupKey, wrappedBackupKey };
}

function openBackupKey(wrapped: Buffer, passwordKey: Buffer): Buffer {
  try {
    return EncryptionService.getInstance().decryptEscrowKey(wrapped, passwordKey);
  } catch {
    throw new RestoreFailure("wrongPassword");
  }
}

async function ofDrive<Answer>(request: Promise<Answer>): Promise<Answer> {
  try {
    return await request;
  } catch (error) {
    throw new RestoreFailure("download", { cause: error });
  }
}
