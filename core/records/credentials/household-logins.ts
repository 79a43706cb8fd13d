/**
 * What the portals use of the saved logins. Everything happens at once and is part of the running
 * transaction; what doesn't work throws.
 */
import type { Credential, CredentialFields } from "../../../common/records/credentials";
import { CredentialRepository } from "./credential-repository";

const credentials = new CredentialRepository();

export const createCredential = (fields: CredentialFields): Credential =>
  credentials.create(fields);

export const getCredentialById = (id: number): Credential | undefined =>
  credentials.getCredentialById(id);

/** Whoever has this user name at this address; letter case doesn't matter. */
export const getCredentialByUsername = (login: {
  source: string;
  url: string;
  username: string;
}): Credential | undefined => credentials.getByUsername(login);

/** What is absent stays; null clears. */
export const updateCredential = (id: number, changes: Partial<CredentialFields>): Credential =>
  credentials.update(id, changes);

/** Answers whether there was one. One that an account still names is refused. */
export const deleteCredential = (id: number): boolean => credentials.deleteById(id);
