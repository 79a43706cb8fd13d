/*
 * Checks how transaction types are worded and in which order the dropdown offers them.
 */
import { expect, test } from "vitest";
import type { TransactionType } from "../../../../common/records/funds";
import { formatTransactionTypeLabel, orderTransactionTypesForDropdown } from "./transaction-types";

// The empty string and null take the same early way out, so neither gives a blank label.
test.each([
  ["STAMP_DUTY", "Stamp Duty"],
  ["PURCHASE", "Purchase"],
  ["", "Unknown"],
  [null, "Unknown"],
])("%j reads %s", (type, label) => {
  expect(formatTransactionTypeLabel(type)).toBe(label);
});

test("purchases and redemptions lead, the others follow by name", () => {
  const types: TransactionType[] = ["SWITCH_IN", "REDEMPTION", "DIVIDEND_PAYOUT", "PURCHASE"];
  // Every count is 1, so the order can't stem from the counts.
  const order = (offered: TransactionType[]) =>
    orderTransactionTypesForDropdown(offered.map((type) => ({ type, count: 1 }))).map(
      ({ type }) => type,
    );
  expect(order(types)).toEqual(["PURCHASE", "REDEMPTION", "DIVIDEND_PAYOUT", "SWITCH_IN"]);
  // Without PURCHASE, REDEMPTION moves up and no gap is left.
  expect(order(types.slice(0, 3))).toEqual(["REDEMPTION", "DIVIDEND_PAYOUT", "SWITCH_IN"]);
});
