/**
 * The edit lock in the primary account's Drive: one computer at a time may change the vault. This
 * service takes it, gives it back, and tells who holds it.
 */

/** The Drive account that keeps the lock file; named by callers only while the vault is closed. */
export interface SyncLockAccount {
  email: string;
  provider: string;
}

/** Content of "sync_lock.json". */
export interface SyncLockRecord {
  syncLockProtocolVersion: 1;
  state: "held" | "free";
  deviceId: string;
  deviceName: string;
  platform: string;
  appVersion: string;
  lockedAt: string;
  lastExtendedAt: string;
}

export interface SyncLockAcquireOptions {
  email?: string;
  provider?: string;
  /** Takes the lock even from another computer. */
  force?: boolean;
}

export type SyncLockAcquireResult =
  | { outcome: "held"; fileId: string; lock: SyncLockRecord }
  | { outcome: "blocked"; fileId: string; lock?: SyncLockRecord }
  | { outcome: "error"; error: string };

export type SyncLockPeekResult =
  | { ok: true; state: "free" }
  | { ok: true; state: "held"; holderDeviceId?: string; holderDeviceName?: string }
  | { ok: false; reason: "unavailable" | "unreadable" | "error"; message: string };

export interface SyncLockReleaseResult {
  success: boolean;
  error?: string;
}

export class SyncLockService {
  private static instance: SyncLockService | null = null;

  static getInstance(): SyncLockService {
    SyncLockService.instance ??= new SyncLockService();
    return SyncLockService.instance;
  }

  async acquire(_options: SyncLockAcquireOptions = {}): Promise<SyncLockAcquireResult> {
    return { outcome: "error", error: "The edit lock isn't built yet" };
  }

  async peek(): Promise<SyncLockPeekResult> {
    return { ok: false, reason: "error", message: "The edit lock isn't built yet" };
  }

  async release(_account?: SyncLockAccount): Promise<SyncLockReleaseResult> {
    return { success: false, error: "The edit lock isn't built yet" };
  }

  async revalidateOwnershipAfterSync(): Promise<void> {}
}
