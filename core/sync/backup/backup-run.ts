/**
 * One backup run's permission to write to Google Drive. A computer that lost the edit lock, or slept
 * through a take-over, must not overwrite what the new holder has sent.
 */
import { logger } from "../../app/log";
import { SessionManager } from "../../keys/session";
import { AppModeService } from "../../notices/app-mode";
import { platform } from "../../platform/platform";
import { DatabaseService } from "../../store/database";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { isFreshReading } from "../lock/lock-file";
import { LockWatch } from "../lock/lock-watch";
import { RELEASE_LIMIT_MS, SyncLockService } from "../lock/sync-lock";
import { DocumentTime } from "./documents/document-time";

/** The run must stop at once and write nothing more. */
export class BackupRunEnded extends Error {
  constructor() {
    super("The backup was stopped because this computer no longer holds the edit lock.");
  }
}

export interface BackupRunOptions {
  /** The last run before sign-out begins although the session has timed out. */
  evenIfTimedOut?: boolean;
  /** When the time for documents ends; else it is counted from the first one. */
  documentsUntil?: number;
}

type Drive = { is_master_account: boolean };
const PRIMARY: Drive = { is_master_account: true };

/** The vault on its way to the primary drive, from its first request to its board. */
export interface VaultOnItsWay {
  /** The data version that it holds. */
  version: number;
  /** Reads whatever the rest of the way needs of the vault and the session. */
  prepareRest(): void;
}

/** How things stood when the session ended before the run did. */
interface Departure {
  /** The vault that was open. */
  database: string | null;
  /** How often this computer had taken the lock anew. */
  timesTaken: number;
}

export class BackupRun {
  /** What began in time is finished: a slow line leaves none to send it all again. */
  readonly evenIfTimedOut: boolean;
  readonly documentTime: DocumentTime;
  vaultOnItsWay: VaultOnItsWay | null = null;
  /** An image is on its way to the drives. The next one is made when all of them have it. */
  hasImage = false;
  private departure: Departure | null = null;
  private readonly cuts = { primary: new AbortController(), others: new AbortController() };
  private readonly lock = SyncLockService.getInstance();
  private readonly tenure = this.lock.tenure;
  private readonly watch = new LockWatch();
  private lastLook: { at: number; failure: unknown } | null = null;
  private looking: Promise<void> | null = null;

  constructor({ evenIfTimedOut = false, documentsUntil }: BackupRunOptions = {}) {
    this.evenIfTimedOut = evenIfTimedOut || SessionManager.getInstance().isSessionActive();
    this.documentTime = new DocumentTime(documentsUntil);
  }

  /** True once the session is over or the lock was lost, even if it was taken again since. */
  isOver(): boolean {
    const isInForce = this.tenure === this.lock.tenure && DatabaseService.getInstance().isOpen();
    return !isInForce || this.isCutOff;
  }

  /** The same for image, bundle and board of one drive: the primary one's may outlast the session. */
  isOverFor({ is_master_account }: Drive): boolean {
    if (!is_master_account || !this.departure) return this.isOver();
    return this.isCutOff || this.hasLostLock(this.departure);
  }

  /**
   * To be awaited before every write and every new try of one. Rejects with `BackupRunEnded` when
   * the run is over; with another error when the lock can't be read, which only stops the primary
   * account's drive.
   */
  async beforeWrite(drive: Drive): Promise<void> {
    if (!this.isOverFor(drive) && !this.hasLookedLately()) {
      this.looking ??= this.look().finally(() => {
        this.looking = null;
      });
      await this.looking;
    }
    if (this.isOverFor(drive)) throw new BackupRunEnded();
    if (drive.is_master_account && this.lastLook?.failure) throw this.lastLook.failure;
  }

  /**
   * After the last write: rejects unless this computer has the lock even now. Only then whoever takes
   * it over finds what was written.
   */
  async confirm(): Promise<void> {
    await this.look();
    if (this.isOverFor(PRIMARY)) throw new BackupRunEnded();
    if (this.lastLook?.failure) throw this.lastLook.failure;
  }

  /** Whether somebody else may be editing by now; drives that don't hold the lock still go on. */
  get isLockUnknown(): boolean {
    return Boolean(this.lastLook?.failure);
  }

  end(): void {
    this.documentTime.close();
    this.watch.close();
  }

  // --- when it is in the way, or the session ends first ------------------------------------------

  /** Whoever sends an image stops with this: it can take minutes. */
  transferTo({ is_master_account }: Drive): AbortSignal {
    return (is_master_account ? this.cuts.primary : this.cuts.others).signal;
  }

  /** Do the last edits have to wait for the next run? This one may be busy with a relative's drive. */
  isOutdated(): boolean {
    if (!this.hasImage || !CloudKnowledge.getInstance().isPrimaryBehind()) return false;
    const version = DatabaseService.getInstance().getCurrentVersion();
    return this.isOverFor(PRIMARY) || this.vaultOnItsWay?.version !== version;
  }

  cutOff(): void {
    this.cuts.primary.abort();
    this.cuts.others.abort();
  }

  /**
   * To be called right after a sign-out has reset app mode, while the vault is still open. A vault that
   * is on its way with everything in it gets to the primary drive by itself; all else is cut off. It
   * can outlast the next session as well.
   */
  leaveSession(): void {
    const { lastSignOut, timesTaken } = this.lock;
    if (!this.departure) {
      if (this.tenure !== lastSignOut.tenure) return this.cutOff();
      this.departure = { timesTaken, database: DatabaseService.getInstance().getFileIdentity() };
      this.cuts.others.abort();
      this.watch.leaveSession();
    }
    if (!this.canSendAlone(lastSignOut.dataVersion)) this.cutOff();
  }

  private canSendAlone(version: number | null): boolean {
    if (this.vaultOnItsWay?.version !== version || !this.watch.drive) return false;
    try {
      this.vaultOnItsWay?.prepareRest();
      return true;
    } catch (error) {
      logger.error("BackupRun: The vault can't be sent without the session", error);
      return false;
    }
  }

  /** Where this run was all that kept a signed-out computer from it. */
  async giveLockBack(): Promise<void> {
    const { departure, watch, lock } = this;
    if (!departure || !watch.drive) return;
    // Somebody may be signing in, or have signed out again meanwhile.
    await lock.claimEnded(RELEASE_LIMIT_MS);
    const isWanted = AppModeService.getInstance().getSnapshot().gates.syncLock !== undefined;
    if (isWanted || this.hasLostLock(departure)) return;
    const { dataVersion } = lock.lastSignOut;
    if (dataVersion !== null && CloudKnowledge.getInstance().primaryHasVersion(dataVersion)) {
      await lock.releaseOver(watch.drive);
    } else {
      logger.warn(
        "BackupRun: Changes are not in Google Drive yet; this device keeps the sync lock",
      );
    }
  }

  /** Also when somebody else may have had it in between, or another vault lies in this one's place. */
  private hasLostLock({ timesTaken, database }: Departure): boolean {
    if (this.watch.isLost || timesTaken !== this.lock.timesTaken) return true;
    return database !== DatabaseService.getInstance().getFileIdentity();
  }

  private get isCutOff(): boolean {
    return this.cuts.primary.signal.aborted;
  }

  private hasLookedLately(): boolean {
    return this.lastLook !== null && isFreshReading(this.lastLook.at);
  }

  private async look(): Promise<void> {
    try {
      this.lastLook = { at: await this.watch.look(), failure: null };
    } catch (failure) {
      this.lastLook = { at: platform().clock.now(), failure };
    }
  }
}
