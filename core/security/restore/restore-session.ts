/**
 * The Google account that a vault is restored from, and the vaults that were found there. Only the
 * memory has it: the account's tokens are stored once there is a vault to store them with.
 */
import type { RestoreSignInResult } from "../../../common/records/onboarding";
import { auditLog, logger } from "../../app/log";
import { readableMessageOf } from "../../app/refusal";
import { isAskingPageGone } from "../../app/requests";
import type { OAuthTokenSet } from "../../keys/key-ring-store";
import { SecureWipeService } from "../../keys/secure-memory";
import type { OpenDrive } from "../../sync/cloud/cloud-vault";
import { EmailSignInService } from "../../sync/google/email-sign-in";
import { StorageProviderFactory } from "../../sync/google/storage-providers";
import type { FoundVault } from "./vault-search";

export interface RestoreAccount {
  email: string;
  provider: string;
  tokens: OAuthTokenSet;
}

export interface RestoreSession extends RestoreAccount {
  /** The user's own of the last search, the newest first. */
  vaults: FoundVault[];
}

let current: RestoreSession | null = null;

export function getRestoreSession(): RestoreSession | null {
  return current;
}

export function clearRestoreSession(): void {
  SecureWipeService.getInstance().wipeOAuthTokens(current?.tokens);
  current = null;
}

export async function signInForRestore(
  provider: string,
  cancellationId?: string,
): Promise<RestoreSignInResult> {
  const audit = (details: object) =>
    auditLog("ONBOARDING", { stage: "restore_email_setup", ...details, provider });
  const refuse = (error: string) => {
    audit({ success: false, reason: "oauth_failed" });
    return { success: false as const, error };
  };
  logger.debug("Restore: signing in with", provider);
  clearRestoreSession();
  try {
    const signIns = EmailSignInService.getInstance();
    const answer = await signIns.signInWithDriveAccess(provider, cancellationId);
    if (!answer.success) return refuse(answer.error || "Sign-in failed");
    const { email, name, tokens } = answer;
    // Nobody would clear the session that a page has left behind.
    if (!email || !tokens || isAskingPageGone()) return refuse("Sign-in failed. Please try again.");
    clearRestoreSession();
    current = { email, provider, tokens, vaults: [] };
    audit({ success: true });
    return { success: true, email, name };
  } catch (error) {
    logger.error("Restore: the sign-in failed", error);
    clearRestoreSession();
    audit({ success: false, reason: "setup_failed" });
    return { success: false, error: readableMessageOf(error) ?? "Unknown error" };
  }
}

/** Leaves the account with the tokens as Google has renewed them meanwhile. */
export async function withAccountsDrive<Answer>(
  account: RestoreAccount,
  work: (drive: OpenDrive) => Promise<Answer>,
): Promise<Answer> {
  const { email, provider, tokens } = account;
  const storage = StorageProviderFactory.getStorageService(provider);
  const clients = storage.createOAuthClientFromTokens(email, tokens);
  try {
    return await work({ storage, email, clients });
  } finally {
    const renewed = storage.getClientCredentials(clients);
    // A session that was cleared meanwhile stays so.
    if (renewed && account.tokens.access_token) account.tokens = renewed;
    clients.cleanup();
  }
}
