/** Looks at the edit lock again and again over one connection, for work that must end when it is lost. */
import { platform } from "../../platform/platform";
import type { OpenDrive } from "../cloud/cloud-vault";
import { closeDrive, openDrive, primaryAccount } from "../cloud/primary-drive";
import { getSyncDeviceIdentity } from "../google/device-identity";
import { describeLock, isFreshReading, isHeldBy, MOST_READINGS } from "./lock-file";
import { SyncLockService } from "./sync-lock";

export class LockWatch {
  private readonly service = SyncLockService.getInstance();
  /** Open from the first look on. */
  drive: OpenDrive | null = null;
  /** The last look found the lock free or held elsewhere. */
  isLost = false;
  private isSignedOut = false;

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
      const file = await this.service.read(this.drive);
      if (file && !file.record) break;
      const identity = getSyncDeviceIdentity();
      if (!identity) throw new Error("Sync device identity unavailable");
      if (!file || !isHeldBy(file, identity)) {
        this.isLost = true;
        const isNews = tenure === this.service.tenure && !this.isSignedOut;
        if (isNews) this.service.reportLost(describeLock(file));
        return platform().clock.now();
      }
      if (isFreshReading(file.readAt)) return file.readAt;
    }
    throw new Error("Couldn't read the edit lock from Google Drive");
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
