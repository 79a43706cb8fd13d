/*
 * Runs the family handlers against a freshly opened vault and checks both the answer and what the
 * tables hold afterwards. Setup goes through the handlers where they allow it and through plain
 * SQL on the same connection where they don't, such as a blank name or a holding of another
 * product. A refusal is compared whole, and reading the tables or `db_version` again shows that it
 * left nothing half done. Database failures are provoked with triggers, a page limit and renamed
 * or dropped tables, so that the path from a thrown error to a readable sentence is covered too.
 */
import { beforeEach, describe, expect, it, test } from "vitest";
import type { FamilyProfile, FamilyResult } from "../../../common/records/family";
import { capitalized } from "../../../common/text";
import { passLogsOn } from "../../app/log";
import type { Connection } from "../../store/connection";
import { EmailRepository } from "../../store/email-accounts";
import { openTestVault } from "../../store/test-vault";
import { familyRequests } from "./family-requests";

/** The handlers answer at once, though the contract lets them take their time. */
const family = familyRequests as {
  /**
   * Takes the promise off each handler's result for the type checker alone. Nothing is awaited, so
   * a handler that became asynchronous would hand these tests a promise, and reading `status` or
   * `profile` from it would give undefined.
   */
  [Name in keyof typeof familyRequests]: (
    ...args: Parameters<(typeof familyRequests)[Name]>
  ) => Awaited<ReturnType<(typeof familyRequests)[Name]>>;
};

/**
 * Replaced before each test. The helpers below read it when they are called, so they see the vault
 * of the running test.
 */
let db: Connection;

beforeEach(async () => {
  // The vault starts without members: the disk-full test expects an empty list, and the deletion
  // tests count on Mary being the single one.
  db = (await openTestVault()).database.getDatabase();
});

function add(name: string): FamilyProfile {
  // Returns the stored member, whose name can differ from the one given: "bela" comes back as
  // "Bela".
  return succeeded(family.createProfile({ name })).profile;
}

function succeeded<Payload extends object>(answer: FamilyResult<Payload>) {
  // Throwing narrows the type to the successful answer and makes a setup step that was refused
  // fail with the handler's own sentence.
  if (answer.status === "error") throw new Error(answer.message);
  return answer;
}

const error = (message: string) => ({ status: "error", message });
/**
 * `pluck` keeps the first column of each row, so the result is a flat list: a single count of zero
 * reads as [0], not as an object with a column name.
 */
const rows = (sql: string) => db.prepare(sql).pluck().all();
/**
 * Taken before and after a request that should be refused. Equal values show that nothing was
 * written in between.
 */
const dataVersion = () => rows("SELECT current_version FROM db_version");

describe("a member", () => {
  test("is changed field by field: what is absent stays, what is empty goes", () => {
    const { id: profileId } = add("Asha");
    // Spreads just the given keys into the request, so a field left out is really absent and not
    // present as undefined.
    const update = (changes: object) => family.updateProfile({ profileId, ...changes });
    const filled = { dateOfBirth: "1990-01-05", gender: "Female", relationship: "Self" };
    expect(update(filled)).toMatchObject({
      status: "success",
      message: "Profile updated successfully.",
      data: { name: "Asha", date_of_birth: "1990-01-05", gender: "Female", relationship: "Self" },
    });
    // Her own name in other capitals doesn't count as taken and is stored as "Asha" again. Null
    // and the empty string both clear a field to null, while `relationship`, which the request
    // leaves out, stays "Self".
    expect(update({ name: "ASHA", dateOfBirth: null, gender: "" })).toMatchObject({
      data: { name: "Asha", date_of_birth: null, gender: null, relationship: "Self" },
    });
  });

  // Each row holds the changes and the sentence that refuses them. " ravi " collides with Ravi
  // because spaces around the name and capitals don't count, and a null name is refused where a
  // null date would clear the field. In the last row the relationship comes with a bad photo
  // address and must not be saved on its own.
  test.each([
    [{}, "Nothing to update."],
    [{ name: null }, "Please enter a name."],
    [{ name: " ravi " }, "Ravi already exists. Choose a different name."],
    [{ dateOfBirth: "5 May" }, "Date of birth must be in YYYY-MM-DD format."],
    [{ gender: "male" }, "Gender must be Male, Female, or Other."],
    [{ relationship: "Wife", imageUrl: "me.png" }, "Profile photo must be a valid URL."],
  ])("isn't changed to %o", (changes, sentence) => {
    const asha = add("Asha");
    add("Ravi");
    expect(family.updateProfile({ profileId: asha.id, ...changes })).toEqual(error(sentence));
    // Compares the whole record, so a field written before the refusal would show.
    expect(family.getProfile(asha.id)).toEqual(asha);
  });

  test("is found in the list by the letters of the name", () => {
    for (const name of ["Chitra", "bela", "Asha"]) add(name);
    // Written by SQL because `createProfile` refuses a blank name and would capitalize "aarav".
    db.exec("INSERT INTO profiles (name) VALUES (' '), ('aarav')");
    // By character codes " " would come first and "aarav" last. The list ignores case instead and
    // puts the blank name at the end.
    expect(family.listProfiles().map(({ name }) => name)).toEqual([
      "aarav",
      "Asha",
      "Bela",
      "Chitra",
      " ",
    ]);
  });
});

test("nobody is added, and told why, when the disk is full", () => {
  // Limits the database to the pages it already has. The name of 100,000 letters needs more than
  // that, so SQLite reports a full disk.
  db.pragma(`max_page_count = ${db.pragma("page_count", { simple: true })}`);
  expect(family.createProfile({ name: "A".repeat(100_000) })).toEqual(
    error("Your disk is full. Free up some space and try again."),
  );
  expect(family.listProfiles()).toEqual([]);
});

describe("an identity document", () => {
  // Each row gives the name used in sentences, the ending of the handler names, the stem of the
  // request keys and the apostrophe of the failure sentence, which is curly for the PAN alone. The
  // stem "voterId" thus leads to `voterIdValue` and `voterIdId`.
  test.each([
    ["PAN", "Pan", "pan", "’"],
    ["Aadhaar", "Aadhaar", "aadhaar", "'"],
    ["driving license", "DrivingLicense", "drivingLicense", "'"],
    ["Voter ID", "VoterId", "voterId", "'"],
    ["Passport", "Passport", "passport", "'"],
  ] as const)("%s is added, shown and removed", (called, operation, field, apostrophe) => {
    const { id: profileId } = add("Asha");
    // The handler is picked by a computed name, so TypeScript asks for a request that suits all
    // five at once. The cast to `never` gets past that.
    const addIt = (request: object) =>
      family[`addProfile${operation}`]({ profileId, ...request } as never);
    const removeIt = () => family[`removeProfile${operation}`](profileId);
    const listFree = () => family[`listUnlinked${operation}s`]();
    const Called = capitalized(called);

    // A dash between spaces isn't blank after trimming, yet it doesn't count as a document number.
    expect(addIt({ [`${field}Value`]: " - " })).toMatchObject({ status: "error" });
    const added = succeeded(addIt({ [`${field}Value`]: " ab12 " }));
    expect(added.message).toBe(`${Called} added successfully.`);
    // Spaces around the number go for each kind. Letters are raised to capitals except for the
    // Aadhaar, which stays as typed.
    const value = field === "aadhaar" ? "ab12" : "AB12";
    const { [field]: entry } = added.identity;
    expect(entry).toMatchObject({ profile_id: profileId });
    // Searches the values because the test doesn't say which column holds the number.
    expect(Object.values(entry ?? {})).toContain(value);
    // A kind of document that the member lacks has no key at all, not even one with null.
    expect(Object.keys(added.identity)).toEqual([field]);

    // A second one is kept for somebody else.
    expect(addIt({ [`${field}Value`]: "cd34" })).toEqual(
      error("Primary link already set for this type."),
    );
    // The second number was refused as a link but saved as a document, so it is now on offer. The
    // first one is linked and therefore not in the list.
    const [free] = listFree();
    expect(listFree()).toHaveLength(1);

    expect(removeIt()).toMatchObject({ message: `${Called} removed successfully.` });
    expect(family.getProfileIdentity(profileId)).toEqual({});
    // The list still holds just the second document, so removing the first deleted it and didn't
    // put it on offer.
    expect(listFree()).toEqual([free]);
    expect(removeIt()).toEqual(error(`This profile does not have a linked ${called} to remove.`));
    // Links a stored document by its id, without a value. From here on the member has a primary
    // one again.
    expect(addIt({ [`${field}Id`]: free?.id })).toMatchObject({ status: "success" });
    // The unknown id is what gets reported, although the member's primary place is taken as well.
    expect(addIt({ [`${field}Id`]: 999 })).toEqual(
      error(`Failed to add the ${called}. Please refresh and try again.`),
    );
    // SQLite accepts the trigger without looking up the function, so it is the later DELETE on
    // `profile_links` that fails. Its error text isn't meant for users, and the answer has to be
    // the general sentence.
    db.exec("CREATE TRIGGER broken BEFORE DELETE ON profile_links BEGIN SELECT no_such(1); END");
    expect(removeIt()).toEqual(
      error(`We couldn${apostrophe}t remove the ${called}. Please try again.`),
    );
  });

  test("of another member stays there", () => {
    const [asha, ravi] = [add("Asha"), add("Ravi")];
    family.addProfilePan({ profileId: asha.id, panValue: "AAAAA1111A" });
    const before = dataVersion();
    // The small letters find the PAN stored for Asha, so no second row is made and Ravi's request
    // meets her link.
    expect(family.addProfilePan({ profileId: ravi.id, panValue: "aaaaa1111a" })).toEqual(
      error("This entity is already linked to another profile."),
    );
    expect(dataVersion()).toEqual(before);
  });

  test("that can't be saved leaves its number out of the log", () => {
    const { id: profileId } = add("Asha");
    // RAISE(IGNORE) skips the insert without an error, so the code that saves has to notice by
    // itself that no row came of it.
    db.exec("CREATE TRIGGER full BEFORE INSERT ON pans BEGIN SELECT RAISE(IGNORE); END");
    const logged: unknown[] = [];
    passLogsOn((_level, args) => logged.push(...args));
    const answer = family.addProfilePan({ profileId, panValue: "AAAAA1111A" });
    // Detaches the collector before the first expectation, so a failing one can't leave it
    // listening during later tests.
    passLogsOn(() => {});
    expect(answer).toEqual(error("Failed to add the PAN. Please try again."));
    // The stack of an error includes its message, so a number quoted there would be found too.
    const texts = logged.map((part) => (part instanceof Error ? part.stack : part));
    expect(texts.join()).toContain("Failed to save PAN");
    expect(texts.join()).not.toContain("AAAAA1111A");
  });
});

describe("a contact", () => {
  it("can be shared, and stays when a member gives it up", () => {
    const [asha, ravi] = [add("Asha"), add("Ravi")];
    const first = succeeded(
      family.addProfileEmail({ profileId: asha.id, emailValue: " Home@Gmail.com " }),
    );
    const [email] = first.contacts.emails;
    // The address is trimmed and put in small letters, and the provider is filled in without being
    // sent. Even a first contact isn't marked as primary, unlike an identity document.
    expect(email).toMatchObject({
      profile_id: asha.id,
      email: "home@gmail.com",
      provider: "gmail",
      provider_connected: 0,
      backup_enabled: 0,
      is_primary: 0,
    });
    // The fallback is there for the type. A missing e-mail has already failed the expectation
    // above.
    const emailId = email?.id ?? 0;
    // Asha's address is on offer to Ravi because a contact is held back just from members who
    // already have it. In this list `backup_enabled` is a boolean, while the contacts of a member
    // carry 0 or 1.
    expect(family.listEmails(ravi.id)).toMatchObject([{ id: emailId, backup_enabled: false }]);
    expect(family.addProfileEmail({ profileId: ravi.id, emailId }).message).toBe(
      "Email added successfully.",
    );
    expect(family.addProfileEmail({ profileId: ravi.id, emailId })).toEqual(
      error("Already linked."),
    );
    const remove = () => family.removeProfileEmail({ profileId: ravi.id, emailId });
    expect(remove()).toMatchObject({ contacts: { emails: [], phones: [] } });
    expect(remove()).toEqual(error("Link not found."));
    // Asha still has the address, so giving up Ravi's link leaves the row, and it is on offer to
    // him again.
    expect(family.listEmails(ravi.id)).toHaveLength(1);

    family.addProfilePhone({ profileId: ravi.id, phoneValue: " 98450 12345 " });
    // Spaces at the ends go, the one inside the number stays.
    expect(family.getProfileContacts(ravi.id).phones).toMatchObject([{ phone: "98450 12345" }]);
    expect(family.listPhones(ravi.id)).toEqual([]);
    expect(family.listPhones(asha.id)).toHaveLength(1);
  });
});

test.each([
  [family.addProfilePan, {}, "Failed to add the PAN. Please try again."],
  [family.addProfilePan, null, "Failed to add the PAN. Please try again."],
  [
    family.addProfilePan,
    { profileId: 999, panValue: "AAAAA1111A" },
    "Failed to add the PAN. Please refresh and try again.",
  ],
  [
    family.addProfilePan,
    { profileId: 1 },
    "Please choose an available PAN or enter a new PAN to continue.",
  ],
  [
    family.addProfileDrivingLicense,
    { profileId: 1, drivingLicenseValue: " " },
    "Please choose an available driving license or enter a new one to continue.",
  ],
  [family.removeProfilePan, null, "We couldn’t remove the PAN. Please try again."],
  [family.removeProfileDrivingLicense, null, "Invalid profile ID. Please refresh and try again."],
  [family.removeProfileVoterId, null, "Failed to remove Voter ID. Please try again."],
  [family.removeProfilePassport, null, "Failed to remove Passport. Please try again."],
  [family.addProfileEmail, undefined, "We couldn’t add the email. Please try again."],
  [
    family.addProfileEmail,
    { profileId: 1 },
    "Please choose an available email or enter a new email to continue.",
  ],
  [
    family.addProfilePhone,
    { profileId: 999, phoneValue: "1" },
    "Failed to add phone number. Please try again.",
  ],
  [
    family.addProfilePhone,
    { profileId: 1 },
    "Please choose an available phone number or enter a new one to continue.",
  ],
  [family.removeProfilePhone, { profileId: 1 }, "Failed to remove phone number. Please try again."],
  [family.removeProfileEmail, null, "Failed to remove email. Please try again."],
  [family.createProfile, { name: " " }, "Please enter a name."],
  [family.createProfile, null, "Please enter a name."],
  [family.updateProfile, null, "We couldn’t save those changes. Please try again."],
  [family.updateProfile, { name: "Asha" }, "We couldn’t save those changes. Please try again."],
  [family.deleteProfile, undefined, "Invalid profile ID. Please try again."],
  [family.deleteProfile, 999, "Profile not found. Please refresh and try again."],
])("%o of %o is refused, and nothing written", (operation, request, sentence) => {
  add("Asha");
  // Read after Asha is added, since adding her is itself a write.
  const before = dataVersion();
  // The handlers are taken off the object and called bare, so those listed here can't rely on
  // `this`.
  expect((operation as (request: unknown) => unknown)(request)).toEqual(error(sentence));
  expect(dataVersion()).toEqual(before);
});

describe("a member is deleted", () => {
  // Both are set before each test of this group, after the outer hook has opened the vault.
  // `remove` reads `mary` when called.
  let mary: FamilyProfile;
  let pan: number;
  const remove = () => family.deleteProfile(mary.id);
  const left = () => family.listProfiles().length;

  beforeEach(() => {
    // Stored as "Mary Ann-lee": the double space shrinks to one, and a letter after a hyphen isn't
    // raised.
    mary = add("mARY  ann-LEE");
    const added = succeeded(family.addProfilePan({ profileId: mary.id, panValue: "AAAAA1111A" }));
    pan = added.identity.pan?.id ?? 0;
    // Attaches a document to the PAN, so the tests can tell apart the attachment, which goes with
    // the member, and the document, which stays.
    db.exec(`
      INSERT INTO documents (id, doc_uuid, local_path, original_filename, file_size_bytes, mime_type, content_hash)
        VALUES (1, 'a', 'a.enc', 'pan.pdf', 1, 'application/pdf', 'a');
      INSERT INTO document_links (doc_id, entity_table, entity_id) VALUES (1, 'pans', ${pan})`);
  });

  it("with documents, attachments and contacts, but not the papers", () => {
    family.addProfilePhone({ profileId: mary.id, phoneValue: "1" });
    family.addProfileEmail({ profileId: mary.id, emailValue: "mary@example.com" });
    expect(remove()).toEqual({ status: "success", message: "Profile deleted successfully." });
    // The table's name is compared along with its count, so a failure says which table still has
    // rows.
    for (const table of ["profiles", "profile_links", "pans", "phones", "emails", "document_links"])
      expect([table, rows(`SELECT COUNT(*) FROM ${table}`)]).toEqual([table, [0]]);
    expect(rows("SELECT status FROM documents")).toEqual(["active"]);
  });

  it("while a backup drive, a shared contact and what a folio or demat account names stay", () => {
    const emails = new EmailRepository();
    // Created outside the family handlers with backup on. Mary is the one member linked to it, so
    // the backup is what keeps it.
    const drive = emails.createOrUpdateEmail("drive@gmail.com", null, null, true, true).id;
    const ravi = add("Ravi");
    family.addProfileEmail({ profileId: mary.id, emailId: drive });
    for (const { id: profileId } of [mary, ravi])
      family.addProfileEmail({ profileId, emailValue: "home@example.com" });
    for (const emailValue of ["demat@example.com", "folio@example.com", "own@example.com"])
      family.addProfileEmail({ profileId: mary.id, emailValue });
    // Phone 1 goes to a demat holder and phone 3 to a folio. Phone 2 is named by nothing else and
    // goes with Mary.
    for (const phoneValue of ["1", "2", "3"])
      family.addProfilePhone({ profileId: mary.id, phoneValue });
    const idOf = (email: string) => emails.getEmail(email)?.id;
    // These rows name her PAN, addresses and phones but not the member herself, so they keep those
    // records without blocking the removal.
    db.exec(`
      INSERT INTO credentials (id, title) VALUES (1, 'CDSL');
      INSERT INTO demat_account_holders (email_id, credential_id, phone_id)
        VALUES (${idOf("demat@example.com")}, 1, (SELECT id FROM phones WHERE phone = '1'));
      INSERT INTO mutual_fund_folios (id, folio_number, isin, created_at, updated_at)
        VALUES (1, '7', 'INF', '', '');
      INSERT INTO mutual_fund_folio_pans (folio_id, pan_id) VALUES (1, ${pan});
      INSERT INTO mutual_fund_folio_emails SELECT 1, id, 0 FROM emails WHERE email LIKE 'folio%';
      INSERT INTO mutual_fund_folio_phones SELECT 1, id, 0 FROM phones WHERE phone = '3'`);

    expect(remove()).toMatchObject({ status: "success" });
    expect(rows("SELECT email FROM emails ORDER BY email")).toEqual([
      "demat@example.com",
      "drive@gmail.com",
      "folio@example.com",
      "home@example.com",
    ]);
    expect(emails.getAllEmailsWithBackupEnabled()).toMatchObject([{ id: drive }]);
    // The holder must still point to phone 1. Keeping the holder but emptying its `phone_id` would
    // fail here.
    expect(rows("SELECT phone_id FROM demat_account_holders")).toEqual(
      rows("SELECT id FROM phones WHERE phone = '1'"),
    );
    expect(rows("SELECT phone FROM phones ORDER BY phone")).toEqual(["1", "3"]);
    expect(family.getProfileContacts(ravi.id).emails).toHaveLength(1);
    // The folio keeps the PAN alive, so it turns up among the unlinked ones, yet its link to the
    // document is gone.
    expect(family.listUnlinkedPans()).toMatchObject([{ id: pan }]);
    expect(rows("SELECT COUNT(*) FROM document_links")).toEqual([0]);
  });

  /** From last to first, so that each is named before those that were there already. */
  const holdings: [records: string, owners: string, label: string][] = [
    [
      "demat_dp_details (id, boid) VALUES (1, '1')",
      "demat_dp_profiles (demat_dp_detail_id, source, profile_id) VALUES (1, 'manual'",
      "demat accounts",
    ],
    [
      "mutual_fund_folios (id, folio_number, isin, created_at, updated_at) VALUES (1, '7', 'I', '', '')",
      "mutual_fund_folio_profiles (folio_id, source, profile_id) VALUES (1, 'manual'",
      "mutual fund folios (give them to somebody else in Mutual Funds, ⋮, Family Accounts)",
    ],
    [
      "misc_assets (id, display_name, current_value) VALUES (1, 'Piano', 1)",
      "misc_asset_profiles (asset_id, role, profile_id) VALUES (1, 'owner'",
      "Piano",
    ],
    [
      "vehicles (id, display_name, vehicle_type, current_value) VALUES (1, 'Honda City', 'car', 1)",
      "vehicle_profiles (vehicle_id, role, profile_id) VALUES (1, 'owner'",
      "Honda City",
    ],
    [
      "gold_silver_assets (id, display_name, asset_type, current_value) VALUES (1, 'Bangles', 'g', 1)",
      "gold_silver_asset_profiles (asset_id, role, profile_id) VALUES (1, 'owner'",
      "Bangles",
    ],
    [
      "real_estate_properties (id, display_name, property_type) VALUES (1, ' Flat ', 'residential')",
      "real_estate_property_profiles (property_id, role, profile_id) VALUES (1, 'owner'",
      "Flat",
    ],
    [
      "nps_accounts (id, pran, member_name, tier1_current_value) VALUES (1, ' 12 ', 'M', 1)",
      "nps_account_profiles (nps_account_id, profile_id) VALUES (1",
      "NPS account 12",
    ],
    [
      "epf_accounts (id, uan) VALUES (1, '1')",
      "epf_account_profiles (epf_account_id, profile_id) VALUES (1",
      "EPF accounts",
    ],
    [
      "ppf_accounts (id, account_number, member_name, institution_name, current_value) VALUES (1, '9', 'M', 'SBI', 1)",
      "ppf_account_profiles (ppf_account_id, profile_id) VALUES (1",
      "SBI",
    ],
    [
      "recurring_deposits (id, display_name) VALUES (1, 'Monthly')",
      "recurring_deposit_profiles (recurring_deposit_id, role, profile_id) VALUES (1, 'investor'",
      "Monthly",
    ],
    [
      "fixed_deposits (id, display_name) VALUES (1, 'Five years')",
      "fixed_deposit_profiles (fixed_deposit_id, role, profile_id) VALUES (1, 'investor'",
      "Five years",
    ],
    [
      "savings_accounts (id, display_name) VALUES (1, 'Salary')",
      "savings_account_profiles (savings_account_id, role, profile_id) VALUES (1, 'holder'",
      "Salary",
    ],
    [
      "loans (id, display_name) VALUES (1, 'Home loan')",
      "loan_profiles (loan_id, role, profile_id) VALUES (1, 'borrower'",
      "Home loan",
    ],
    [
      "health_insurance_policies (id, display_name) VALUES (1, 'Family cover')",
      "health_insurance_policy_profiles (policy_id, role, profile_id) VALUES (1, 'insured'",
      "Family cover",
    ],
    [
      "life_insurance_policies (id, display_name) VALUES (1, 'Term plan')",
      "life_insurance_policy_profiles (policy_id, role, profile_id) VALUES (1, 'nominee'",
      "Term plan",
    ],
  ];

  it("only when nothing names the member, and else keeps everything", () => {
    // Nothing is cleared between rounds, so the links pile up. In the second round the demat and
    // the folio link both stand, and the folio is the one to be told.
    const told = holdings.map(([records, owners]) => {
      // The owner text stops before its last value, so the member's id and the bracket complete
      // it: "VALUES (1, 'owner'" becomes "VALUES (1, 'owner', 1)" for a member with id 1.
      db.exec(`INSERT INTO ${records}; INSERT INTO ${owners}, ${mary.id})`);
      return remove().message;
    });
    // Names are trimmed for the sentence: the property " Flat " is told as "Flat" and the account
    // " 12 " as "NPS account 12".
    expect(told).toEqual(
      holdings.map(
        ([, , label]) => `Mary Ann-lee is linked to ${label}. Please remove and try again.`,
      ),
    );
    expect(left()).toBe(1);
    expect(family.getProfileIdentity(mary.id).pan?.id).toBe(pan);
    expect(rows("SELECT COUNT(*) FROM document_links")).toEqual([1]);
  });

  it("not while it can't be told what still needs the PAN or the member", () => {
    // With this table away, the question whether a folio needs the PAN fails. That must stop the
    // removal and not pass for "nobody needs it".
    db.exec("ALTER TABLE mutual_fund_folio_pans RENAME TO away");
    expect(remove()).toEqual(error("Failed to delete profile. Please try again."));
    expect(family.removeProfilePan(mary.id)).toMatchObject({ status: "error" });
    // Puts the first table back before dropping the other, so the second attempt fails over the
    // member's own links and not over the PAN again.
    db.exec("ALTER TABLE away RENAME TO mutual_fund_folio_pans; DROP TABLE demat_dp_profiles");
    expect(remove()).toEqual(error("Failed to delete profile. Please try again."));
    expect(family.getProfileIdentity(mary.id).pan?.id).toBe(pan);
    expect(rows("SELECT COUNT(*) FROM document_links")).toEqual([1]);
  });

  it("not while something without a name does, and then loses nothing either", () => {
    // A vehicle with a blank name gives no label to tell, so it is the foreign key that stops the
    // removal. Mary's own name is blanked too, which brings "This profile" into the sentence.
    db.exec(`
      INSERT INTO vehicles (id, display_name, vehicle_type, current_value) VALUES (1, ' ', 'car', 1);
      INSERT INTO vehicle_profiles (vehicle_id, role, profile_id) VALUES (1, 'owner', ${mary.id});
      UPDATE profiles SET name = ' '`);
    expect(remove()).toEqual(
      error(
        "This profile is linked to another account or asset. Please remove the link and try again.",
      ),
    );
    // The PAN and its attachment must survive although the refusal comes out of the removal
    // itself, so whatever it had deleted by then has to be undone.
    expect(family.getProfileIdentity(mary.id).pan?.id).toBe(pan);
    expect(rows("SELECT COUNT(*) FROM document_links")).toEqual([1]);
  });
});
