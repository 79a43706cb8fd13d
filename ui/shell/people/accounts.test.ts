/** The family accounts of a page's filter: their words, and which of them stay selected. */
import { expect, test } from "vitest";
import type { AccountSummaryBucket } from "../../../common/records/household";
import {
  familyAccountOptions,
  mergeBucketsForOverview,
  mergeRetirementBucketsForOverview,
} from "./account-options";
import { keptSelection, shownRecords } from "./account-selection";

/**
 * One name serves as both identifier and display name, so two buckets built with the same name
 * merge into one account. The name "NON_LINKED" also sets the type of an account that belongs to
 * nobody. Metadata is left out under cover of the cast, so a test that needs it has to add it.
 */
const account = <Records extends object>(name: string, records: Records) =>
  ({
    identifier: name,
    type: name === "NON_LINKED" ? "NON_LINKED" : "ACCOUNT_PROFILE",
    name,
    ...records,
  }) as AccountSummaryBucket<Records>;

test("each product says in its own words what an account holds", () => {
  const label = ([option]: { secondaryLabel: string }[]) => option?.secondaryLabel;
  const deposits = (savingsCount: number, fdCount: number, rdCount: number) => {
    // The label is built from the counts alone. The id lists only complete the bucket and stay
    // empty even where a count is 2.
    const ids = { savingsAccountIds: [], fdIds: [], rdIds: [] };
    const bucket = account("1", { savingsCount, fdCount, rdCount, ...ids });
    return label(familyAccountOptions("deposits", [bucket]));
  };
  // A kind with count 0 drops out together with its separator, so (1, 0, 2) leaves two parts and
  // one dot. When all three are 0 the joined text is empty and "0 accounts" takes its place.
  expect([deposits(1, 0, 2), deposits(2, 1, 0), deposits(0, 0, 0)]).toEqual([
    "1 bank account · 2 RDs",
    "2 bank accounts · 1 FD",
    "0 accounts",
  ]);
  const policies = { lifePolicyIds: [], healthPolicyIds: [], vehiclePolicyIds: [] };
  const insured = account("1", { lifeCount: 2, healthCount: 0, vehicleCount: 1, ...policies });
  expect(label(familyAccountOptions("insurance", [insured]))).toBe("2 Life · 1 Vehicle");
  const homes = account("1", { propertyIds: [], propertyCount: 0 });
  // Real estate keeps a count of 0 where insurance drops it, and hands over its own plural.
  expect(label(familyAccountOptions("realEstate", [homes]))).toBe("0 properties");
});

test("a fund account names its PAN, else its e-mail address", () => {
  const identifierOf = (pan: string | null, email: string | null) => {
    // The folio list has to be there although only the identifier is read: the label is made in
    // the same pass and takes its length.
    const bucket = { ...account("1", { folioIds: [4] }), metadata: { pan, email } };
    return familyAccountOptions("mutualFunds", [bucket])[0]?.secondaryIdentifier;
  };
  expect(identifierOf("ABCDE1234F", "a@b.in")).toEqual({ type: "pan", value: "ABCDE1234F" });
  // An empty PAN counts as absent, just as null does.
  expect(identifierOf("", "a@b.in")).toEqual({ type: "email", value: "a@b.in" });
  expect(identifierOf(null, null)).toBeUndefined();
});

test("an overview has one entry for each account that holds anything, whoever's nobody's last", () => {
  const pension = (name: string, accountCount: number) =>
    account(name, { accountIds: [], accountCount });
  const retirement = mergeRetirementBucketsForOverview(
    [pension("NON_LINKED", 1), pension("meera", 2), pension("Zoya", 0)],
    [pension("Arun", 1)],
    [pension("meera", 1)],
  );
  // Zoya holds 0 and gets no entry. The two buckets of meera become one entry, its words in the
  // order EPF, PPF, NPS. NON_LINKED came in first and still ends up last.
  expect(retirement.map(({ name, secondaryLabel }) => [name, secondaryLabel])).toEqual([
    ["Arun", "1 PPF"],
    ["meera", "2 EPF · 1 NPS"],
    ["NON_LINKED", "1 EPF"],
  ]);
  // Three holdings of one account grow a single label step by step; the 0 adds neither a word nor
  // a trailing dot.
  const assets = mergeBucketsForOverview([
    ["Gold", 1, account("Arun", {})],
    ["Vehicle", 2, account("Arun", {})],
    ["Misc", 0, account("Arun", {})],
  ]);
  expect(assets.map(({ secondaryLabel }) => secondaryLabel)).toEqual(["1 Gold · 2 Vehicle"]);
});

const accounts = (...identifiers: string[]) => identifiers.map((identifier) => ({ identifier }));

test.each([
  ["the first summary selects everything", [], false, false, ["a", "b", "c"]],
  ["or what was asked for, as far as it is there", ["c", "y", "a"], false, false, ["c", "a"]],
  ["a choice is kept, in its own order", ["c", "a"], true, false, ["c", "a"]],
  ["while everybody is selected, so is who comes", ["a", "b", "x"], true, false, ["a", "b", "c"]],
  ["an account that has gone is left out", ["x", "b"], true, false, ["b"]],
  ["with the last chosen one gone, all are selected", ["x"], true, false, ["a", "b", "c"]],
  ["so they are when the user had chosen none", [], true, false, ["a", "b", "c"]],
  ["after the user's own change nothing stays hidden", ["a"], true, true, ["a", "b", "c"]],
] as const)("%s", (_, selected, isInitialised, selectAll, expected) => {
  // Between the two summaries "x" goes and "c" comes. Three accounts were on offer before, so only
  // a selection of three counts as everybody, as in the row with ["a", "b", "x"].
  const last = { accounts: accounts("a", "b", "x"), selected, isInitialised };
  expect(keptSelection(last, accounts("a", "b", "c"), selectAll)).toEqual(expected);
});

test("only a choice among the accounts hides records", () => {
  const held = { a: [1], b: [2, 3], unread: [], "unread too": [] };
  const shown = (offered: (keyof typeof held)[], selected: string[]) => {
    const state = { accounts: offered.map((identifier) => ({ identifier })), selected };
    // Record 4 is newer than the summary.
    return [1, 2, 3, 4].filter(shownRecords(state, ({ identifier }) => held[identifier]));
  };
  // Record 4 is in no account's list, so a real choice hides it until a newer summary names it.
  expect(shown(["a", "b"], ["b"])).toEqual([2, 3]);
  expect(shown(["a", "b"], [])).toEqual([]);
  expect(shown(["a", "b"], ["b", "a"])).toEqual([1, 2, 3, 4]);
  // No account on offer means none is left out: 0 chosen equals 0 offered.
  expect(shown([], [])).toEqual([1, 2, 3, 4]);
  // One of two is ticked, but neither lists a record, so there is nothing to filter by and the
  // records stay visible.
  expect(shown(["unread", "unread too"], ["unread"])).toEqual([1, 2, 3, 4]);
  // Ticking nobody hides everything even when the lists are empty.
  expect(shown(["unread", "unread too"], [])).toEqual([]);
});
