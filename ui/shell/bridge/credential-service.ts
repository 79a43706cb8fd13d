/** Stored logins: of the passwords page, and of every account that is kept in step with a portal. */
import { buildFacade, failure, rethrow, unavailable } from "./facade";

export const credentialService = buildFacade("CredentialService", (api) => api.credentials, {
  getById: { fails: rethrow, outside: undefined },
  list: { fails: rethrow, outside: [] },
  create: { fails: failure("Failed to create credential"), outside: unavailable },
  update: { fails: failure("Failed to update credential"), outside: unavailable },
  delete: { fails: failure("Failed to delete credential"), outside: unavailable },
});
