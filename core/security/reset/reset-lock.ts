/**
 * Makes this computer the vault's only writer while its password is reset, and brings the vault up to
 * date: what the reset sends takes the place of everything in the drives.
 */
import type { SyncLockAttempt } from "../../../common/records/security";
import { refusalOfDisk } from "../../app/disk-full";
import { codeOfKept } from "../../app/kept-failures";
import { logger } from "../../app/log";
import { getRecoverySession, type RecoverySession } from "../../keys/recovery-session";
import { SecureWipeService } from "../../keys/secure-memory";
import { AppModeService } from "../../notices/app-mode";
import { platform } from "../../platform/platform";
import { DatabaseService } from "../../store/database";
import { ApplicationOutdated, findBoard } from "../../sync/cloud/cloud-vault";
import { type DriveAccount, withDrive } from "../../sync/cloud/primary-drive";
import { SchemaCompatibilityService } from "../../sync/freshness/schema-compatibility";
import { VaultSyncService } from "../../sync/freshness/vault-sync";
import { readLockFile } from "../../sync/lock/lock-file";
import { type SyncLockAcquireResult, SyncLockService } from "../../sync/lock/sync-lock";
import { SecurityService } from "../security-service";

/** A computer that has been silent for so long may not exist any more, and nobody here could take over. */
const HOLDER_GONE_AFTER_MS = 7 * 24 * 60 * 60 * 1000;

const CANCELLED: SyncLockAttempt = { ready: false, reason: "cancelled" };
export const EXPIRED =
  "Password reset session expired. Please cancel and start password reset again.";

/** One attempt at a time; later callers get its answer. */
export async function acquireSyncLock(): Promise<SyncLockAttempt> {
  const session = getRecoverySession();
  if (!session?.homeAccount || !session.isOwnerProven || session.isOver) {
    logger.error("Password reset: the sync lock needs a proven account");
    return { ready: false, reason: "failed" };
  }
  session.lockAttempt ??= attempt(session, session.homeAccount).finally(() => {
    session.lockAttempt = null;
  });
  return session.lockAttempt;
}

async function attempt(session: RecoverySession, home: DriveAccount): Promise<SyncLockAttempt> {
  session.isLockHeld = false;
  let answer: SyncLockAttempt;
  try {
    answer = await takeLockAndPull(session, home);
  } catch (error) {
    logger.error("Password reset: the sync lock could not be taken", error);
    answer = refuse("failed", refusalOfDisk(error).refusal);
  }
  // The clean-up gives the lock back by itself, and closes the vault.
  if (session.isOver) return CANCELLED;
  session.isLockHeld = answer.ready;
  // Once the drives may have the new password's keys, what there is of the lock stays for the next try.
  if (!answer.ready && !session.newPassword) await session.finish(giveUp(session, home));
  return session.isOver ? CANCELLED : answer;
}

function refuse(reason: "offline" | "failed", message: string | undefined): SyncLockAttempt {
  return { ready: false, reason, ...(message && { message }) };
}

async function takeLockAndPull(
  session: RecoverySession,
  home: DriveAccount,
): Promise<SyncLockAttempt> {
  const lock = await takeLock(session, home);
  if (lock.outcome !== "error") session.mayHaveLock = lock.outcome === "held";
  if (session.isOver) return CANCELLED;
  if (lock.outcome !== "held") return describeRefusal(lock);

  await openVault(session);
  const trouble = await pullIfCloudNewer(session);
  if (session.isOver) return CANCELLED;
  if (trouble) return trouble;
  if (await SchemaCompatibilityService.getInstance().ensureSchemaReady()) return { ready: true };
  const { gates } = AppModeService.getInstance().getSnapshot();
  const { state, refusal } = gates.schemaCompatible ?? {};
  return refuse("failed", state === "appOutdated" ? new ApplicationOutdated().message : refusal);
}

/** In the order of a sign-out: a claim that comes through late then gives the lock back too. */
async function giveUp(session: RecoverySession, home: DriveAccount): Promise<void> {
  await SecurityService.getInstance().giveLockBack(home);
  session.mayHaveLock = false;
  const database = DatabaseService.getInstance();
  if (!session.isOver && database.isOpen()) database.close();
}

// --- the lock ------------------------------------------------------------------------------------

async function takeLock(
  session: RecoverySession,
  home: DriveAccount,
): Promise<SyncLockAcquireResult> {
  const service = SyncLockService.getInstance();
  const lock = await service.acquire(home);
  const isInTheWay =
    lock.outcome === "blocked" ||
    (lock.outcome === "error" && lock.failureCode === "lockUnreadable");
  if (!isInTheWay || session.isOver || !(await isHolderGone(home))) return lock;
  // Nobody would give it back: the clean-up has been here.
  if (session.isOver) return lock;
  logger.info("Password reset: taking the sync lock of a computer that hasn't been seen for long");
  return service.acquire({ ...home, force: true });
}

function isHolderGone(home: DriveAccount): Promise<boolean> {
  return withDrive(home, async (drive) => {
    const lock = await readLockFile(drive);
    const board = (await findBoard(drive))?.board;
    if (!lock?.record) return isLongAgo(board?.lastModifiedAt);
    const { deviceId, lockedAt, lastExtendedAt } = lock.record;
    const holder = board?.devices.find((device) => device.deviceId === deviceId);
    const times = [lockedAt, lastExtendedAt, ...(holder ? [holder.lastSyncedAt] : [])];
    return times.every(isLongAgo);
  });
}

/** Also a time that is missing or makes no sense: it would be in the way for good. */
function isLongAgo(time: string | undefined): boolean {
  const since = platform().clock.now() - Date.parse(time ?? "");
  return Number.isNaN(since) || since > HOLDER_GONE_AFTER_MS;
}

function describeRefusal(
  lock: Exclude<SyncLockAcquireResult, { outcome: "held" }>,
): SyncLockAttempt {
  if (lock.outcome === "blocked") {
    const holderDeviceName = lock.lock?.deviceName.trim();
    return holderDeviceName
      ? { ready: false, reason: "blocked", holderDeviceName }
      : { ready: false, reason: "offline" };
  }
  const { refusal } = AppModeService.getInstance().getSnapshot().gates.syncLock ?? {};
  // Only a reset that begins anew has the owner sign in to Google again.
  const message = codeOfKept(refusal) === "signInLapsed" ? EXPIRED : refusal;
  return refuse(lock.failureCode === "noIdentity" ? "failed" : "offline", message);
}

// --- the data ------------------------------------------------------------------------------------

export async function openVault(session: RecoverySession): Promise<void> {
  const database = DatabaseService.getInstance();
  if (database.isOpen()) return;
  const { dek, oek, bek } = session.getKeys();
  try {
    await database.openDatabase(dek, undefined, { deferSchema: true });
  } finally {
    SecureWipeService.getInstance().wipeMultiple(dek, oek, bek);
  }
}

/** Answers why it came to nothing, or null when the vault is open and up to date. */
async function pullIfCloudNewer(session: RecoverySession): Promise<SyncLockAttempt | null> {
  const { oek, ...keys } = session.getKeys();
  try {
    const pulled = await VaultSyncService.getInstance().pullAndReplaceIfCloudNewer(keys);
    logger.info("Password reset: compared with Google Drive", pulled);
    if (!pulled.success) {
      return refuse(pulled.reason === "cloudUnavailable" ? "offline" : "failed", pulled.refusal);
    }
    // It left the vault closed.
    if (pulled.status === "replacedFromCloud" && !session.isOver) await openVault(session);
    return null;
  } finally {
    SecureWipeService.getInstance().wipeMultiple(oek, keys.dek, keys.bek);
  }
}
