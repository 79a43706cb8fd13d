/**
 * Keeps this computer's vault as new as the one in Google Drive: finds out whether another computer
 * has backed up newer data or changed the master password, and brings the newer data here.
 */
import type { GateStatus } from "../../../common/records/app-mode";
import type { RegisteredDevice } from "../../../common/records/devices";
import { ConfigService } from "../../app/config";
import { refusalOfDisk } from "../../app/disk-full";
import { logger } from "../../app/log";
import { PathManager } from "../../app/paths";
import { isAskingPageGone } from "../../app/requests";
import { SharedWork, within } from "../../app/waiting";
import { takeOverChangedPassword } from "../../keys/changed-password";
import { keyRingSettled } from "../../keys/key-ring-rewrite";
import { getRecoverySession } from "../../keys/recovery-session";
import { SecureWipeService } from "../../keys/secure-memory";
import { SessionManager } from "../../keys/session";
import { signOutService } from "../../keys/sign-out";
import { AppModeService } from "../../notices/app-mode";
import { withdrawAttentionNotices } from "../../notices/daily-updates";
import { reachSessionMoment } from "../../notices/session-moments";
import { isoNow } from "../../platform/now";
import { DatabaseService } from "../../store/database";
import {
  CheckFailed,
  DownloadBroken,
  type StagedImage,
  stageNewestImage,
  type VaultKeys,
} from "../cloud/cloud-image";
import { CloudKnowledge, type KnownBoard, knownOf } from "../cloud/cloud-knowledge";
import {
  ApplicationOutdated,
  type CloudVault,
  findBoard,
  findCloudVault,
  type OpenDrive,
  type SyncStateFile,
} from "../cloud/cloud-vault";
import { type DriveAccount, primaryAccount, withDrive } from "../cloud/primary-drive";
import { RELEASE_LIMIT_MS, SyncLockService } from "../lock/sync-lock";

interface Versions {
  localDbVersion: number;
  cloudDbVersion: number;
}

interface Trouble {
  success: false;
  reason: CheckFailed["reason"];
  message: string;
  /** What stands in the way, where neither a connection nor support helps. */
  refusal?: string;
}

export type EnsureFreshResult =
  | ({ success: true; status: "alreadyLatest" | "downloadedFromCloud" } & Versions)
  | { success: false; reason: "passwordChanged"; message: string }
  | Trouble;

export type PullResult =
  ({ success: true; status: "alreadyLatest" | "replacedFromCloud" } & Versions) | Trouble;

/** A master password that was changed on another computer and still has to be typed here. */
export interface PasswordRotation {
  cloudSalt: string;
  cloudEbkBase64: string;
  sourceDeviceName?: string;
}

type AnswerToUser = { ok: true } | { ok: false; message: string };

export type DevicesBoard =
  | { ok: true; primaryAccount: string; devices: RegisteredDevice[] }
  | { ok: false; reason: "failed" | "unavailable" | "absent" | "invalid"; message: string };

/** Newer data, prepared beside the live database. */
interface StagedVault extends Versions {
  /** The board that tells of this data, if there is one, and what the data has of it. */
  board: SyncStateFile | null;
  known: KnownBoard;
  imageSeal: string;
  account: DriveAccount;
}

type Freshness =
  | ({ kind: "alreadyLatest" } & Versions)
  | { kind: "cloudNewer"; staged: StagedVault }
  | { kind: "passwordChanged"; rotation: PasswordRotation };

/** Somebody waits to hear that a password was wrong. */
const LOOK_AGAIN_LIMIT_MS = 5_000;

const CANT_PREPARE_UPDATE = "Couldn't prepare an update from Google Drive";
const CANT_REACH_DRIVE = "Couldn't reach Google Drive";
const CANT_APPLY = "Couldn't apply the new changes right now";

export class VaultSyncService {
  private static instance: VaultSyncService | null = null;

  private readonly lock = SyncLockService.getInstance();
  private readonly knowledge = CloudKnowledge.getInstance();
  private readonly checks = new SharedWork<EnsureFreshResult>();
  private readonly pulls = new SharedWork<PullResult>();
  private staged: StagedVault | null = null;
  private update: Promise<AnswerToUser> | null = null;
  private pendingPasswordRotation: PasswordRotation | null = null;
  private brokenDownloads = 0;

  static getInstance(): VaultSyncService {
    VaultSyncService.instance ??= new VaultSyncService();
    return VaultSyncService.instance;
  }

  // --- at sign-in --------------------------------------------------------------------------------

  /** Newer data is only prepared: the live database stays until the user applies it. */
  ensureFresh(): Promise<EnsureFreshResult> {
    const { session } = this.lock;
    return this.checks.run(session, () => this.runEnsureFresh(session));
  }

  private async runEnsureFresh(session: number): Promise<EnsureFreshResult> {
    const report = (status: Omit<GateStatus<"dataUpToDate">, "updatedAt">) => {
      if (session !== this.lock.session) return;
      const updatedAt = isoNow();
      AppModeService.getInstance().reportGateStatus("dataUpToDate", { ...status, updatedAt });
    };
    report({ ok: false, state: "checking" });
    this.staged = null;
    const keys = sessionKeys();
    try {
      const found = await this.checkFreshness(keys, session, { asksForNewPassword: true });
      this.brokenDownloads = 0;
      this.pendingPasswordRotation = found.kind === "passwordChanged" ? found.rotation : null;
      if (found.kind === "alreadyLatest") {
        report({ ok: true, state: "upToDate" });
        const { localDbVersion, cloudDbVersion } = found;
        return { success: true, status: "alreadyLatest", localDbVersion, cloudDbVersion };
      }
      if (found.kind === "cloudNewer") {
        this.staged = found.staged;
        const lacksOwnEdits = this.holdsUnsentEdits(found.staged.board);
        report({ ok: false, state: "signInRequired", ...(lacksOwnEdits && { lacksOwnEdits }) });
        const { localDbVersion, cloudDbVersion } = found.staged;
        return { success: true, status: "downloadedFromCloud", localDbVersion, cloudDbVersion };
      }
      const { sourceDeviceName } = found.rotation;
      report({
        ok: false,
        state: "passwordChanged",
        ...(sourceDeviceName && { sourceDeviceName }),
      });
      const message = "Your master password was changed on another device";
      return { success: false, reason: "passwordChanged", message };
    } catch (error) {
      this.clearPendingPasswordRotation();
      const trouble = troubleOf(error);
      if (trouble.reason === "appOutdated") report({ ok: false, state: "appOutdated" });
      else {
        const isUnanswered = trouble.reason === "cloudUnavailable";
        const brokenDownloads =
          error instanceof DownloadBroken ? { brokenDownloads: ++this.brokenDownloads } : {};
        report({
          ok: false,
          state: "failed",
          isUnanswered,
          ...brokenDownloads,
          ...refusalOfDisk(error),
        });
      }
      return trouble;
    } finally {
      wipeKeys(keys);
    }
  }

  /** Puts the prepared data in the live database's place; the user has to sign in again. */
  applyStagedCloudData(): Promise<AnswerToUser> {
    this.update ??= this.finishUpdate().finally(() => {
      this.update = null;
    });
    return this.update;
  }

  /**
   * For a sign-in that comes while an update is being finished: it would meet the vault still open, or
   * lose it to the sign-out that follows. Ends the session behind the update.
   */
  updateEnded(): Promise<void> | undefined {
    return this.update?.then(async ({ ok }) => {
      if (ok) await signOutService().performCleanup({ releaseLock: true });
    });
  }

  private async finishUpdate(): Promise<AnswerToUser> {
    await DatabaseService.getInstance().imagesEnded();
    const { session } = this.lock;
    const { syncLock, dataUpToDate } = AppModeService.getInstance().getSnapshot().gates;
    const { staged } = this;
    if (dataUpToDate?.state !== "signInRequired" || !staged) {
      return { ok: false, message: CANT_APPLY };
    }
    // The sign-out itself finds the vault closed.
    reachSessionMoment("signing-out");
    try {
      if (!this.swapIn(staged)) {
        await reopenDatabase();
        return { ok: false, message: CANT_APPLY };
      }
      this.staged = null;
      if (syncLock?.ok) await this.giveLockBack(staged.account, session);
      // The page that would now sign out was loaded anew: the session would go on without a vault.
      if (isAskingPageGone() && session === this.lock.session) {
        await signOutService().logout();
      }
      return { ok: true };
    } catch (error) {
      logger.error("VaultSyncService: applyStagedCloudData failed", error);
      return { ok: false, message: CANT_APPLY };
    }
  }

  private async giveLockBack(account: DriveAccount, session: number): Promise<void> {
    const released = await within(RELEASE_LIMIT_MS, this.lock.release(account));
    if (!released) {
      logger.warn(
        `VaultSyncService: applyStagedCloudData sync lock release timed out after ${RELEASE_LIMIT_MS}ms`,
      );
    } else if (!released.answer.success) {
      logger.error("VaultSyncService: the sync lock was not released", released.answer.error);
    }
    // Meanwhile somebody may have signed out and in again.
    if (session === this.lock.session) this.lock.reportReleased();
  }

  // --- during a master-password reset ------------------------------------------------------------

  /** Replaces the database at once and leaves it closed. The caller keeps and wipes its keys. */
  pullAndReplaceIfCloudNewer(keys: VaultKeys): Promise<PullResult> {
    const { session } = this.lock;
    return this.pulls.run(session, () => this.runPull(keys, session));
  }

  private async runPull(keys: VaultKeys, session: number): Promise<PullResult> {
    try {
      const found = await this.checkFreshness(keys, session, { asksForNewPassword: false });
      if (found.kind === "alreadyLatest") {
        const { localDbVersion, cloudDbVersion } = found;
        return { success: true, status: "alreadyLatest", localDbVersion, cloudDbVersion };
      }
      await DatabaseService.getInstance().imagesEnded();
      this.stopAfter(session);
      if (found.kind !== "cloudNewer" || !this.swapIn(found.staged)) {
        throw new CheckFailed("failed", "Couldn't apply the latest data on this device");
      }
      const { localDbVersion, cloudDbVersion } = found.staged;
      return { success: true, status: "replacedFromCloud", localDbVersion, cloudDbVersion };
    } catch (error) {
      return troubleOf(error);
    }
  }

  // --- comparing ---------------------------------------------------------------------------------

  private async checkFreshness(
    keys: VaultKeys | null,
    session: number,
    { asksForNewPassword }: { asksForNewPassword: boolean },
  ): Promise<Freshness> {
    const account = homeAccount();
    return withDrive(account, async (drive) => {
      const [vault, board] = await readCloud(drive, account.email);
      // While a new password is taken over, its salt is here before the keys that belong to it.
      await keyRingSettled();
      this.stopAfter(session);
      if (!keys) throw new CheckFailed("failed", CANT_PREPARE_UPDATE);
      if (vault) recoverSalt(vault);
      const rotation = asksForNewPassword && vault ? findNewPassword(vault, board) : null;
      if (rotation) return { kind: "passwordChanged", rotation };
      return this.compare(drive, account, keys, vault, board, session);
    });
  }

  /** What a check of an earlier session still finds out must not get in the way of a new one's. */
  private stopAfter(session: number): void {
    if (session !== this.lock.session) throw new CheckFailed("failed", CANT_PREPARE_UPDATE);
  }

  private async compare(
    drive: OpenDrive,
    account: DriveAccount,
    keys: VaultKeys,
    vault: CloudVault | null,
    board: SyncStateFile | null,
    session: number,
  ): Promise<Freshness> {
    const { knowledge } = this;
    const localDbVersion = localVersion();
    const latest = (cloudDbVersion: number): Freshness => {
      return { kind: "alreadyLatest", localDbVersion, cloudDbVersion };
    };
    if (board && !knowledge.isNewerThanLocal(board, localDbVersion)) {
      knowledge.acceptBoard(board);
      return latest(board.dbVersion);
    }
    const image = await stageNewestImage(drive, vault, {
      keys,
      isOwnBundle: vault !== null && isOwnBundle(vault),
      stopWhenOver: () => this.stopAfter(session),
    });
    const isBoardRight = knowledge.isBoardOf(image, board);
    if (board && !isBoardRight) knowledge.startNewBoard();
    // Restored, or taken over, while the board that tells of it was still on its way.
    if (board && isBoardRight && image && knowledge.isLocalData(image, localDbVersion)) {
      PathManager.getInstance().clearVaultCloudDir();
      knowledge.acceptBoard(board);
      return latest(board.dbVersion);
    }
    // Without a board that fits the image, the image itself tells whether it is newer.
    const isOldNews = ({ version, seal }: StagedImage) =>
      !isBoardRight && version <= localDbVersion && knowledge.knowsImage(seal);
    if (!image || isOldNews(image)) {
      PathManager.getInstance().clearVaultCloudDir();
      knowledge.nothingSent(board?.lastModifiedAt);
      return latest(localDbVersion);
    }
    const staged = {
      localDbVersion,
      cloudDbVersion: image.version,
      board: isBoardRight ? board : null,
      known: knownOf(board, isBoardRight, image.version),
      imageSeal: image.seal,
      account,
    };
    return { kind: "cloudNewer", staged };
  }

  /** Whatever was typed here and isn't in the cloud stays beside the new database, under its own name. */
  private swapIn({ board, known, imageSeal }: StagedVault): boolean {
    const database = DatabaseService.getInstance();
    const holdsUnsentEdits = this.holdsUnsentEdits(board);
    const stagingPath = PathManager.getInstance().getVaultCloudStagingDbPath();
    const swapped = database.replaceLocalDbFromCloud(stagingPath, { holdsUnsentEdits });
    if (!swapped.ok) {
      logger.error("VaultSyncService: the new data can't be swapped in", swapped.message);
      return false;
    }
    try {
      this.knowledge.tookOver(known, imageSeal);
    } catch (error) {
      // The new data is in its place all the same. At worst the next sign-in takes it over once more.
      logger.error("VaultSyncService: it can't be noted which data was swapped in", error);
    }
    withdrawAttentionNotices();
    return true;
  }

  private holdsUnsentEdits(board: SyncStateFile | null): boolean {
    const database = DatabaseService.getInstance();
    return !database.isOpen() || this.knowledge.hasUnsentEdits(database.getCurrentVersion(), board);
  }

  // --- the devices screen ------------------------------------------------------------------------

  async readDevicesBoard(): Promise<DevicesBoard> {
    let account: DriveAccount;
    try {
      account = primaryAccount("VaultSyncService");
    } catch (error) {
      logger.error("VaultSyncService: no account for the devices", error);
      return { ok: false, reason: "failed", message: "Couldn't load devices for this account" };
    }
    try {
      const found = await withDrive(account, findBoard);
      if (!found) {
        const message =
          "No device list in Google Drive yet. Open Zelvanti and sync once, then try again.";
        return { ok: false, reason: "absent", message };
      }
      if (!found.board) {
        return { ok: false, reason: "invalid", message: "Cloud device list is unreadable" };
      }
      return {
        ok: true,
        primaryAccount: found.board.primaryAccount,
        devices: found.board.devices,
      };
    } catch (error) {
      logger.warn("VaultSyncService: the device board can't be read", error);
      return { ok: false, reason: "unavailable", message: CANT_REACH_DRIVE };
    }
  }

  // --- a password changed elsewhere --------------------------------------------------------------

  getPendingPasswordRotation(): PasswordRotation | null {
    return this.pendingPasswordRotation;
  }

  clearPendingPasswordRotation(): void {
    this.pendingPasswordRotation = null;
  }

  async updatePasswordFromCloud(
    password: string,
  ): Promise<{ ok: true } | { ok: false; reason: string; message: string }> {
    const rotation = this.pendingPasswordRotation;
    if (!rotation) {
      const message = "Zelvanti isn't waiting for a password update on this device.";
      return { ok: false, reason: "noPending", message };
    }
    try {
      const { cloudSalt, cloudEbkBase64 } = rotation;
      const change = { password, cloudSalt, cloudEbkBase64 };
      const answer = await takeOverChangedPassword(change);
      if (answer.ok) this.clearPendingPasswordRotation();
      else if (answer.reason === "wrongPassword" && (await this.findNewerRotation(rotation))) {
        return this.updatePasswordFromCloud(password);
      }
      return answer;
    } catch (error) {
      logger.error("VaultSyncService: updatePasswordFromCloud failed", error);
      const message = "Couldn't update the password on this device. Try again.";
      return { ok: false, reason: "failed", message };
    }
  }

  /** The password may have been changed once more while this computer still asked for the last one. */
  private async findNewerRotation({ cloudSalt }: PasswordRotation): Promise<boolean> {
    try {
      const account = homeAccount();
      const look = withDrive(account, (drive) => readCloud(drive, account.email));
      const found = await within(LOOK_AGAIN_LIMIT_MS, look);
      const [vault, board] = found?.answer ?? [null, null];
      const newest = vault && findNewPassword(vault, board);
      if (!newest || newest.cloudSalt === cloudSalt) return false;
      this.pendingPasswordRotation = newest;
      return true;
    } catch (error) {
      logger.warn("VaultSyncService: the newest password can't be looked for", error);
      return false;
    }
  }
}

function homeAccount(): DriveAccount {
  try {
    return primaryAccount("VaultSyncService");
  } catch (error) {
    logger.error("VaultSyncService: no account to compare with", error);
    throw new CheckFailed("failed", CANT_PREPARE_UPDATE);
  }
}

/** Both are awaited before anything is decided; a bundle's trouble is told first. */
async function readCloud(
  drive: OpenDrive,
  primaryAddress: string,
): Promise<[CloudVault | null, SyncStateFile | null]> {
  const [vault, board] = await Promise.allSettled([
    findCloudVault(drive, primaryAddress),
    findBoard(drive),
  ]);
  if (vault.status === "rejected") {
    if (vault.reason instanceof ApplicationOutdated) {
      throw new CheckFailed("appOutdated", vault.reason.message);
    }
    logger.warn("VaultSyncService: the vault's metadata can't be read", vault.reason);
    const message = "Couldn't download vault metadata from Google Drive";
    throw new CheckFailed("cloudUnavailable", message);
  }
  if (board.status === "rejected") throw board.reason;
  return [vault.value, board.value?.board ?? null];
}

/** Does it hold the backup key as the present password here wraps it? */
function isOwnBundle({ bundle }: CloudVault): boolean {
  const { bek, ebk } = SessionManager.getInstance().getBackupKeys();
  const ownKey = ebk?.toString("base64") ?? getRecoverySession()?.wrappedBackupKey;
  SecureWipeService.getInstance().wipeMultiple(bek, ebk);
  return ownKey === bundle.payload.key;
}

/** Where the configuration was lost, device unlock still opens the vault, but no backup can be made. */
function recoverSalt(vault: CloudVault): void {
  const config = ConfigService.getInstance();
  if (config.getSalt()?.trim() || !isOwnBundle(vault)) return;
  logger.warn("VaultSyncService: the salt was lost here; taking it from Google Drive");
  config.setSalt(vault.bundle.payload.salt.trim());
}

/** The bundle's salt differs from the one here once the master password was changed elsewhere. */
function findNewPassword(
  { bundle }: CloudVault,
  board: SyncStateFile | null,
): PasswordRotation | null {
  const localSalt = ConfigService.getInstance().getSalt()?.trim();
  const { salt: cloudSalt, key: cloudEbkBase64 } = bundle.payload;
  if (!localSalt || localSalt === cloudSalt.trim()) return null;
  const source = board?.devices.find(({ deviceId }) => deviceId === board.lastModifiedByDevice);
  return {
    cloudSalt: cloudSalt.trim(),
    cloudEbkBase64,
    ...(source && { sourceDeviceName: source.deviceName }),
  };
}

function localVersion(): number {
  try {
    return DatabaseService.getInstance().getCurrentVersion();
  } catch (error) {
    logger.error("VaultSyncService: the local data version can't be read", error);
    throw new CheckFailed("failed", "Couldn't read data version on this device");
  }
}

/** The session goes on with the old data: without it, nobody could tell what is unsent or give the lock back. */
async function reopenDatabase(): Promise<void> {
  const key = SessionManager.getInstance().getDatabaseKey();
  if (!key) return;
  try {
    await DatabaseService.getInstance().openDatabase(key, undefined, { deferSchema: true });
  } finally {
    SecureWipeService.getInstance().wipe(key);
  }
}

/** Copies; null once the session has ended. */
function sessionKeys(): VaultKeys | null {
  const session = SessionManager.getInstance();
  const dek = session.getDatabaseKey();
  const { bek, ebk } = session.getBackupKeys();
  SecureWipeService.getInstance().wipe(ebk);
  if (dek && bek) return { dek, bek };
  SecureWipeService.getInstance().wipeMultiple(dek, bek);
  return null;
}

function wipeKeys(keys: VaultKeys | null): void {
  SecureWipeService.getInstance().wipeMultiple(keys?.dek, keys?.bek);
}

function troubleOf(error: unknown): Trouble {
  const refusal = refusalOfDisk(error);
  if (error instanceof CheckFailed) {
    const { reason, message } = error;
    return {
      success: false,
      reason,
      message,
      ...(reason === "appOutdated" ? { refusal: message } : refusal),
    };
  }
  logger.error("VaultSyncService: Google Drive can't be compared with", error);
  return { success: false, reason: "cloudUnavailable", message: CANT_REACH_DRIVE, ...refusal };
}
