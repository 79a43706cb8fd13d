/** A made-up family for the samples. */
import type { FamilyProfile, NewProfile } from "../../common/records/family";
import { answering } from "./bridge";

/**
 * Every nullable field is null, so members differ only in id and name.
 */
const member = (id: number, name: string): FamilyProfile => ({
  id,
  name,
  date_of_birth: null,
  gender: null,
  relationship: null,
  image_url: null,
  created_at: "2025-06-15 10:00:00",
  updated_at: "2025-06-15 10:00:00",
});

/**
 * Importers share this one array, and createProfile changes it in place.
 */
export const family = [
  member(1, "Arun Iyer"),
  member(2, "Meera Iyer"),
  member(3, "Savitri Lakshminarayanan Iyer"),
];

answering({
  "family.listProfiles": () => [...family],
  "family.createProfile": ({ name }: NewProfile) => {
    // Relies on ids running from 1 without gaps: after three members the next gets id 4.
    const profile = member(family.length + 1, name);
    family.push(profile);
    return { status: "success", message: "Family member created successfully.", profile };
  },
});
