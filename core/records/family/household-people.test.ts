/*
 * Exercises the functions of household-people on a test vault: members are created, PANs, phones
 * and e-mail addresses are linked to them, and the links then decide whom a statement means. A
 * hook opens a vault before each test and puts its database into a shared variable, which the
 * tests use for what those functions don't offer: folder names, a surrounding transaction and rows
 * in an older form. The expected lists hold only if a vault starts without members, PANs and
 * folders.
 */
import { beforeEach, describe, expect, it, test } from "vitest";
import type { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";
import { openTestVault } from "../../store/test-vault";
import {
  createLink,
  createOrUpdatePan,
  createOrUpdatePhone,
  createProfile,
  getLinksByProfileAndType,
  getPanByPanNumber,
  getProfileById,
  getProfileByName,
  resolveForDematHolder,
  resolveForEpfHolder,
  resolveFromEmailIfUnique,
  resolveFromPan,
} from "./household-people";

let database: DatabaseService;

beforeEach(async () => {
  // The parentheses make this an assignment to the outer variable; a bare brace would open a
  // block.
  ({ database } = await openTestVault());
});

/**
 * `pluck` gives the bare names instead of row objects, so they compare with plain lists of
 * strings.
 */
const folders = () =>
  database
    .getDatabase()
    .prepare("SELECT name FROM document_folders ORDER BY sort_order")
    .pluck()
    .all();

describe("a new member", () => {
  it("is written in title case, with a folder of the same name", () => {
    // Outer blanks go and inner ones shrink to one. A hyphen starts no new word, so "ann-LEE"
    // becomes "Ann-lee".
    const id = createProfile({ name: " mARY   ann-LEE" });
    expect(getProfileById(id)).toMatchObject({ name: "Mary Ann-lee", gender: null });
    expect(getProfileByName(" MARY ANN-LEE ")?.id).toBe(id);
    expect(folders()).toEqual(["Mary Ann-lee"]);
  });

  it("uses a folder that is there already, and bears a name of his own", () => {
    // Written directly, so that the folder is there before its member and in another case than
    // "John Doe".
    database.getDatabase().exec("INSERT INTO document_folders (name) VALUES ('john DOE')");
    createProfile({ name: "john  DOE" });
    expect(() => createProfile({ name: "JOHN DOE" })).toThrow(
      "John Doe already exists. Choose a different name.",
    );
    createProfile({ name: "John Doe (2)" });
    // Two folders after three calls: the first member took over the existing one with its
    // spelling, and the refused one left none.
    expect(folders()).toEqual(["john DOE", "John Doe (2)"]);
  });

  it("is taken back with the transaction that he belongs to", () => {
    // `transaction` only wraps the function. It runs when `fail` is called, and the throw rolls
    // back the member together with the folder.
    const fail = database.getDatabase().transaction(() => {
      createProfile({ name: "Asha" });
      throw new Error("The import failed");
    });
    expect(fail).toThrow("The import failed");
    expect(getProfileByName("Asha")).toBeUndefined();
    expect(folders()).toEqual([]);
  });

  test.each([
    [{ name: "  " }, "Profile name is required"],
    [{ name: "Asha", dateOfBirth: "1990-1-05" }, "Date of birth must be in YYYY-MM-DD format"],
    [{ name: "Asha", gender: "male" }, "Gender must be one of: Male, Female, Other"],
    [{ name: "Asha", imageUrl: "photo.png" }, "Invalid URL format for image"],
  ])("is refused: %o", (profile, sentence) => {
    // An Error object is compared by its whole message, while a string would also match a part of
    // it.
    expect(() => createProfile(profile)).toThrow(new Error(sentence));
    expect(getProfileByName("Asha")).toBeUndefined();
  });
});

it("keeps one PAN however it is typed, and the name that was last given", () => {
  const { id, result } = createOrUpdatePan(" abcde1234f ", "ASHA rao");
  expect(result).toEqual({ status: "created" });
  // Without a name the stored one stays, and so it does for one that differs only in case or is
  // blank, as the next two calls show.
  expect(createOrUpdatePan("ABCDE1234F")).toEqual({ id, result: { status: "upToDate" } });
  expect(createOrUpdatePan("ABCDE1234F", "asha RAO").result.status).toBe("upToDate");
  expect(createOrUpdatePan("ABCDE1234F", "  ").result.status).toBe("upToDate");
  expect(createOrUpdatePan("ABCDE1234F", "asha k rao").result).toEqual({
    status: "updated",
    changes: [{ field: "Name", oldValue: "Asha Rao", newValue: "Asha K Rao" }],
  });
  expect(getPanByPanNumber("abcde1234f")).toMatchObject({ id, name: "Asha K Rao" });
});

it("knows a PAN typed in groups, also one that was stored so, the very same one first", () => {
  // The two escapes are invisible marks of writing direction around the text. They have to go
  // along with the blanks, or the next line wouldn't find the PAN.
  const { id } = createOrUpdatePan("\u202aabcde 1234 f\u202c");
  expect(getPanByPanNumber("ABCDE-1234-F")).toMatchObject({ id, pan: "ABCDE1234F" });
  const db = database.getDatabase();
  // Inserted past the normalizing. Row 7 is the sole one of its PAN, and row 8 is the PAN above
  // once more, in groups.
  db.exec("INSERT INTO pans (id, pan) VALUES (7, 'AAAPR-1111-A'), (8, 'ABCDE 1234 F')");
  expect(createOrUpdatePan("AAAPR1111A")).toEqual({ id: 7, result: { status: "upToDate" } });
  expect(getPanByPanNumber("ABCDE1234F")?.id).toBe(id);
  // The upper-cased input equals the text of row 8, and that is tried before the form without
  // groups, which would give the first row.
  expect(getPanByPanNumber("abcde 1234 f")?.id).toBe(8);
});

it("keeps phone numbers as they were typed", () => {
  const { id } = createOrUpdatePhone(" 98450 12345 ");
  expect(createOrUpdatePhone("98450 12345")).toEqual({ id, result: { status: "upToDate" } });
  expect(createOrUpdatePhone("+91 98450 12345").id).not.toBe(id);
  expect(() => createOrUpdatePhone(" ")).toThrow("Phone value cannot be empty.");
});

it("gives an identity document one holder, and a contact as many as share it", () => {
  const [asha, ravi] = ["Asha", "Ravi"].map((name) => createProfile({ name })) as [number, number];
  const [pan, other] = ["AAAAA1111A", "BBBBB2222B"].map((value) => createOrUpdatePan(value).id) as [
    number,
    number,
  ];
  const phone = createOrUpdatePhone("98450 12345").id;
  createLink(asha, "pans", pan);
  createLink(asha, "phones", phone);
  createLink(ravi, "phones", phone);
  expect(getLinksByProfileAndType(asha, "pans")).toEqual([{ entity_id: pan, is_primary: 1 }]);
  expect(getLinksByProfileAndType(ravi, "phones")).toEqual([{ entity_id: phone, is_primary: 0 }]);

  // Asha's own PAN has a holder too, so her own links must be checked before anybody else's for
  // this sentence to appear.
  expect(() => createLink(asha, "pans", pan)).toThrow("Already linked.");
  expect(() => createLink(ravi, "pans", pan)).toThrow(
    "This entity is already linked to another profile.",
  );
  // Nobody has the other PAN, so both checks pass and it is the insert of a second primary link
  // that fails.
  expect(() => createLink(asha, "pans", other)).toThrow("Primary link already set for this type.");
  expect(() => createLink(asha, "users" as "pans", 1)).toThrow("Invalid entity table.");
});

describe("whom a statement or portal means", () => {
  // Made while the tests are collected, before a vault is open, so it must not need one until a
  // test calls it.
  const emails = new EmailRepository();
  let asha: number;
  let ravi: number;
  const addEmail = (profileId: number, email: string) =>
    createLink(profileId, "emails", emails.createOrUpdateEmail(email).id);

  beforeEach(() => {
    asha = createProfile({ name: "Asha Rao" });
    ravi = createProfile({ name: "Ravi Rao" });
    addEmail(asha, "family@rao.example");
    addEmail(ravi, "family@rao.example");
    addEmail(ravi, "ravi@rao.example");
  });

  it("is the holder of the PAN", () => {
    const [main, spare] = ["AAAAA1111A", "BBBBB2222B"].map((value) => createOrUpdatePan(value).id);
    createLink(asha, "pans", main as number);
    // Without `false` this would be a second primary PAN and be refused. As a spare one it is
    // linked, but resolves to nobody.
    createLink(asha, "pans", spare as number, false);
    expect(resolveFromPan("AAAAA1111A")).toEqual({ profileId: asha, profileName: "Asha Rao" });
    expect(resolveFromPan("BBBBB2222B")).toBeUndefined();
  });

  it("is the one member who has the address", () => {
    expect(resolveFromEmailIfUnique(" RAVI@rao.example ")?.profileId).toBe(ravi);
    expect(resolveFromEmailIfUnique("family@rao.example")).toBeUndefined();
  });

  it("is the one of that name before the one of that address", () => {
    // Name and address point to different members here, and the name wins.
    expect(resolveForDematHolder(" asha RAO ", "ravi@rao.example")?.profileId).toBe(asha);
    expect(resolveForDematHolder("Asha K Rao", "ravi@rao.example")?.profileId).toBe(ravi);
    expect(resolveForDematHolder(null, " ")).toBeUndefined();
    // No-break spaces and line breaks count as blanks too: the last name has three in a row, which
    // become one.
    for (const name of [" asha RAO ", "ASHA  RAO", "ASHA\u00a0\n RAO"])
      expect(resolveForEpfHolder(name)?.profileId).toBe(asha);
    expect(resolveForEpfHolder("Asha K Rao")).toBeUndefined();
  });
});
