/** Lets Google vouch for the vault's owner towards a service that knows people by their Google account. */
import { normalizeEmail } from "../../../common/text";
import { logger } from "../../app/log";
import { type OAuthTokenSet, OSKeystoreService } from "../../keys/key-ring-store";
import { getRecoverySession } from "../../keys/recovery-session";
import { SecureWipeService } from "../../keys/secure-memory";
import { SessionManager } from "../../keys/session";
import { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";
import { type DriveClientBundle, GmailAuthService } from "./google-auth";

/** Relatives lend their drives; to the service the household is its owner. A new vault has none yet. */
export function isOwnersAccount(email: string): boolean {
  if (!DatabaseService.getInstance().isOpen()) return true;
  const owner = new EmailRepository().getMasterAccountEmail();
  return !owner || owner.email === normalizeEmail(email);
}

/**
 * A fresh identity token; null when Google gives none, and while nobody is signed in nor has proven in
 * a password reset to be the owner.
 */
export async function getOwnerIdentityToken(): Promise<string | null> {
  const auth = GmailAuthService.getInstance();
  const store = OSKeystoreService.getInstance();
  let tokens: OAuthTokenSet | null = null;
  let connection: DriveClientBundle | null = null;
  try {
    const owner = findOwner();
    tokens = owner && (await store.getEncryptedOAuthData(owner.email));
    if (!owner || !tokens) return null;
    connection = auth.createOAuth2ClientForEmail(owner.email, tokens);
    await connection.oAuth2Client.renew();
    const renewed = auth.getRefreshedCredentialsFromClient(connection.oAuth2Client);
    if (renewed) await store.storeEncryptedOAuthData(owner.email, renewed);
    return renewed?.id_token ?? null;
  } catch (error) {
    logger.warn("Google did not vouch for the vault's owner:", error);
    return null;
  } finally {
    connection?.cleanup();
    SecureWipeService.getInstance().wipeOAuthTokens(tokens);
  }
}

/** Only while the tokens can be read without asking the user to unlock the device. */
function findOwner(): { email: string } | null {
  // A session that has idled out is enough: a first run goes on with it.
  if (SessionManager.getInstance().getCurrentSessionToken()) {
    if (!DatabaseService.getInstance().isOpen()) return null;
    return new EmailRepository().getMasterAccountEmail() ?? null;
  }
  const reset = getRecoverySession();
  return reset?.isOwnerProven ? reset.homeAccount : null;
}
