/*
 * Pins the wording for yearly returns and for failed statement imports as exact text, because
 * these strings go straight to the user. The tooltip cases build on one another: the dated tooltip
 * contains the start date's text, and the text for a missing return reappears in it as a warning.
 * A change to either shared wording therefore breaks several tests at once.
 */
import { expect, test } from "vitest";
import { getMutualFundStatementImportFailureReason } from "./funds/import/import-texts";
import {
  buildXirrNATooltip,
  buildXirrTooltip,
  formatXirrStartDate,
  sortOptions,
} from "./performance-texts";

// Month index 3 is April, so the first two rows name the same day. "soon" gives an invalid date
// and null gives none, yet both must end as words.
test.each([
  ["2023-04-05", "since 05 APR 2023"],
  [new Date(2023, 3, 5), "since 05 APR 2023"],
  ["soon", "since unknown"],
  [null, "since unknown"],
])("a return that began on %s", (start, text) => {
  expect(formatXirrStartDate(start)).toBe(text);
});

test("a missing return says what would bring it", () => {
  const partial = { xirrMeta: { hasAnyFolioWithOpeningBalance: true } };
  expect([partial, { xirrMeta: {} }, null].map(buildXirrNATooltip)).toEqual([
    expect.stringMatching(/^Partial statement detected - /),
    expect.stringMatching(/^No transactions found - /),
    expect.stringMatching(/^No transactions found - /),
  ]);
});

// A return of 0 is a figure and reads 0.00%, while null leaves only the reason. 11.456 is rounded
// to 11.46.
test.each([
  [0, false, "Overall annualized return (Includes dividends and redemptions): 0.00%"],
  [
    11.456,
    true,
    "Annualized returns since 05 MAR 2021: 11.46%. (Partial statement detected - Import complete transaction history for accurate XIRR)",
  ],
  [
    null,
    true,
    "Partial statement detected - Import complete transaction history for accurate XIRR",
  ],
])("a return of %s, partial: %s", (xirr, hasAnyFolioWithOpeningBalance, text) => {
  const xirrMeta = { cashFlowStartDate: "2021-03-05", hasAnyFolioWithOpeningBalance };
  expect(buildXirrTooltip(xirr, xirrMeta)).toBe(text);
});

test("holdings are sorted by what their figures are called", () => {
  expect(sortOptions[0].label).toBe("Current Value (High to Low)");
});

// The first message also says "invalid file", but the password must win over the parse error.
test.each([
  ["Incorrect PDF password: invalid file", "wrong_password"],
  ["Statement type not supported.", "parse_error"],
  ["Invalid PDF file", "parse_error"],
  ["Network unreachable", "unknown"],
  ["", "unknown"],
  [undefined, "unknown"],
])("a failed import with %j is told as %s", (error, reason) => {
  expect(getMutualFundStatementImportFailureReason(error)).toBe(reason);
});
