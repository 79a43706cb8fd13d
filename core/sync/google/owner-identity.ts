/** Lets Google vouch for the vault's owner towards a service that knows people by their Google account. */
import { normalizeEmail } from "../../../common/text";
import { logger } from "../../app/log";
import { OSKeystoreService } from "../../security/key-ring-store";
import { SecureWipeService } from "../../security/secure-memory";
import { SessionManager } from "../../security/session";
import { DatabaseService } from "../../store/database";
import { EmailRepository } from "./email-accounts";
import { type DriveClientBundle, GmailAuthService, type OAuthTokenSet } from "./google-auth";

/** Relatives lend their drives; to the service the household is its owner. A new vault has none yet. */
export function isOwnersAccount(email: string): boolean {
  if (!DatabaseService.getInstance().isOpen()) return true;
  const owner = new EmailRepository().getMasterAccountEmail();
  return !owner || owner.email === normalizeEmail(email);
}

/** A fresh identity token; null while nobody is signed in, and when Google gives none. */
export async function getOwnerIdentityToken(): Promise<string | null> {
  // Without a session, reading the tokens would ask the user to unlock the device. One that has idled
  // out is enough: a first run goes on with it.
  if (
    !SessionManager.getInstance().getCurrentSessionToken() ||
    !DatabaseService.getInstance().isOpen()
  )
    return null;
  const auth = GmailAuthService.getInstance();
  const store = OSKeystoreService.getInstance();
  let tokens: OAuthTokenSet | null = null;
  let connection: DriveClientBundle | null = null;
  try {
    const owner = new EmailRepository().getMasterAccountEmail();
    tokens = owner ? await store.getEncryptedOAuthData(owner.email) : null;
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
