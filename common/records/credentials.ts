/** Saved logins. */
import type { DeleteResult, RecordResult } from "./results";

export interface Credential {
  id: number;
  title: string;
  username: string | null;
  password: string | null;
  notes: string | null;
  url: string | null;
  owner_profile_id: number | null;
  /** "manual" for the user's own; the others came from the first set-up or a portal. */
  source: string;
  created_at: string;
  updated_at: string;
}

export type CredentialFields = { title: string } & Partial<
  Omit<Credential, "id" | "title" | "created_at" | "updated_at">
>;

export interface CredentialRequests {
  getById(id: number): Credential | null | undefined;
  list(): Credential[];
  create(credential: CredentialFields): RecordResult<{ credential: Credential }>;
  update(id: number, changes: Partial<CredentialFields>): RecordResult<{ credential: Credential }>;
  delete(id: number): DeleteResult;
}
