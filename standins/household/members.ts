/** The family: five people, with their documents and contacts. */
import type { HouseholdPart } from "./fill";

/** The statement of the family's funds names the first three. */
const MEMBERS = [
  {
    name: "Asha Rao",
    dateOfBirth: "1981-03-12",
    gender: "Female",
    relationship: "Wife",
    pan: "ABCPR1234F",
    aadhaar: "4821 7730 1946",
    passport: "Z4821773",
    drivingLicense: "KA01 20050012345",
    emails: ["asha.rao@example.in", "asha@example.com"],
    phones: ["9800000000", "080 2655 0142"],
  },
  {
    name: "Vikram Rao",
    dateOfBirth: "1979-11-02",
    gender: "Male",
    relationship: "Husband",
    pan: "BCDPR2345G",
    aadhaar: "5930 1184 2057",
    passport: "Z5930118",
    drivingLicense: "KA01 20010054321",
    voterId: "ABC1234567",
    emails: ["vikram.rao@example.in"],
    phones: ["9800000001", "080 2655 0142"],
  },
  {
    name: "Meera Rao",
    dateOfBirth: "2005-07-24",
    gender: "Female",
    relationship: "Daughter",
    pan: "CDEPR3456H",
    aadhaar: "6047 2295 3168",
    emails: ["meera.rao@example.in"],
    phones: ["9800000002"],
  },
  {
    name: "Kabir Rao",
    dateOfBirth: "2011-01-30",
    gender: "Male",
    relationship: "Son",
    pan: "DEFPR4567J",
    aadhaar: "7158 3306 4279",
    emails: ["kabir.rao@example.in"],
    phones: ["9800000003"],
  },
  {
    name: "Savitri Rao",
    dateOfBirth: "1951-09-05",
    gender: "Female",
    relationship: "Mother",
    pan: "EFGPR5678K",
    aadhaar: "8269 4417 5380",
    voterId: "DEF7654321",
    emails: ["savitri.rao@example.in"],
    phones: ["9800000004", "080 2655 0142"],
  },
];

/**
 * This part names no needs, because it looks nothing up. Parts that find people by name list
 * "members" among theirs.
 */
export const part: HouseholdPart = {
  async add({ family }) {
    // Document numbers are taken out here, since each is stored by a call of its own. Waiting for
    // each person in turn creates the profiles in the order of the list.
    for (const { pan, aadhaar, passport, drivingLicense, voterId, ...member } of MEMBERS) {
      // With the contacts gone as well, the profile keeps just the name, date of birth, gender and
      // relationship, which is what createProfile is given. A new field in MEMBERS would flow into
      // that call unless it is taken out too.
      const { emails, phones, ...profile } = member;
      // The profile comes first because every call below needs its id.
      const { id: profileId } = (await family.createProfile(profile)).profile;
      await family.addProfilePan({ profileId, panValue: pan });
      await family.addProfileAadhaar({ profileId, aadhaarValue: aadhaar });
      // Passport, voter ID and driving licence are optional: Savitri has a voter ID but neither of
      // the others, and Meera and Kabir have none of the three. PAN and Aadhaar are stored
      // unchecked, so every member must have both.
      if (passport) await family.addProfilePassport({ profileId, passportValue: passport });
      if (voterId) await family.addProfileVoterId({ profileId, voterIdValue: voterId });
      if (drivingLicense)
        await family.addProfileDrivingLicense({ profileId, drivingLicenseValue: drivingLicense });
      for (const emailValue of emails) await family.addProfileEmail({ profileId, emailValue });
      // The landline 080 2655 0142 is stored for Asha, Vikram and Savitri alike, so a phone number
      // does not identify one person.
      for (const phoneValue of phones) await family.addProfilePhone({ profileId, phoneValue });
    }
  },
};
