/** How the vault's owner gets access to the data service: the Google sign-in counts there as well. */
import { logger } from "../app/log";
import { apiRequest } from "./api-request";
import { SERVICE_ACCESS_TOKEN, TokenStorage } from "./token-storage";

/** Exchanges Google's word about a person for an access token and keeps it; false when that fails. */
export async function signInToService(identityToken: string): Promise<boolean> {
  try {
    const answer = await apiRequest<{ access_token?: string }>("POST", "/api/v1/auth/google", {
      body: { id_token: identityToken },
    });
    if (!answer?.access_token) throw new Error("The data service gave no access token");
    return await TokenStorage.getInstance().storeToken(SERVICE_ACCESS_TOKEN, answer.access_token);
  } catch (error) {
    logger.warn("Signing in to the data service failed:", error);
    return false;
  }
}

let getOwnerIdentityToken: () => Promise<string | null> = async () => null;

/** The accounts that people sign in with belong to another part of the core, which registers here. */
export function provideOwnerIdentity(getToken: typeof getOwnerIdentityToken): void {
  getOwnerIdentityToken = getToken;
}

let renewal: Promise<boolean> | null = null;

/** Gets a new access token with the owner's Google account; requests made meanwhile share it. */
export function renewServiceAccess(): Promise<boolean> {
  renewal ??= renew().finally(() => {
    renewal = null;
  });
  return renewal;
}

async function renew(): Promise<boolean> {
  const identityToken = await getOwnerIdentityToken();
  return identityToken !== null && signInToService(identityToken);
}
