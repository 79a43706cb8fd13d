import { expect, test } from "vitest";
import {
  financialYearEndDate,
  financialYearOf,
  formatFinancialYearLabel,
  generateAllFinancialYears,
  generateMonthKeys,
  monthLabelOf,
} from "./financial-years";

test.each([
  ["2024-03-31", "2023-24"],
  ["2024-04-01", "2024-25"],
  ["2000-01-01", "1999-00"],
])("the year of %s is %s", (date, year) => {
  expect(financialYearOf(date)).toBe(year);
});

test("counts the years across every end of a decade and a century", () => {
  expect(generateAllFinancialYears("2008-06-01", "2011-01-31")).toEqual([
    "2008-09",
    "2009-10",
    "2010-11",
  ]);
  expect(generateAllFinancialYears("1999-03-31", "2000-04-01")).toEqual([
    "1998-99",
    "1999-00",
    "2000-01",
  ]);
  expect(generateAllFinancialYears("2024-04-01", "2024-03-31")).toEqual([]);
});

test("a year has twelve months from April on, and ends on 31 March", () => {
  const months = generateMonthKeys("2009-10");
  expect(months).toHaveLength(12);
  expect([months[0], months[8], months[9], months[11]]).toEqual([
    "2009-04",
    "2009-12",
    "2010-01",
    "2010-03",
  ]);
  expect(monthLabelOf("2009-04")).toBe("April 2009");
  expect(financialYearEndDate("1999-00")).toBe("2000-03-31");
  expect(formatFinancialYearLabel("2009-10")).toBe("FY 09-10");
});
