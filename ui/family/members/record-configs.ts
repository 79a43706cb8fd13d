/**
 * The seven kinds of number and address that a member can have: five identity documents, one of each
 * at most, and any number of contacts. How they are shown, added and removed is written once; what
 * differs stands here.
 */
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import type { EntityTableName } from "../../../common/records/documents";
import type { FamilyResult, ProfileIdentity } from "../../../common/records/family";
import { capitalized, normalizeEmail } from "../../../common/text";
import type { IconName } from "../../shell/icons";
import { messageOf } from "../../shell/message-of";
import { profileService } from "../../shell/people/profile-service";
import type { SensitiveValueType } from "../../shell/privacy/masking";
import { type AddingMethod, type ContactType, type DetailType, trackFamily } from "./family-events";

/** A stored number or address. */
export interface Entry {
  /**
   * The id of the stored number or address, not of the member. It is what add takes as known when
   * a candidate is picked.
   */
  id: number;
  value: string;
}

/**
 * A blocked write is an answer too and doesn't reject, so callers have to tell the two kinds apart
 * before they read a result.
 */
type Change = Promise<FamilyResult | WriteBlockedReply>;

/**
 * What identity documents and contacts have in common, so that one dialog can serve both.
 * identityDocument and contactRecord below fill it in; remove is absent because the two need
 * different arguments.
 */
export interface RecordConfig {
  label: string;
  icon: IconName;
  /** How privacy mode hides it. */
  mask: SensitiveValueType;
  dialogTitle: string;
  fieldLabel: string;
  placeholder: string;
  submitLabel: string;
  /** Said when the core's answer has no words of its own, and when there is none. */
  added: string;
  addingFailed: string;
  nothingGiven: string;
  /**
   * Brings typed text into the form in which this kind is kept. It only tidies and reports no
   * error, so it doesn't tell whether a number is valid.
   */
  normalize(typed: string): string;
  /** "PAN numbers" */
  candidates: string;
  /** What this member could be given: it is offered while one is typed. */
  listCandidates(profileId: number): Promise<Entry[]>;
  /**
   * Gets the error because contacts show its message; identity documents ignore it and use a fixed
   * sentence.
   */
  candidatesFailed(error: unknown): string;
  /** Known ones are added by their id. */
  add(profileId: number, known: number | undefined, typed: string | undefined): Change;
  trackAdded(method: AddingMethod): void;
  trackAddFailed(): void;
}

/**
 * A member has at most one document of each kind, so the profile alone says which one to remove.
 */
export interface IdentityDocumentConfig extends RecordConfig {
  table: EntityTableName;
  detailType: DetailType;
  remove(profileId: number): Change;
}

/**
 * A member can have several contacts of one type, so removing needs the id of the contact as well.
 */
export interface ContactRecordConfig extends RecordConfig {
  remove(profileId: number, id: number): Change;
}

type StoredDocument = { id: number } & ({ pan: string } | { identifier: string });

/**
 * A PAN keeps its number under pan and the other kinds under identifier; testing for the key picks
 * the right one. Used for the member's own documents and for the candidates, so both look the same
 * to the interface.
 */
export function documentEntry(stored: StoredDocument): Entry {
  return { id: stored.id, value: "pan" in stored ? stored.pan : stored.identifier };
}

interface IdentityParts
  extends Pick<IdentityDocumentConfig, "label" | "table" | "detailType" | "add" | "remove"> {
  /** Inside a sentence. */
  called: string;
  /** Those that nobody has. */
  listUnlinked(): Promise<StoredDocument[]>;
}

/**
 * Makes the texts and handlers from a few parts. The label stands in titles and the called form
 * inside sentences: a driving license gives "Add Driving License" but "Failed to add driving
 * license. Try again." called and listUnlinked are taken out first, so that the spread doesn't
 * carry them into the config.
 */
function identityDocument({ called, listUnlinked, ...parts }: IdentityParts) {
  const { label, detailType } = parts;
  const field = `${capitalized(called)} number`;
  return {
    ...parts,
    icon: "id-card",
    mask: detailType === "pan" ? "pan" : "identifier",
    dialogTitle: `Add ${label}`,
    fieldLabel: field,
    placeholder: field,
    submitLabel: `Add ${label}`,
    added: `${capitalized(called)} added.`,
    addingFailed: `Failed to add ${called}. Try again.`,
    nothingGiven: `Select a ${label} or enter a new number.`,
    // Upper case as well as trimmed, so " ab12 " and "AB12" come out as the same number.
    normalize: (typed) => typed.trim().toUpperCase(),
    candidates: `${label} numbers`,
    // Needs no profileId, unlike the contacts: a document that nobody has can be offered to any
    // member.
    listCandidates: async () => (await listUnlinked()).map(documentEntry),
    candidatesFailed: () => `Failed to load available ${label}s. Try again.`,
    trackAdded: (method) => trackFamily("identity_added", { detail_type: detailType, method }),
    trackAddFailed: () => trackFamily("identity_add_failed", { detail_type: detailType }),
  } satisfies IdentityDocumentConfig;
}

/**
 * The mapped type demands an entry for each key of ProfileIdentity, so a new kind fails to compile
 * until it has one. The key order decides the order of the tiles in PersonalTab. The service's
 * functions are handed over without their object, so they must not rely on this.
 */
export const identityDocumentConfigMap: {
  [Type in keyof Required<ProfileIdentity>]: IdentityDocumentConfig;
} = {
  pan: identityDocument({
    label: "PAN",
    called: "PAN",
    table: "pans",
    detailType: "pan",
    listUnlinked: profileService.listUnlinkedPans,
    // Gives the positional arguments the names that the service expects for this kind. The id and
    // the typed value both go along, and either may be undefined. The other kinds do the same.
    add: (profileId, panId, panValue) =>
      profileService.addPanToProfile({ profileId, panId, panValue }),
    remove: profileService.removePan,
  }),
  aadhaar: identityDocument({
    label: "Aadhaar",
    called: "Aadhaar",
    table: "aadhaars",
    detailType: "aadhaar",
    listUnlinked: profileService.listUnlinkedAadhaars,
    add: (profileId, aadhaarId, aadhaarValue) =>
      profileService.addAadhaarToProfile({ profileId, aadhaarId, aadhaarValue }),
    remove: profileService.removeAadhaar,
  }),
  drivingLicense: identityDocument({
    label: "Driving License",
    called: "driving license",
    table: "driving_licenses",
    detailType: "driving_license",
    listUnlinked: profileService.listUnlinkedDrivingLicenses,
    add: (profileId, drivingLicenseId, drivingLicenseValue) =>
      profileService.addDrivingLicenseToProfile({
        profileId,
        drivingLicenseId,
        drivingLicenseValue,
      }),
    remove: profileService.removeDrivingLicense,
  }),
  voterId: identityDocument({
    label: "Voter ID",
    called: "Voter ID",
    table: "voter_ids",
    detailType: "voter_id",
    listUnlinked: profileService.listUnlinkedVoterIds,
    add: (profileId, voterIdId, voterIdValue) =>
      profileService.addVoterIdToProfile({ profileId, voterIdId, voterIdValue }),
    remove: profileService.removeVoterId,
  }),
  passport: identityDocument({
    label: "Passport",
    called: "Passport",
    table: "passports",
    detailType: "passport",
    listUnlinked: profileService.listUnlinkedPassports,
    add: (profileId, passportId, passportValue) =>
      profileService.addPassportToProfile({ profileId, passportId, passportValue }),
    remove: profileService.removePassport,
  }),
};

/**
 * The parts that email and phone have to state themselves; contactRecord derives the rest from
 * type and called.
 */
interface ContactParts
  extends Pick<
    ContactRecordConfig,
    "fieldLabel" | "placeholder" | "icon" | "normalize" | "listCandidates" | "add" | "remove"
  > {
  type: ContactType;
  /** Inside a sentence. */
  called: string;
}

/**
 * type is more than a word in the texts: it also picks the mask and goes into the tracked events.
 * For a phone the button says "Add phone", while a failure says "Failed to add phone number. Try
 * again."
 */
function contactRecord({ type, called, ...parts }: ContactParts) {
  const label = capitalized(type);
  return {
    ...parts,
    label,
    mask: type,
    dialogTitle: `Add ${label}`,
    submitLabel: `Add ${type}`,
    added: `${capitalized(called)} added.`,
    addingFailed: `Failed to add ${called}. Try again.`,
    nothingGiven: `Select an existing ${label} or enter a new one.`,
    candidates: `${label}s`,
    // The error's own message comes first; the fixed sentence is for an error without one.
    candidatesFailed: (error) =>
      messageOf(error) || `Failed to load available ${label}s. Try again.`,
    trackAdded: (method) => trackFamily("contact_added", { contact_type: type, method }),
    trackAddFailed: () => trackFamily("contact_add_failed", { contact_type: type }),
  } satisfies ContactRecordConfig;
}

/** Several members can share one address or number, so all are offered but the member's own. */
export const contactRecordConfigMap: { [Type in ContactType]: ContactRecordConfig } = {
  email: contactRecord({
    type: "email",
    called: "email",
    icon: "mail",
    fieldLabel: "Email address",
    placeholder: "Email",
    normalize: normalizeEmail,
    // The profileId is passed on so that the member's own addresses can be left out. The rows
    // carry their text under email, which becomes value here.
    listCandidates: async (profileId) =>
      (await profileService.listEmails(profileId)).map(({ id, email }) => ({ id, value: email })),
    add: (profileId, emailId, emailValue) =>
      profileService.addEmailToProfile({ profileId, emailId, emailValue }),
    remove: (profileId, emailId) => profileService.removeEmailFromProfile({ profileId, emailId }),
  }),
  phone: contactRecord({
    type: "phone",
    called: "phone number",
    icon: "phone",
    fieldLabel: "Phone number",
    placeholder: "Phone number",
    // Only the ends are trimmed. Spaces inside stay, so " 98 76 " becomes "98 76".
    normalize: (typed) => typed.trim(),
    listCandidates: async (profileId) =>
      (await profileService.listPhones(profileId)).map(({ id, phone }) => ({ id, value: phone })),
    add: (profileId, phoneId, phoneValue) =>
      profileService.addPhoneToProfile({ profileId, phoneId, phoneValue }),
    // The config takes two plain arguments, the service one object.
    remove: (profileId, phoneId) => profileService.removePhoneFromProfile({ profileId, phoneId }),
  }),
};
