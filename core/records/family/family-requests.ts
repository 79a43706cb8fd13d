/** What the window asks about the family's members. */
import type { Feature, RequestHandlers } from "../../app/requests";
import { EmailRepository } from "../../sync/google/email-accounts";
import { createProfile, deleteProfile, updateProfile } from "./family-service";
import { addContact, getProfileContacts, removeContact } from "./member-contacts";
import { addIdentity, getProfileIdentity, removeIdentity } from "./member-documents";
import { PhoneRepository } from "./phones";
import { ProfileLinkRepository } from "./profile-links";
import { ProfileRepository } from "./profiles";

const profiles = new ProfileRepository();
const links = new ProfileLinkRepository();

export const familyRequests: RequestHandlers<"family"> = {
  listProfiles: () => profiles.listProfiles(),
  getProfile: (id) => profiles.getProfileById(id) ?? null,
  createProfile,
  updateProfile,
  deleteProfile,

  getProfileIdentity,
  listUnlinkedPans: () => links.getUnlinked("pans"),
  listUnlinkedAadhaars: () => links.getUnlinked("aadhaars"),
  listUnlinkedDrivingLicenses: () => links.getUnlinked("driving_licenses"),
  listUnlinkedVoterIds: () => links.getUnlinked("voter_ids"),
  listUnlinkedPassports: () => links.getUnlinked("passports"),
  addProfilePan: ({ profileId, panId, panValue }) =>
    addIdentity("pans", profileId, panId, panValue),
  addProfileAadhaar: ({ profileId, aadhaarId, aadhaarValue }) =>
    addIdentity("aadhaars", profileId, aadhaarId, aadhaarValue),
  addProfileDrivingLicense: ({ profileId, drivingLicenseId, drivingLicenseValue }) =>
    addIdentity("driving_licenses", profileId, drivingLicenseId, drivingLicenseValue),
  addProfileVoterId: ({ profileId, voterIdId, voterIdValue }) =>
    addIdentity("voter_ids", profileId, voterIdId, voterIdValue),
  addProfilePassport: ({ profileId, passportId, passportValue }) =>
    addIdentity("passports", profileId, passportId, passportValue),
  removeProfilePan: (profileId) => removeIdentity("pans", profileId),
  removeProfileAadhaar: (profileId) => removeIdentity("aadhaars", profileId),
  removeProfileDrivingLicense: (profileId) => removeIdentity("driving_licenses", profileId),
  removeProfileVoterId: (profileId) => removeIdentity("voter_ids", profileId),
  removeProfilePassport: (profileId) => removeIdentity("passports", profileId),

  getProfileContacts,
  listEmails(profileId) {
    if (typeof profileId !== "number")
      throw new Error("profileId is required to list available emails.");
    return new EmailRepository().listUnlinkedEmailsForProfile(profileId);
  },
  listPhones(profileId) {
    if (typeof profileId !== "number")
      throw new Error("profileId is required to list available phone numbers.");
    return new PhoneRepository().listUnlinkedPhonesForProfile(profileId);
  },
  addProfileEmail: ({ profileId, emailId, emailValue }) =>
    addContact("emails", profileId, emailId, emailValue),
  removeProfileEmail: ({ profileId, emailId }) => removeContact("emails", profileId, emailId),
  addProfilePhone: ({ profileId, phoneId, phoneValue }) =>
    addContact("phones", profileId, phoneId, phoneValue),
  removeProfilePhone: ({ profileId, phoneId }) => removeContact("phones", profileId, phoneId),
};

export const family: Feature = { requests: { family: familyRequests } };
