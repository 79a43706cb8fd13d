/** Adds, changes and removes members of the household. */
import type { FamilyRequests } from "../../../common/records/family";
import { isFiniteNumber, isNonEmptyString } from "../../../common/text";
import { Refusal } from "../../app/refusal";
import { isForeignKeyViolation } from "../../store/violations";
import { familyAnswer, refused } from "./family-answer";
import { MemberRemoval } from "./member-removal";
import { ProfileRepository } from "./profiles";

const profiles = new ProfileRepository();
const removal = new MemberRemoval();

export const createProfile: FamilyRequests["createProfile"] = (member) => {
  // The fallback to an empty object lets a request of null end in the sentence about the name.
  const { name, dateOfBirth, gender, relationship } = member ?? {};
  if (!isNonEmptyString(name)) return refused("Please enter a name.");
  const failed = "We couldn’t create the family member. Please try again.";
  return familyAnswer("Failed to create profile", failed, () => {
    const id = profiles.createProfile({ name, dateOfBirth, gender, relationship });
    // Reads the member back because the stored form can differ from the request, as with a name
    // that gets its capitals.
    const profile = profiles.getProfileById(id);
    if (!profile) return refused(failed);
    return { status: "success", message: "Family member created successfully.", profile };
  });
};

export const updateProfile: FamilyRequests["updateProfile"] = (request) => {
  // Taking the id out leaves just the keys that were sent, so an absent field can be told from one
  // sent as null, which is to be cleared.
  const { profileId, ...changes } = request ?? {};
  const failed = "We couldn’t save those changes. Please try again.";
  if (!isFiniteNumber(profileId)) return refused(failed);
  return familyAnswer("Failed to update profile", failed, () => {
    profiles.updateProfile(profileId, changes);
    const data = profiles.getProfileById(profileId);
    if (!data) return refused("We couldn’t find that family member. Please refresh and try again.");
    return { status: "success", message: "Profile updated successfully.", data };
  });
};

/** Only members who hold nothing any more can go. */
export const deleteProfile: FamilyRequests["deleteProfile"] = (profileId) => {
  if (!isFiniteNumber(profileId)) return refused("Invalid profile ID. Please try again.");
  const failed = "Failed to delete profile. Please try again.";
  return familyAnswer("Failed to delete profile", failed, () => {
    const profile = profiles.getProfileById(profileId);
    if (!profile) return refused("Profile not found. Please refresh and try again.");
    const name = profile.name.trim() || "This profile";
    // Asked before anything is deleted, so the user learns which holding is in the way. An empty
    // label doesn't prove that there is none, as a record with a blank name gives one too. The
    // foreign keys decide in that case.
    const label = removal.getBlockedProfileLinkDisplayName(profileId);
    if (label) return refused(`${name} is linked to ${label}. Please remove and try again.`);
    try {
      removal.removeMember(profileId);
    } catch (error) {
      // A saved login names its owner, and a record without a name can't be told to the user.
      if (!isForeignKeyViolation(error)) throw error;
      // Replaces the database's message with a sentence for the user and keeps the original error
      // as its cause. Other errors are thrown on and end in `failed`.
      throw new Refusal(
        `${name} is linked to another account or asset. Please remove the link and try again.`,
        { cause: error },
      );
    }
    return { status: "success", message: "Profile deleted successfully." };
  });
};
