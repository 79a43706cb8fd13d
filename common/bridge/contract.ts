/**
 * Everything the window can ask the core for: each group of operations with their arguments and
 * answers, as the core serves them. Both sides are typed from here. An operation added here needs
 * its line in the table of `operations.ts`.
 */
import type { AccountProfile, SignInProvider } from "../records/account";
import type { AppModeSnapshot } from "../records/app-mode";
import type {
  AddDriveResult,
  BackupSyncResult,
  DriveMetadata,
  OrphanCleanupResult,
  ReconnectResult,
  SyncStatus,
} from "../records/backup";
import type { DevicesStatus } from "../records/devices";
import type { NotificationRecord } from "../records/notifications";
import type {
  DiscoverVaultsResult,
  EmailSignInRequest,
  EmailSignInResult,
  OnboardingPath,
  OnboardingStep,
  RestoreSignInResult,
  RestoreUnlockResult,
} from "../records/onboarding";
import type { CommandResult } from "../records/results";
import type {
  BiometricAuthResult,
  BiometricType,
  EmailOwnershipResult,
  LogoutReason,
  PasswordResetAnswer,
  RecoveryCheckResult,
  ResetStepResult,
  SyncLockAttempt,
} from "../records/security";

export interface Requests {
  onboarding: {
    checkStatus(): boolean;
    getStep(): OnboardingStep;
    getPath(): OnboardingPath;
    setPath(path: OnboardingPath): CommandResult;
    setupPassword(password: string): boolean;
    emailSignIn(request: EmailSignInRequest): EmailSignInResult;
    restoreEmailSignIn(request: EmailSignInRequest | string): RestoreSignInResult;
    restoreClearSession(): CommandResult;
    restoreDiscoverVaults(): DiscoverVaultsResult;
    restoreUnlock(request: { password: string } | string): RestoreUnlockResult;
    abandonNewVaultForRestore(request: { email: string }): CommandResult;
    completeRestore(): CommandResult;
    markOnboardingComplete(): boolean;
  };

  tours: {
    isCompleted(tourId: string): boolean;
    markCompleted(tourId: string): boolean;
  };

  security: {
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
  };

  email: {
    getSupportedProviders(): SignInProvider[];
    getOAuthTimeout(): { timeoutSeconds: number };
    cancelOAuthFlow(request: { provider: string; cancellationId: string }): { success: boolean };
  };

  account: {
    getProfile(): AccountProfile | null;
  };

  appMode: {
    getSnapshot(): AppModeSnapshot;
    ensureReady(options?: { resume?: boolean; forceAcquireLock?: boolean }): { canWrite: boolean };
    getDevicesStatus(): DevicesStatus;
    updatePasswordFromCloud(request: {
      password: string;
    }): { ok: true; canWrite: boolean } | { ok: false; reason: string; message: string };
    applyDownloadedCloudData(): { ok: true } | { ok: false; message: string };
  };

  background: {
    /** Oldest first. */
    getNotifications(): NotificationRecord[];
    markNotificationRead(id: string): CommandResult;
    clearNotifications(): CommandResult;
    /** Opens a web or mail link with the program that the system has for it. */
    openExternal(url: string): CommandResult;
  };

  backup: {
    getSyncStatus(): SyncStatus;
    /** Every drive when no ids are given. */
    triggerSync(emailIds?: number[], force?: boolean): BackupSyncResult[];
    reconnectEmail(emailId: number): ReconnectResult;
    removeDrive(emailId: number): CommandResult;
    addDrive(request: EmailSignInRequest): AddDriveResult;
    getDriveMetadata(email: string): DriveMetadata;
    cleanupOrphanedFiles(emailId: number): OrphanCleanupResult;
  };

  app: {
    getVersion(): string;
    /** Null while the vault is closed. */
    getDbSchemaVersion(): number | null;
    getVaultLocation(): { vaultPath: string };
    openVaultFolder(): CommandResult;
  };

  /** Acts on the window that asks. */
  window: {
    minimize(): void;
    maximize(): void;
    close(): void;
    isMaximized(): boolean;
    isFullScreen(): boolean;
    toggleFullScreen(): void;
  };
}
