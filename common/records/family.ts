/** The members of the household with their identity documents and contacts. */

export interface FamilyProfile {
  id: number;
  name: string;
  /** "YYYY-MM-DD" */
  date_of_birth: string | null;
  gender: "Male" | "Female" | "Other" | null;
  relationship: string | null;
  image_url: string | null;
  created_at: string;
  updated_at: string;
}

/** An absent field keeps what is stored, an empty text clears it. */
export interface ProfileChanges {
  profileId: number;
  name?: string | null;
  dateOfBirth?: string | null;
  gender?: string | null;
  relationship?: string | null;
  imageUrl?: string | null;
}

export interface NewProfile {
  name: string;
  dateOfBirth?: string | null;
  gender?: string | null;
  relationship?: string | null;
}

/** A stored identity document, whoever it belongs to. */
export interface IdentityRecord {
  id: number;
  identifier: string;
  name: string | null;
  created_at: string;
  updated_at: string;
}

export interface PanRecord {
  id: number;
  pan: string;
  name: string | null;
  created_at: string;
  updated_at: string;
}

export interface EmailRecord {
  id: number;
  email: string;
  name: string | null;
  provider: string;
  provider_connected: boolean;
  is_master_account: boolean;
  backup_enabled: boolean;
  created_at: string;
  updated_at: string;
}

export interface PhoneRecord {
  id: number;
  phone: string;
  created_at: string;
  updated_at: string;
}

type Owned<Row> = Row & { profile_id: number };
export type ProfileIdentityEntry = Owned<Omit<IdentityRecord, "name">>;

/** A member's identity documents, at most one of each kind. */
export interface ProfileIdentity {
  pan?: Owned<PanRecord>;
  aadhaar?: ProfileIdentityEntry;
  drivingLicense?: ProfileIdentityEntry;
  voterId?: ProfileIdentityEntry;
  passport?: ProfileIdentityEntry;
}

type Flag = 0 | 1;

export interface ProfileEmail {
  id: number;
  profile_id: number;
  email: string;
  provider: string;
  provider_connected: Flag;
  is_master_account: Flag;
  backup_enabled: Flag;
  is_primary: Flag;
  created_at: string;
  updated_at: string;
}

export type ProfilePhone = Owned<PhoneRecord> & { is_primary: Flag };

export interface ProfileContacts {
  emails: ProfileEmail[];
  phones: ProfilePhone[];
}

/** The family operations answer with a status and always a sentence for the user. */
export type FamilyResult<Payload extends object = object> =
  ({ status: "success"; message: string } & Payload) | { status: "error"; message: string };

/** A document or contact is added by its id when it is known already, else by its value. */
export type IdentityAdded = FamilyResult<{ profile: FamilyProfile; identity: ProfileIdentity }>;
export type IdentityRemoved = FamilyResult<{ data: FamilyProfile }>;
export type ContactsChanged = FamilyResult<{ contacts: ProfileContacts }>;

/** An identity document is added by its id when it is known already, else by its value. */
interface AddPan {
  profileId: number;
  panId?: number;
  panValue?: string;
}
interface AddAadhaar {
  profileId: number;
  aadhaarId?: number;
  aadhaarValue?: string;
}
interface AddDrivingLicense {
  profileId: number;
  drivingLicenseId?: number;
  drivingLicenseValue?: string;
}
interface AddVoterId {
  profileId: number;
  voterIdId?: number;
  voterIdValue?: string;
}
interface AddPassport {
  profileId: number;
  passportId?: number;
  passportValue?: string;
}

export interface FamilyRequests {
  listProfiles(): FamilyProfile[];
  getProfile(profileId: number): FamilyProfile | null;
  getProfileContacts(profileId: number): ProfileContacts;
  getProfileIdentity(profileId: number): ProfileIdentity;
  createProfile(profile: NewProfile): FamilyResult<{ profile: FamilyProfile }>;
  updateProfile(changes: ProfileChanges): FamilyResult<{ data: FamilyProfile }>;
  deleteProfile(profileId: number): FamilyResult;

  /** Identity documents that belong to nobody yet. */
  listUnlinkedPans(): PanRecord[];
  listUnlinkedAadhaars(): IdentityRecord[];
  listUnlinkedDrivingLicenses(): IdentityRecord[];
  listUnlinkedVoterIds(): IdentityRecord[];
  listUnlinkedPassports(): IdentityRecord[];
  addProfilePan(request: AddPan): IdentityAdded;
  addProfileAadhaar(request: AddAadhaar): IdentityAdded;
  addProfileDrivingLicense(request: AddDrivingLicense): IdentityAdded;
  addProfileVoterId(request: AddVoterId): IdentityAdded;
  addProfilePassport(request: AddPassport): IdentityAdded;
  removeProfilePan(profileId: number): IdentityRemoved;
  removeProfileAadhaar(profileId: number): IdentityRemoved;
  removeProfileDrivingLicense(profileId: number): IdentityRemoved;
  removeProfileVoterId(profileId: number): IdentityRemoved;
  removeProfilePassport(profileId: number): IdentityRemoved;

  /** Contacts that this member doesn't have yet. */
  listEmails(profileId: number): EmailRecord[];
  listPhones(profileId: number): PhoneRecord[];
  addProfileEmail(request: {
    profileId: number;
    emailId?: number;
    emailValue?: string;
  }): ContactsChanged;
  removeProfileEmail(request: { profileId: number; emailId: number }): ContactsChanged;
  addProfilePhone(request: {
    profileId: number;
    phoneId?: number;
    phoneValue?: string;
  }): ContactsChanged;
  removeProfilePhone(request: { profileId: number; phoneId: number }): ContactsChanged;
}
