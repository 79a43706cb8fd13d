/** The household's saved logins. */

import { logger } from "../../app/log";
import type { RequestHandlers } from "../../app/requests";
import { failureOf } from "../refusal";
import { CredentialRepository } from "./credential-repository";

const credentials = new CredentialRepository();

export const CredentialVaultService: RequestHandlers<"credentials"> = {
  getById: (id) => credentials.getCredentialById(id),
  list: () => credentials.getAll(),

  create(fields) {
    try {
      const source = fields.source ?? "manual";
      const credential = credentials.create({ ...fields, owner_profile_id: null, source });
      return { success: true, credential };
    } catch (error) {
      return failureOf(error, "Failed to create credential");
    }
  },

  update(id, changes) {
    try {
      return { success: true, credential: credentials.update(id, changes) };
    } catch (error) {
      return failureOf(error, "Failed to update credential");
    }
  },

  delete(id) {
    try {
      return { success: credentials.deleteById(id) };
    } catch (error) {
      return failureOf(error, "Failed to delete credential");
    }
  },
};

/** Never fails: a new vault is complete without it. */
export function ensureDefaultCredential(title: string): void {
  try {
    if (!credentials.getByTitle(title)) credentials.create({ title, source: "bootstrap" });
  } catch (error) {
    logger.error("Failed to ensure default credential", title, error);
  }
}
