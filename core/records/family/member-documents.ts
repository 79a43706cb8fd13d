/** A member's identity documents: at most one of each kind, and each has one holder. */
import type {
  FamilyProfile,
  IdentityAdded,
  IdentityRemoved,
  ProfileIdentity,
} from "../../../common/records/family";
import { capitalized, isFiniteNumber } from "../../../common/text";
import { Refusal } from "../../app/refusal";
import { familyAnswer, refused } from "./family-answer";
import { IdentityRepository, type IdentityTable } from "./identity-documents";
import { MemberRemoval } from "./member-removal";
import { ProfileLinkRepository } from "./profile-links";
import { ProfileRepository } from "./profiles";

/**
 * The wording for a kind of document, and the field under which the answer holds it.
 */
interface Kind {
  field: keyof ProfileIdentity;
  called: string;
  /** "choose an available PAN or enter a new PAN" */
  newOne?: string;
  /**
   * The sign in "We couldn’t remove"; without it the straight one is used.
   */
  apostrophe?: "’";
  /** Where it is asked without a member, instead of the sentence for any other failure. */
  withoutMember?: string;
}

/**
 * The Record type makes the compiler ask for an entry when a table is added to the identity
 * documents.
 */
const KINDS: Record<IdentityTable, Kind> = {
  pans: { field: "pan", called: "PAN", apostrophe: "’" },
  aadhaars: { field: "aadhaar", called: "Aadhaar" },
  driving_licenses: {
    field: "drivingLicense",
    called: "driving license",
    newOne: "one",
    withoutMember: "Invalid profile ID. Please refresh and try again.",
  },
  voter_ids: {
    field: "voterId",
    called: "Voter ID",
    withoutMember: "Failed to remove Voter ID. Please try again.",
  },
  passports: {
    field: "passport",
    called: "Passport",
    withoutMember: "Failed to remove Passport. Please try again.",
  },
};

const profiles = new ProfileRepository();
const links = new ProfileLinkRepository();

/**
 * A kind that the member has no document of is missing from the answer, not null in it.
 */
export function getProfileIdentity(profileId: number): ProfileIdentity {
  const entries = Object.entries(KINDS).flatMap(([table, { field }]) => {
    // Primary links come first, so this is the primary one if there is any. An empty list gives
    // undefined, and the next line then looks up nothing.
    const [link] = links.getLinksByProfileAndType(profileId, table as IdentityTable);
    const found = link && new IdentityRepository(table as IdentityTable).getById(link.entity_id);
    if (!found) return [];
    const { name, ...entry } = found;
    // The name that is written on it is only told of a PAN.
    return [[field, { ...entry, profile_id: profileId, ...(table === "pans" && { name }) }]];
  });
  return Object.fromEntries(entries);
}

/** By its id when it is known already, else by its value. */
export function addIdentity(
  table: IdentityTable,
  profileId: number,
  knownId: number | undefined,
  value: string | undefined,
): IdentityAdded {
  // Without a word of its own the kind's name is repeated: "enter a new PAN", but "enter a new
  // one" for a driving license.
  const { called, newOne = called } = KINDS[table];
  const failed = `Failed to add the ${called}. Please try again.`;
  if (!isFiniteNumber(profileId)) return refused(failed);
  return familyAnswer(`Failed to add ${called} to profile`, failed, () => {
    const documents = new IdentityRepository(table);
    const isKnown = isFiniteNumber(knownId);
    // A value such as " - " has no letter or digit of any script and counts as none. The empty
    // string is needed because a regular expression would test undefined as the word "undefined",
    // which has letters.
    if (!isKnown && !/[\p{L}\p{N}]/u.test(value ?? ""))
      return refused(`Please choose an available ${called} or enter a new ${newOne} to continue.`);
    const profile = profiles.getProfileById(profileId);
    if (!profile || (isKnown && !documents.getById(knownId)))
      return refused(`Failed to add the ${called}. Please refresh and try again.`);
    // A value that is stored already gives the id of its row, so a PAN that came with a statement
    // is linked and not stored twice.
    const id = isKnown ? knownId : documents.createOrUpdate(value ?? "").id;
    // As a primary link it is refused when the member has a primary one of this kind, which keeps
    // him to one.
    links.createLink(profileId, table, id, true);
    const message = `${capitalized(called)} added successfully.`;
    // Read after the link was made, so the new document is in it.
    return { status: "success", message, profile, identity: getProfileIdentity(profileId) };
  });
}

export function removeIdentity(table: IdentityTable, profileId: number): IdentityRemoved {
  const { called, apostrophe = "'", withoutMember } = KINDS[table];
  const failed = `We couldn${apostrophe}t remove the ${called}. Please try again.`;
  if (!isFiniteNumber(profileId)) return refused(withoutMember ?? failed);
  return familyAnswer(`Failed to remove ${called} from profile`, failed, () => {
    // Just the first link is taken away; a further one that isn't primary would stay.
    const [link] = links.getLinksByProfileAndType(profileId, table);
    if (!link) throw new Refusal(`This profile does not have a linked ${called} to remove.`);
    // Unlike a contact, the document doesn't simply stay: its attachments are cleaned up, and its
    // row goes too unless another member or a folio still needs it.
    new MemberRemoval().removeLinked(profileId, table, link.entity_id);
    // The link could not have been without the member.
    const data = profiles.getProfileById(profileId) as FamilyProfile;
    return { status: "success", message: `${capitalized(called)} removed successfully.`, data };
  });
}
