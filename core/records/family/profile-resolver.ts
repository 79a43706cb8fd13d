/** Finds the member whom a statement or a portal means by a PAN, an e-mail address or a name. */
import { normalizeEmail } from "../../../common/text";
import { BaseRepository } from "../../store/base-repository";
import { ProfileRepository } from "./profiles";

export interface ResolvedProfile {
  profileId: number;
  profileName: string;
}

export class ProfileResolver extends BaseRepository {
  /** Only by a member's primary PAN, written as it is stored. */
  resolveFromPan(pan: string): ResolvedProfile | undefined {
    return this.get(
      `SELECT profiles.id AS profileId, profiles.name AS profileName FROM pans
         JOIN profile_links ON entity_table = 'pans' AND entity_id = pans.id AND is_primary = 1
         JOIN profiles ON profiles.id = profile_id
       WHERE pan = ?`,
      [pan],
    );
  }

  /** An address that several members share says nothing. */
  resolveFromEmailIfUnique(email: string): ResolvedProfile | undefined {
    const found = this.listByEmail(email);
    return found.length === 1 ? found[0] : undefined;
  }

  listByEmail(email: string): ResolvedProfile[] {
    return this.all(
      `SELECT profiles.id AS profileId, profiles.name AS profileName FROM emails
         JOIN profile_links ON entity_table = 'emails' AND entity_id = emails.id
         JOIN profiles ON profiles.id = profile_id
       WHERE email = ?`,
      [normalizeEmail(email)],
    );
  }

  /** Portals write some names with several blanks between the words; members have single ones. */
  resolveFromExactName(given: string | null | undefined): ResolvedProfile | undefined {
    const name = given?.replace(/\s+/g, " ").trim();
    const profile = name ? new ProfileRepository().getProfileByName(name) : undefined;
    return profile && { profileId: profile.id, profileName: profile.name };
  }

  resolveForDematHolder(
    name: string | null | undefined,
    email: string | null | undefined,
  ): ResolvedProfile | undefined {
    const byName = this.resolveFromExactName(name);
    return byName ?? (email?.trim() ? this.resolveFromEmailIfUnique(email) : undefined);
  }
}
