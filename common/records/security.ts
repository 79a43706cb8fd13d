/** Answers of sign-in and of the master-password reset. */

/** What the device unlocks with; null when it couldn't say. */
export type BiometricType = "touchid" | "faceid" | "windowshello" | "none" | null;

export type LogoutReason = "manual" | "timeout";

export interface BiometricAuthResult {
  success: boolean;
  /** Only when the user dismissed the prompt. */
  cancelled?: true;
  error?: string;
}

/** Whether this device can still open the vault's keys, so that a new password can be set. */
export interface RecoveryCheckResult {
  canReset: boolean;
  /** The vault's main account and its provider, when the reset can go on. */
  primaryEmail?: string;
  provider?: string;
  error?: string;
  /** Only when the user dismissed the prompt. */
  cancelled?: true;
}

export interface EmailOwnershipResult {
  verified: boolean;
  errorCode?: string;
  message?: string;
}

export interface SyncLockAttempt {
  ready: boolean;
  reason?: "blocked" | "offline" | "cancelled" | "failed";
  /** The device that holds the lock, with "blocked". */
  holderDeviceName?: string;
}

/** Both cases carry a sentence for the user. */
export interface ResetStepResult {
  success: boolean;
  message: string;
}

export interface PasswordResetAnswer {
  passwordReset: ResetStepResult;
  /** Always null: the upload goes on behind the answer and shows in the backup status. */
  cloudBackup?: null;
}
