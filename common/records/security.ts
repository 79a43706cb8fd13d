/** Answers of sign-in and of the master-password reset. */
import type { CommandResult } from "./results";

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
  /** What stands in the way, where it has a sentence of its own: once it is gone, trying again helps. */
  message?: string;
}

export const DRIVE_UNREACHABLE =
  "Can't reach Google Drive right now. Check your connection and try again.";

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

export interface SecurityRequests {
  verifyPassword(password: string): boolean;
  authenticateWithBiometrics(reason?: string): BiometricAuthResult;
  isBiometricAvailable(): boolean;
  getBiometricType(): BiometricType;
  validateRecoveryKeysAndFetchEmail(): RecoveryCheckResult;
  verifyEmailOwnership(request?: { cancellationId?: string }): EmailOwnershipResult;
  acquireSyncLock(): SyncLockAttempt;
  resetPassword(newPassword: string): PasswordResetAnswer;
  commitPasswordReset(): PasswordResetAnswer;
  retryPasswordResetUpload(): ResetStepResult;
  cleanupPasswordResetSession(): CommandResult;
  logout(reason?: LogoutReason): boolean;
  clearRecoverySession(): boolean;
  checkAuth(): boolean;
  updateActivity(): boolean;
  checkTimeout(): boolean;
  /** Seconds. */
  getTimeout(): number;
  setTimeout(seconds: number): boolean;
  setWindowTitle(title: string): boolean;
}
