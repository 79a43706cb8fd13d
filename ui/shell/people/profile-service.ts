/** The family group of the bridge, by the names that the family screens use. Outside the application it fails. */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import { desktopBridge } from "../bridge/desktop-shell";

type FamilyApi = BridgeApi["family"];

/**
 * Left the name that screens call, right the method of the bridge that answers: getContacts runs
 * getProfileContacts. "satisfies" rejects a method that the family group lacks, while "as const"
 * keeps the literal names that the type of profileService is worked out from.
 */
const OPERATIONS = {
  listProfiles: "listProfiles",
  getProfile: "getProfile",
  getContacts: "getProfileContacts",
  getIdentity: "getProfileIdentity",
  createProfile: "createProfile",
  updateProfile: "updateProfile",
  deleteProfile: "deleteProfile",
  listUnlinkedPans: "listUnlinkedPans",
  addPanToProfile: "addProfilePan",
  removePan: "removeProfilePan",
  listUnlinkedAadhaars: "listUnlinkedAadhaars",
  addAadhaarToProfile: "addProfileAadhaar",
  removeAadhaar: "removeProfileAadhaar",
  listUnlinkedDrivingLicenses: "listUnlinkedDrivingLicenses",
  addDrivingLicenseToProfile: "addProfileDrivingLicense",
  removeDrivingLicense: "removeProfileDrivingLicense",
  listUnlinkedVoterIds: "listUnlinkedVoterIds",
  addVoterIdToProfile: "addProfileVoterId",
  removeVoterId: "removeProfileVoterId",
  listUnlinkedPassports: "listUnlinkedPassports",
  addPassportToProfile: "addProfilePassport",
  removePassport: "removeProfilePassport",
  listEmails: "listEmails",
  addEmailToProfile: "addProfileEmail",
  removeEmailFromProfile: "removeProfileEmail",
  listPhones: "listPhones",
  addPhoneToProfile: "addProfilePhone",
  removePhoneFromProfile: "removeProfilePhone",
} as const satisfies Record<string, keyof FamilyApi>;

type Operations = typeof OPERATIONS;

/**
 * One async function for each entry above. Object.fromEntries forgets which name had which
 * signature, so the closing cast gives each its bridge method's type back.
 */
export const profileService = Object.fromEntries(
  Object.entries(OPERATIONS).map(([name, operation]) => [
    name,
    async (...args: never[]) => {
      // Looked up at each call, so importing this module needs no bridge. The method is called
      // without its object and can't rely on "this".
      const call = desktopBridge()?.api.family?.[operation] as
        | ((...args: never[]) => Promise<unknown>)
        | undefined;
      // Inside an async function this reaches the caller as a rejected promise, not as an
      // immediate throw.
      if (!call) throw new Error("Profile API not available");
      return await call(...args);
    },
  ]),
) as { [Name in keyof Operations]: FamilyApi[Operations[Name]] };
