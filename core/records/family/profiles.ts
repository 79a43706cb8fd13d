/** The members of the household, to whom everything else belongs. */

import { isIsoDate } from "../../../common/dates";
import type { FamilyProfile } from "../../../common/records/family";
import { isGender, isUrl, toTitleCase } from "../../../common/text";
import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";
import { ensureFolderExists } from "../documents/ensure-folder";

/** An absent field is left alone; null and an empty text clear it. */
export interface ProfileFields {
  dateOfBirth?: string | null;
  gender?: string | null;
  relationship?: string | null;
  imageUrl?: string | null;
}

interface Field {
  column: string;
  isRight?(text: string): boolean;
  /** What is said about a wrong value, of a new member and of a changed one. */
  wrong?: [adding: string, changing: string];
}

const FIELDS: { [Name in keyof Required<ProfileFields>]: Field } = {
  dateOfBirth: {
    column: "date_of_birth",
    isRight: isIsoDate,
    wrong: [
      "Date of birth must be in YYYY-MM-DD format",
      "Date of birth must be in YYYY-MM-DD format.",
    ],
  },
  gender: {
    column: "gender",
    isRight: isGender,
    wrong: ["Gender must be one of: Male, Female, Other", "Gender must be Male, Female, or Other."],
  },
  relationship: { column: "relationship" },
  imageUrl: {
    column: "image_url",
    isRight: isUrl,
    wrong: ["Invalid URL format for image", "Profile photo must be a valid URL."],
  },
};

export class ProfileRepository extends BaseRepository {
  /** Answers the new member's id. The documents get a folder of the same name. */
  createProfile({ name: given, ...fields }: { name: string } & ProfileFields): number {
    if (!given?.trim()) throw new Refusal("Profile name is required");
    const values = checked(fields, 0);
    const name = this.freeName(given);
    const columns = ["name", ...values.map(({ column }) => column)];
    const { changes, lastInsertRowid } = this.run(
      `INSERT INTO profiles (${columns.join(", ")}) VALUES (${columns.map(() => "?").join(", ")})`,
      [name, ...values.map(({ value }) => value)],
    );
    if (!changes) throw new Refusal(`Failed to create profile for: ${given}`);
    ensureFolderExists(name);
    return Number(lastInsertRowid);
  }

  getProfileById(id: number): FamilyProfile | undefined {
    return this.get("SELECT * FROM profiles WHERE id = ?", [id]);
  }

  getProfileByName(name: string): FamilyProfile | undefined {
    return this.get("SELECT * FROM profiles WHERE TRIM(name) = ? COLLATE NOCASE", [name.trim()]);
  }

  listProfiles(): FamilyProfile[] {
    return this.all("SELECT * FROM profiles ORDER BY TRIM(name) = '', LOWER(name), created_at, id");
  }

  updateProfile(id: number, changes: { name?: string | null } & ProfileFields): void {
    const { name, ...fields } = changes;
    const values: { column: string; value: string | null }[] = [];
    if (name !== undefined) {
      if (!name?.trim()) throw new Refusal("Please enter a name.");
      values.push({ column: "name", value: this.freeName(name, id) });
    }
    values.push(...checked(fields, 1));
    if (values.length === 0) throw new Refusal("Nothing to update.");
    const { changes: changed } = this.run(
      `UPDATE profiles SET ${values.map(({ column }) => `${column} = ?`).join(", ")},
         updated_at = CURRENT_TIMESTAMP WHERE id = ?`,
      [...values.map(({ value }) => value), id],
    );
    if (!changed)
      throw new Refusal("We couldn't find that family member. Please refresh and try again.");
  }

  deleteProfile(id: number): void {
    if (typeof id !== "number") throw new Refusal("Invalid profile ID");
    if (!this.getProfileById(id))
      throw new Refusal("Profile not found. Please refresh and try again.");
    const { changes } = this.run("DELETE FROM profiles WHERE id = ?", [id]);
    if (!changes) throw new Refusal("Failed to delete profile. Please try again.");
  }

  /** The name as it is stored, unless somebody else bears it. */
  private freeName(given: string, ownId?: number): string {
    const name = toTitleCase(given);
    const bearer = this.getProfileByName(name);
    if (bearer && bearer.id !== ownId)
      throw new Refusal(`${name} already exists. Choose a different name.`);
    return name;
  }
}

function checked(fields: ProfileFields, saying: 0 | 1) {
  return Object.entries(FIELDS).flatMap(([name, { column, isRight, wrong }]) => {
    const value = fields[name as keyof ProfileFields];
    if (value === undefined) return [];
    if (value && isRight && !isRight(value)) throw new Refusal(wrong?.[saying]);
    return [{ column, value: value || null }];
  });
}
