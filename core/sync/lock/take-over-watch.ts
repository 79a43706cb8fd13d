/**
 * Looks every half a minute whether another computer has taken the editing over. Nobody tells this one,
 * and whatever is typed here from then on isn't part of the vault.
 */
import { logger } from "../../app/log";
import { AppModeService } from "../../notices/app-mode";
import { platform } from "../../platform/platform";
import { LockWatch } from "./lock-watch";

const LOOK_EVERY_MS = 30_000;
/** Short, so that a laptop that wakes up looks at once. */
const TICK_MS = 1_000;
/** No machine is so busy: it was asleep, and no connection lives through that. */
const NAP_MS = 10_000;

export class TakeOverWatch {
  private readonly lock = new LockWatch(true);
  private stopTicking: (() => void) | null = null;
  private lastTick = 0;
  private lastLook = 0;
  private isLooking = false;

  start(): void {
    this.stopTicking ??= platform().clock.every(TICK_MS, () => this.tick());
  }

  stop(): void {
    this.stopTicking?.();
    this.stopTicking = null;
    this.lock.close();
  }

  private tick(): void {
    const now = platform().clock.now();
    const hasSlept = Math.abs(now - this.lastTick) > NAP_MS;
    this.lastTick = now;
    const canWrite = AppModeService.getInstance().canWrite();
    if (hasSlept || !canWrite) this.lock.close();
    // Whoever makes the vault writable has just looked.
    if (!canWrite) this.lastLook = now;
    const isDue = Math.abs(now - this.lastLook) >= LOOK_EVERY_MS;
    if (isDue && !this.isLooking) void this.look(now);
  }

  /** Without an answer nothing changes: most often there is no network. */
  private async look(now: number): Promise<void> {
    this.isLooking = true;
    this.lastLook = now;
    try {
      await this.lock.look();
    } catch (error) {
      logger.debug("TakeOverWatch: The edit lock can't be read", error);
      this.lock.close();
    } finally {
      this.isLooking = false;
      // A sign-out doesn't wait for it.
      if (!this.stopTicking) this.lock.close();
    }
  }
}
