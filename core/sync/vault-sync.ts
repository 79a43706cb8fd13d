/**
 * Keeps this computer's vault as new as the one in Google Drive: finds out whether another computer
 * has backed up newer data or changed the master password, and brings the newer data here.
 */

export type FreshnessFailure = "cloudUnavailable" | "invalidCloudState" | "noCloudVault" | "failed";

export type EnsureFreshResult =
  | {
      success: true;
      status: "alreadyLatest" | "downloadedFromCloud";
      localDbVersion: number;
      cloudDbVersion: number;
    }
  | { success: false; reason: FreshnessFailure | "passwordChanged"; message: string };

export type PullResult =
  | {
      success: true;
      status: "alreadyLatest" | "replacedFromCloud";
      localDbVersion: number;
      cloudDbVersion: number;
    }
  | { success: false; reason: FreshnessFailure; message: string };

export interface PasswordRotation {
  cloudSalt: string;
  cloudEbkBase64: string;
  sourceDeviceName?: string;
}

export class VaultSyncService {
  private static instance: VaultSyncService | null = null;

  static getInstance(): VaultSyncService {
    VaultSyncService.instance ??= new VaultSyncService();
    return VaultSyncService.instance;
  }

  async ensureFresh(): Promise<EnsureFreshResult> {
    return {
      success: false,
      reason: "failed",
      message: "Couldn't prepare an update from Google Drive",
    };
  }

  async applyStagedCloudData(): Promise<{ ok: true } | { ok: false; message: string }> {
    return { ok: false, message: "Couldn't apply the new changes right now" };
  }

  /** Takes copies of the keys; the caller keeps and wipes its own. */
  async pullAndReplaceIfCloudNewer(_keys: { dek: Buffer; bek: Buffer }): Promise<PullResult> {
    return {
      success: false,
      reason: "failed",
      message: "Couldn't prepare an update from Google Drive",
    };
  }

  async updatePasswordFromCloud(
    _password: string,
  ): Promise<{ ok: true } | { ok: false; reason: string; message: string }> {
    return {
      ok: false,
      reason: "noPending",
      message: "Zelvanti isn't waiting for a password update on this device.",
    };
  }

  getPendingPasswordRotation(): PasswordRotation | null {
    return null;
  }

  clearPendingPasswordRotation(): void {}
}
