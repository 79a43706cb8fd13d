/**
 * What the other domains use of the family: members, and the PANs, phones and links that statements
 * and portals bring along. Everything happens at once and is part of the running transaction.
 */
import type { FamilyProfile, PanRecord } from "../../../common/records/family";
import type { ImportSaveResult } from "../../../common/records/statements";
import { IdentityRepository } from "./identity-documents";
import { PhoneRepository } from "./phones";
import { type LinkedTable, ProfileLinkRepository } from "./profile-links";
import { ProfileResolver, type ResolvedProfile } from "./profile-resolver";
import { type ProfileFields, ProfileRepository } from "./profiles";

export type { LinkedTable, ResolvedProfile };

const profiles = new ProfileRepository();
const pans = new IdentityRepository("pans");
const phones = new PhoneRepository();
const links = new ProfileLinkRepository();
const resolver = new ProfileResolver();

/** Answers the new member's id; a name that somebody bears already is refused. */
export const createProfile = (profile: { name: string } & ProfileFields): number =>
  profiles.createProfile(profile);

export const getProfileById = (id: number): FamilyProfile | undefined =>
  profiles.getProfileById(id);

export const listProfiles = (): FamilyProfile[] => profiles.listProfiles();

export const getProfileByName = (name: string): FamilyProfile | undefined =>
  profiles.getProfileByName(name);

/** The name on a known PAN is replaced by another one, and never by none. */
export const createOrUpdatePan = (pan: string, holderName?: string | null): ImportSaveResult =>
  pans.createOrUpdate(pan, holderName);

export const getPanByPanNumber = (pan: string): PanRecord | undefined => pans.getByValue(pan);

export const createOrUpdatePhone = (phone: string): ImportSaveResult =>
  phones.createOrUpdatePhone(phone);

/** Unless said otherwise, identity documents are a member's primary ones, and contacts aren't. */
export const createLink = (
  profileId: number,
  table: LinkedTable,
  entityId: number,
  isPrimary?: boolean,
): void => links.createLink(profileId, table, entityId, isPrimary);

/** The primary link first. */
export const getLinksByProfileAndType = (profileId: number, table: LinkedTable) =>
  links.getLinksByProfileAndType(profileId, table);

/** By a member's primary PAN, given as it is stored. */
export const resolveFromPan = (pan: string): ResolvedProfile | undefined =>
  resolver.resolveFromPan(pan);

export const isMembersEmail = (email: string): boolean => resolver.listByEmail(email).length > 0;

/** An address that several members share resolves to nobody. */
export const resolveFromEmailIfUnique = (email: string): ResolvedProfile | undefined =>
  resolver.resolveFromEmailIfUnique(email);

/** By the name, else by an e-mail address that only one member has. */
export const resolveForDematHolder = (
  name: string | null | undefined,
  email: string | null | undefined,
): ResolvedProfile | undefined => resolver.resolveForDematHolder(name, email);

/** A provident-fund account names its member and no address. */
export const resolveForEpfHolder = (name: string | null | undefined): ResolvedProfile | undefined =>
  resolver.resolveFromExactName(name);
