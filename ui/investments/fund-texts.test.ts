/*
 * Checks that each distinct member counts once, with null and undefined falling together as one
 * account, and that "2024-03" reads "March 2024".
 */
import { expect, test } from "vitest";
import { countFamilyAccountsInFolios, getMonthName } from "./fund-texts";

test.each([
  [[], 0],
  [[1, 1, 2], 2],
  [[1, 1, 2, null], 3],
  [[null, undefined], 1],
])("folios of the members %j span %d family accounts", (members, count) => {
  expect(countFamilyAccountsInFolios(members.map((profileId) => ({ profileId })))).toBe(count);
});

test("months have names", () => {
  expect(getMonthName("2024-03")).toBe("March 2024");
});
