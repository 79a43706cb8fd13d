import { beforeEach, expect, it } from "vitest";
import type { Credential } from "../../../common/records/credentials";
import type { RecordResult } from "../../../common/records/results";
import type { Connection } from "../../store/connection";
import { openTestVault } from "../../store/test-vault";
import { CredentialVaultService } from "./credential-service";

let db: Connection;

beforeEach(async () => {
  db = (await openTestVault()).database.getDatabase();
  db.exec("INSERT INTO profiles (id, name) VALUES (3, 'Asha')");
});

const update = (id: number, changes: object) =>
  CredentialVaultService.update(id, changes) as RecordResult<{ credential: Credential }>;
const refusal = (error: string) => ({ success: false, error });

it("a new one is the user's own and nobody's in particular; titles may repeat", () => {
  const given = { title: " Wi-Fi ", username: " a ", password: "", owner_profile_id: 3 };
  const expected = {
    title: "Wi-Fi",
    username: " a ",
    password: "",
    notes: null,
    url: null,
    owner_profile_id: null,
    source: "manual",
  };
  for (const id of [1, 2])
    expect(CredentialVaultService.create(given)).toMatchObject({
      success: true,
      credential: { id, ...expected },
    });
  expect(CredentialVaultService.create({ title: " " })).toEqual(refusal("Title is required."));
  expect(CredentialVaultService.list()).toHaveLength(2);
});

it("a change tells absent, null and empty apart, and writes no other columns", () => {
  const fields = { username: "asha", password: "p", notes: "n", url: "u" };
  CredentialVaultService.create({ title: "Bank", ...fields });
  db.exec("UPDATE credentials SET updated_at = '2025-01-01 00:00:00'");
  expect(update(1, { created_at: "x", "title = 'x' --": "" })).toMatchObject({
    credential: { title: "Bank", updated_at: "2025-01-01 00:00:00" },
  });
  expect(update(1, { password: null, notes: "", owner_profile_id: 3 })).toMatchObject({
    credential: { ...fields, password: null, notes: "", owner_profile_id: 3 },
  });
  expect(update(1, { title: " " })).toEqual(refusal("Title cannot be empty."));
  expect(update(1, { owner_profile_id: 9 })).toEqual(refusal("Failed to update credential"));
  expect(update(9, {})).toEqual(refusal("Credential not found: id 9"));
});

it("the login of an account stays", () => {
  for (const title of ["EPF", "Wi-Fi"]) CredentialVaultService.create({ title });
  db.exec("INSERT INTO epf_accounts (uan, credential_id) VALUES ('100', 1)");
  expect(CredentialVaultService.delete(1)).toEqual(
    refusal(
      "This credential is linked to accounts EPF or CDSL etc. It cannot be deleted from here. Please delete the linked account first.",
    ),
  );
  expect([CredentialVaultService.delete(2), CredentialVaultService.delete(2)]).toEqual([
    { success: true },
    { success: false },
  ]);
  expect(CredentialVaultService.list()).toMatchObject([{ title: "EPF" }]);
});
