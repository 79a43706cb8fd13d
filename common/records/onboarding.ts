/** Answers of the first-run wizard: a new vault, or one restored from the cloud. */
import type { SignInProviderInfo } from "../sign-in";
import type { CommandResult, Failure, Success } from "./results";

export type OnboardingStep = "password" | "email" | "done";
export type OnboardingPath = "new" | "restore" | null;

/** A sign-in that the user can still call off by its id while the browser is open. */
export interface EmailSignInRequest {
  provider: string;
  cancellationId?: string;
}

export interface EmailSignInResult {
  success: boolean;
  /** The account already holds a vault of its own, or that couldn't be found out. */
  code?: "own_vault_exists" | "drive_check_failed";
  email?: string;
  error?: string;
}

export type RestoreSignInResult = Success<{ email: string; name?: string | null }> | Failure;

/** One vault found in the cloud; only the newest own one can be restored. */
export interface DiscoveredVault {
  id: string;
  createdBy: string;
  databaseFilename: string;
  lastUpdatedAt: string;
  appVersion: string;
  platform?: string;
  role: "own" | "shared";
  isPreferred: boolean;
  isSelectable: boolean;
}

export type DiscoverVaultsResult =
  | Success<{
      signedInEmail: string;
      vaults: DiscoveredVault[];
      /** Only when nothing but other people's vaults turned up. */
      hadSharedOnly?: true;
    }>
  | (Failure & {
      /** "app_outdated": the vault there was written by a later version of the application. */
      code: "no_session" | "drive_error" | "timeout" | "app_outdated";
    });

export type RestoreUnlockResult =
  | Success
  | (Failure & {
      reason:
        | "failed"
        | "no_session"
        | "no_vault"
        | "wrongPassword"
        | "download"
        | "decrypt"
        | "appOutdated"
        | "windowsKeystore";
    });

export interface OnboardingRequests {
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
  abandonNewVaultForRestore(request: { email?: string }): CommandResult;
  completeRestore(): CommandResult;
  markOnboardingComplete(): boolean;
}

export interface EmailRequests {
  getSupportedProviders(): SignInProviderInfo[];
  getOAuthTimeout(): { timeoutSeconds: number };
  cancelOAuthFlow(request: { provider: string; cancellationId: string }): { success: boolean };
}
