/** What the window asks about the family's members. */
import { asId } from "../../../common/text";
import type { Feature, RequestHandlers } from "../../app/requests";
import { EmailRepository } from "../../store/email-accounts";
import { createProfile, deleteProfile, updateProfile } from "./family-service";
import { addContact, getProfileContacts, removeContact } from "./member-contacts";
import { addIdentity, getProfileIdentity, removeIdentity } from "./member-documents";
import { PhoneRepository } from "./phones";
import { ProfileLinkRepository } from "./profile-links";
import { ProfileRepository } from "./profiles";

/**
 * Made once, when the module loads, and kept while vaults change: the tests open a new one before
 * each test. The repositories therefore have to find the open database at each call.
 */
const profiles = new ProfileRepository();
const links = new ProfileLinkRepository();

/** Changes are answered whatever the page sends, even nothing. */
export const familyRequests: RequestHandlers<"family"> = {
  listProfiles: () => profiles.listProfiles(),
  // A member who isn't found is answered with null, not undefined.
  getProfile: (id) => profiles.getProfileById(asId(id)) ?? null,
  createProfile,
  updateProfile,
  deleteProfile,

  getProfileIdentity: (id) => getProfileIdentity(asId(id)),
  // Needs no member, unlike the lists of contacts: a document linked to one member is refused to
  // others, so what is free is the same for everybody.
  listUnlinkedPans: () => links.getUnlinked("pans"),
  listUnlinkedAadhaars: () => links.getUnlinked("aadhaars"),
  listUnlinkedDrivingLicenses: () => links.getUnlinked("driving_licenses"),
  listUnlinkedVoterIds: () => links.getUnlinked("voter_ids"),
  listUnlinkedPassports: () => links.getUnlinked("passports"),
  // With `request?.` a null request arrives as three undefined arguments, and `addIdentity`
  // answers it with a sentence where reading a property of null would throw.
  addProfilePan: (request) =>
    addIdentity("pans", request?.profileId, request?.panId, request?.panValue),
  addProfileAadhaar: (request) =>
    addIdentity("aadhaars", request?.profileId, request?.aadhaarId, request?.aadhaarValue),
  addProfileDrivingLicense: (request) =>
    addIdentity(
      "driving_licenses",
      request?.profileId,
      request?.drivingLicenseId,
      request?.drivingLicenseValue,
    ),
  addProfileVoterId: (request) =>
    addIdentity("voter_ids", request?.profileId, request?.voterIdId, request?.voterIdValue),
  addProfilePassport: (request) =>
    addIdentity("passports", request?.profileId, request?.passportId, request?.passportValue),
  // The id is passed on as it came, without `asId`. A null is refused further down, in the words
  // of the document concerned.
  removeProfilePan: (profileId) => removeIdentity("pans", profileId),
  removeProfileAadhaar: (profileId) => removeIdentity("aadhaars", profileId),
  removeProfileDrivingLicense: (profileId) => removeIdentity("driving_licenses", profileId),
  removeProfileVoterId: (profileId) => removeIdentity("voter_ids", profileId),
  removeProfilePassport: (profileId) => removeIdentity("passports", profileId),

  getProfileContacts: (id) => getProfileContacts(asId(id)),
  listEmails(profileId) {
    // Throws where the changes would answer with a sentence, because the result is a plain list.
    // Without a member it couldn't be told which addresses to hold back.
    if (typeof profileId !== "number")
      throw new Error("profileId is required to list available emails.");
    return new EmailRepository().listUnlinkedEmailsForProfile(profileId);
  },
  listPhones(profileId) {
    if (typeof profileId !== "number")
      throw new Error("profileId is required to list available phone numbers.");
    return new PhoneRepository().listUnlinkedPhonesForProfile(profileId);
  },
  addProfileEmail: (request) =>
    addContact("emails", request?.profileId, request?.emailId, request?.emailValue),
  // Takes the contact's id as well, since a member can have several, while a document is removed
  // by its kind and member alone.
  removeProfileEmail: (request) => removeContact("emails", request?.profileId, request?.emailId),
  addProfilePhone: (request) =>
    addContact("phones", request?.profileId, request?.phoneId, request?.phoneValue),
  removeProfilePhone: (request) => removeContact("phones", request?.profileId, request?.phoneId),
};

export const family: Feature = { requests: { family: familyRequests } };
