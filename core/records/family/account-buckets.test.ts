import { beforeEach, expect, it } from "vitest";
import { openTestVault } from "../../store/test-vault";
import { accountBuckets, decidingMember } from "./account-buckets";
import { createLink, createOrUpdatePan, createProfile } from "./household-people";

beforeEach(async () => {
  await openTestVault();
});

const namesOf = (buckets: { name: string }[]) => buckets.map(({ name }) => name);

it("lists what each member holds, and what nobody holds last", () => {
  const ravi = createProfile({ name: "Ravi" });
  const asha = createProfile({ name: "Asha" });
  const buckets = accountBuckets(
    [
      {
        ids: "fdIds",
        count: "fdCount",
        records: [
          { id: 7, profileId: null },
          { id: 10, profileId: ravi },
          { id: 2, profileId: ravi },
        ],
      },
      { ids: "rdIds", count: "rdCount", records: [{ id: 5, profileId: asha }] },
    ],
    { names: "letters" },
  );
  expect(buckets).toEqual([
    {
      identifier: String(asha),
      type: "ACCOUNT_PROFILE",
      name: "Asha",
      metadata: { profileId: asha },
      fdIds: [],
      fdCount: 0,
      rdIds: [5],
      rdCount: 1,
    },
    {
      identifier: String(ravi),
      type: "ACCOUNT_PROFILE",
      name: "Ravi",
      metadata: { profileId: ravi },
      fdIds: [2, 10],
      fdCount: 2,
      rdIds: [],
      rdCount: 0,
    },
    {
      identifier: "NON_LINKED",
      type: "NON_LINKED",
      name: "Unlinked",
      fdIds: [7],
      fdCount: 1,
      rdIds: [],
      rdCount: 0,
    },
  ]);
});

it("orders names by their letters alone, or exactly", () => {
  const [emile, emil] = ["Émil", "Emil"].map((name) => createProfile({ name }));
  const records = [
    { id: 1, profileId: 999 },
    { id: 2, profileId: emile },
    { id: 3, profileId: emil },
  ];
  const names = (order: "letters" | "exact") =>
    namesOf(accountBuckets([{ ids: "accountIds", records }], { names: order }));
  expect(names("letters")).toEqual(["Émil", "Emil", "Unknown"]);
  expect(names("exact")).toEqual(["Emil", "Émil", "Unknown"]);
});

it("tells a member's PAN where that is wanted", () => {
  const profileId = createProfile({ name: "Asha" });
  createLink(profileId, "pans", createOrUpdatePan("abcde1234f").id);
  const records = [
    { id: 1, profileId },
    { id: 2, profileId: undefined },
  ];
  const buckets = accountBuckets([{ ids: "folioIds", records }], {
    names: "exact",
    withContacts: true,
  });
  expect(buckets.map(({ metadata }) => metadata)).toEqual([{ profileId, pan: "ABCDE1234F" }, {}]);
});

it("takes the first member of the deciding role", () => {
  const links = [
    { profile_id: 1, role: "owner" as const, display_order: 1 },
    { profile_id: 2, role: "owner" as const, display_order: 0 },
    { profile_id: 3, role: "borrower" as const, display_order: 0 },
  ];
  expect(decidingMember(links, "owner")).toBe(2);
  expect(decidingMember(links, "holder")).toBeUndefined();
});
