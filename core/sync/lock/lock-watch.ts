/** Looks at the edit lock again and again over one connection, for work that must end when it is lost. */
import { platform } from "../../platform/platform";
import type { OpenDrive } from "../cloud/cloud-vault";
import { closeDrive, openDrive, primaryAccount } from "../cloud/primary-drive";
import { getSyncDeviceIdentity } from "../google/device-identity";
import {
  describeLock,
  isFreshReading,
  isHeldBy,
  isUnchanged,
  type LockFile,
  MOST_READINGS,
  readLockFile,
} from "./lock-file";
import { SyncLockService } from "./sync-lock";

export class LockWatch {
  private readonly service = SyncLockService.getInstance();
  /** Open from the first look on. */
  drive: OpenDrive | null = null;
  /** The last look found the lock free or held elsewhere. */
  isLost = false;
  private isSignedOut = false;
  /** The lock as it was last read, if it was this computer's. */
  private own: LockFile | null = null;

  /** With `holdsLine` the connection stays open however long the next look takes to come. */
  constructor(private readonly holdsLine = false) {}

  /**
   * Answers when the lock was seen. A lock that is free or held elsewhere is reported, which ends
   * this computer's tenure. Rejects when the lock can't be read.
   */
  async look(): Promise<number> {
    const { tenure } = this.service;
    for (let reading = 1; reading <= MOST_READINGS; reading++) {
      this.drive ??= await this.open();
      this.own = null;
      const file = await readLockFile(this.drive);
      if (file && !file.record) break;
      const identity = getSyncDeviceIdentity();
      if (!identity) throw new Error("Sync device identity unavailable");
      if (!file || !isHeldBy(file, identity)) {
        this.isLost = true;
        const isNews = tenure === this.service.tenure && !this.isSignedOut;
        if (isNews) this.service.reportLost(describeLock(file));
        return platform().clock.now();
      }
      this.own = file;
      if (isFreshReading(file.readAt)) return file.readAt;
    }
    throw new Error("Couldn't read the edit lock from Google Drive");
  }

  /**
   * The same, for whoever looks often and writes nothing: reads the lock only when its file has changed.
   * It was the first of all when it was found, so every other one was made later and doesn't count.
   */
  async glance(): Promise<void> {
    this.drive ??= await this.open();
    if (this.own && (await isUnchanged(this.drive, this.own))) return;
    await this.look();
  }

  private async open(): Promise<OpenDrive> {
    const drive = await openDrive(primaryAccount("SyncLockService"));
    if (this.holdsLine) drive.clients.oAuth2Client.holdLine();
    return drive;
  }

  /** From now on no tenure ends with the lock. */
  leaveSession(): void {
    this.isSignedOut = true;
    this.drive?.clients.leaveSession();
  }

  close(): void {
    if (this.drive) closeDrive(this.drive);
    this.drive = null;
  }
}
