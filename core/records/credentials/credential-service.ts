/** The household's saved logins. */
import { asId } from "../../../common/text";
import { logger } from "../../app/log";
import { answering, failureOf } from "../../app/refusal";
import type { RequestHandlers } from "../../app/requests";
import { CredentialRepository } from "./credential-repository";

const credentials = new CredentialRepository();

export const CredentialVaultService: RequestHandlers<"credentials"> = {
  getById: (id) => credentials.getCredentialById(asId(id)),
  list: () => credentials.getAll(),

  create: (fields) =>
    answering("Failed to create credential", () => {
      const source = fields.source ?? "manual";
      return { credential: credentials.create({ ...fields, owner_profile_id: null, source }) };
    }),
  update: (id, changes) =>
    answering("Failed to update credential", () => ({
      credential: credentials.update(id, changes),
    })),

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
