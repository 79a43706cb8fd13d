import { beforeEach, describe, expect, test } from "vitest";
import { DatabaseService } from "./database";
import { EmailRepository } from "./email-accounts";
import { openTestVault } from "./test-vault";

const emails = new EmailRepository();

beforeEach(async () => {
  await openTestVault();
});

test.each([
  ["asha@gmail.com", "gmail"],
  ["asha@HOTMAIL.com", "outlook"],
  ["asha@yahoo.co.in", "yahoo"],
  ["asha@me.com", "icloud"],
  ["asha@aol.com", "aol"],
  ["asha@bank.example", "unknown"],
  ["asha", "unknown"],
])("%s is with %s", (address, provider) => {
  expect(EmailRepository.getProviderFromEmail(address)).toBe(provider);
});

describe("the primary account", () => {
  test("is the first address of the vault, and a backup drive", () => {
    const { id, result } = emails.createMasterEmail(" Asha@Example.com ", "asha SHARMA", "gmail");
    expect(result).toEqual({ status: "created" });
    expect(emails.getMasterAccountEmail()).toMatchObject({
      id,
      email: "asha@example.com",
      name: "Asha Sharma",
      provider: "gmail",
      provider_connected: true,
      is_master_account: true,
      backup_enabled: true,
    });
    expect(emails.getAllEmailsWithBackupEnabled()).toMatchObject([{ id }]);
  });

  test("counts as recorded when its sign-in is repeated after a crash", () => {
    const { id } = emails.createMasterEmail("asha@example.com");
    expect(emails.createMasterEmail("ASHA@example.com").id).toBe(id);
    expect(() => emails.createMasterEmail("rohan@example.com")).toThrow(
      "Master email already exists. Cannot create multiple master emails.",
    );
  });

  test("keeps its name when a relative's statement comes to its address", () => {
    emails.createMasterEmail("asha@example.com", "Asha Sharma");
    const { result } = emails.createOrUpdateEmail("asha@example.com", "LALITA IYER");
    expect(result).toEqual({ status: "upToDate" });
    expect(emails.getMasterAccountEmail()?.name).toBe("Asha Sharma");
  });

  test("is refused in a vault with other addresses, and without a real address", () => {
    expect(() => emails.createMasterEmail("asha@home")).toThrow("Invalid email format");
    emails.createOrUpdateEmail("asha@example.com");
    expect(() => emails.createMasterEmail("asha@example.com")).toThrow(
      "Master email already exists",
    );
  });
});

test("saving an address again changes its name only", () => {
  const save = (...rest: [string?, string?, boolean?]) =>
    emails.createOrUpdateEmail("Rohan@Gmail.com", ...rest).result;
  expect(save("rohan sharma", "unknown")).toEqual({ status: "created" });
  expect(save("ROHAN SHARMA", "outlook", true)).toEqual({ status: "upToDate" });
  expect(save()).toEqual({ status: "upToDate" });
  expect(save("  ")).toEqual({ status: "upToDate" });
  expect(save("Rohan Iyer")).toEqual({
    status: "updated",
    changes: [{ field: "Name", oldValue: "Rohan Sharma", newValue: "Rohan Iyer" }],
  });
  expect(emails.getEmail(" ROHAN@gmail.com")).toMatchObject({
    name: "Rohan Iyer",
    provider: "gmail",
    provider_connected: false,
  });
});

test("only a connected address with backup on is a drive, and no drive is deleted as a contact", () => {
  const { id } = emails.createOrUpdateEmail("rohan@example.com", null, "Gmail");
  const isDrive = () => emails.getAllEmailsWithBackupEnabled().length === 1;
  for (const [connected, backup, expected] of [
    [true, true, true],
    [true, false, false],
    [false, true, false],
  ] as const) {
    emails.updateProviderConnection(id, null, connected, backup);
    expect(isDrive()).toBe(expected);
    emails.deleteById(id);
    expect(emails.getEmailById(id)).toMatchObject({ provider: "Gmail" });
  }
  emails.updateProviderConnection(id, "gmail", false);
  emails.deleteById(id);
  expect(emails.getEmailById(id)).toBeUndefined();
});

test("a profile is offered the addresses that it doesn't have yet", () => {
  const ids = ["b@example.com", "a@example.com", "c@example.com"].map(
    (address) => emails.createOrUpdateEmail(address).id,
  );
  const database = DatabaseService.getInstance().getDatabase();
  database.pragma("foreign_keys = OFF");
  database
    .prepare(
      "INSERT INTO profile_links (entity_table, entity_id, profile_id) VALUES ('emails', ?, 7)",
    )
    .run(ids[2]);
  const offered = (profileId: number) =>
    emails.listUnlinkedEmailsForProfile(profileId).map(({ email }) => email);
  expect(offered(7)).toEqual(["a@example.com", "b@example.com"]);
  expect(offered(8)).toHaveLength(3);
});
