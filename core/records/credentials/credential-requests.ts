/** What the window asks about saved logins. */
import type { Feature } from "../../app/requests";
import { CredentialVaultService } from "./credential-service";

export const credentials: Feature = { requests: { credentials: CredentialVaultService } };
