import { expect, test } from "vitest";
import { classifySecurity } from "./security-class";

test.each([
  ["INF902K01020", "", "MUTUAL_FUND", "UNKNOWN"],
  ["IN0020200195", "2.5% sgb 2028", "BOND", "SGB"],
  ["IN0020200195", "7.26% GS 2032", "BOND", "GOVERNMENT_DEBT"],
  ["INE901A01016", "A GOLD MINE", "EQUITY", "EQUITY"],
  [" ine901a01016", "", "EQUITY", "EQUITY"],
  ["IN9901A20016", "", "EQUITY", "EQUITY"],
  ["INE901A25016", "", "EQUITY", "REAL_ESTATE"],
  ["INE901A23016", "", "EQUITY", "INFRASTRUCTURE"],
  ["INE901A07016", "", "BOND", "CORPORATE_DEBT"],
  ["INB901A01016", "", "BOND", "GOVERNMENT_DEBT"],
  ["INX901A01016", "", "UNKNOWN", "UNKNOWN"],
  ["INE901A0101", "", "UNKNOWN", "UNKNOWN"],
  ["US0378331005", "", "UNKNOWN", "UNKNOWN"],
])("%s %s is %s, %s", (isin, description, securityClassification, assetClass) => {
  expect(classifySecurity(isin, description)).toEqual({ securityClassification, assetClass });
});
