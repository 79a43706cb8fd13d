/*
 * Checks the date helpers on shape against calendar, on display and on steps across months and
 * years; the UTC cases need a local zone at least five hours ahead, such as India's.
 */
import { expect, test } from "vitest";
import {
  formatDisplayDate,
  formatIsoDate,
  isIsoDate,
  parseIsoDateOnly,
  previousDayIso,
  todayIso,
} from "./dates";

test("today is the local day, also when it is still yesterday in UTC", () => {
  // In India 19:00 UTC is 00:30 on the next day, 1 April.
  expect(todayIso(new Date("2025-03-31T19:00:00Z"))).toBe("2025-04-01");
});

test("a date counts only when the calendar has it", () => {
  // The shape passes although February 2024 ends on the 29th; only parsing refuses it.
  expect(isIsoDate("2024-02-30")).toBe(true);
  expect(parseIsoDateOnly("2024-02-30")).toBeNull();
  expect(parseIsoDateOnly(" 2024-02-29 ")).toEqual(new Date(2024, 1, 29));
  for (const text of ["2024-2-9", "2024-02-09T10:00", "", " ", null, undefined]) {
    expect(parseIsoDateOnly(text)).toBeNull();
  }
});

test("shows and moves dates, and leaves a text that is none", () => {
  expect(formatDisplayDate("2024-03-05")).toBe("05-Mar-2024");
  expect(formatDisplayDate("2024-03-05T20:00:00Z")).toBe("06-Mar-2024");
  expect(formatDisplayDate("soon")).toBe("soon");
  expect(previousDayIso("2024-03-01")).toBe("2024-02-29");
  expect(previousDayIso("2024-01-01")).toBe("2023-12-31");
  expect(previousDayIso("soon")).toBe("soon");
  expect(() => formatIsoDate(new Date(Number.NaN))).toThrow();
});
