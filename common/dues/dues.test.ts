import {
  addMonths,
  addYears,
  differenceInCalendarDays,
  lastDayOfMonth,
  startOfDay,
} from "date-fns";
import { describe, expect, test } from "vitest";
import { formatIsoDate, parseIsoDateOnly } from "../dates";
import {
  countEmiDueWithinDays,
  daysUntilEmiDue,
  getEffectiveEmiDueDate,
  isEmiDueWithinDays,
  isLoanClosed,
  sumActiveMonthlyEmi,
  sumActiveOutstanding,
} from "./loans";
import {
  daysUntilPremiumDue,
  getEffectivePremiumDueDate,
  getRenewalDate,
  isPolicyExpired,
  isPremiumDueWithinDays,
  normalizeFrequency,
  sumActiveAnnualizedPremiums,
  sumActiveInsuranceCover,
} from "./policies";

const policy = (frequency: string | null, due: string | null, end: string | null = null) => ({
  premium_frequency: frequency,
  premium_due_date: due,
  policy_end_date: end,
});

describe("the next due date", () => {
  test.each([
    ["2024-04-15", "monthly", "2024-01-31", null, "2024-04-29", 14],
    ["2024-03-01", "quarterly", "2023-08-31", null, "2024-05-29", 89],
    ["2024-03-10", "annually", "2020-02-29", null, "2025-02-28", 355],
    ["2024-06-01", "annually", "2024-03-01", "2025-02-28", null, null],
    ["2024-06-01", "annually", "2024-03-01", "2025-03-01", "2025-03-01", 273],
    ["2025-06-25", "quarterly", "2025-03-20", "2025-06-30", null, null],
    ["2025-04-10", "monthly", "2025-04-10", null, "2025-04-10", 0],
    ["2025-04-10", "monthly", " 2025-06-15 ", null, "2025-06-15", 66],
    ["2025-04-10", "monthly", "2025-06-15", "2025-06-14", null, null],
    ["2025-04-10", " Half-Yearly", "2025-01-10", null, "2025-07-10", 91],
    ["2025-04-10", "Yearly", "2025-01-10", null, "2026-01-10", 275],
    ["2025-04-10", null, "2025-01-10", null, "2026-01-10", 275],
    ["2025-04-10", "single-premium", "2025-06-15", null, null, null],
    ["2025-04-10", "monthly", "2025-02-30", null, null, null],
    ["2025-04-10", "monthly", "15/01/2025", null, null, null],
    ["2025-04-10", "monthly", " ", null, null, null],
    ["2025-04-10", "monthly", "2025-04-05", "2024-13-01", "2025-05-05", 25],
    ["2025-04-10", "monthly", "1974-01-10", null, "2024-01-10", -456],
  ])("on %s, %s from %s to %s", (today, frequency, due, end, next, days) => {
    const moment = new Date(`${today}T23:30:00`);
    expect(getEffectivePremiumDueDate(policy(frequency, due, end), moment)).toBe(next);
    expect(daysUntilPremiumDue(policy(frequency, due, end), moment)).toBe(days);
  });

  test("is the one that adding each period with the date library gives", () => {
    const random = seeded(20250410);
    const anyOf = <Item>(items: Item[]) => items[Math.floor(random() * items.length)]!;
    const anyDay = (from: number, years: number) => {
      const date = new Date(from, 0, 1 + Math.floor(random() * 365.25 * years));
      // Month ends are where such a rule goes wrong.
      return formatIsoDate(random() < 0.3 ? lastDayOfMonth(date) : date);
    };
    let [found, ended] = [0, 0];
    for (let time = 0; time < 5000; time++) {
      const moment = new Date(`${anyDay(2019, 12)}T${anyOf(["00:00", "05:29", "23:59"])}`);
      const frequency = anyOf(["monthly", "quarterly", "half_yearly", "annually", "weekly"]);
      const due = anyDay(anyOf([1960, 1995, 2015]), 25);
      const end = random() < 0.5 ? anyDay(2015, 25) : null;
      const expected = slowDueDate(due, frequency, end, moment);
      const given = `${frequency} from ${due} to ${end} on ${moment}`;
      const stored = policy(frequency, due, end);
      expect(getEffectivePremiumDueDate(stored, moment), given).toBe(
        expected && formatIsoDate(expected),
      );
      expect(daysUntilPremiumDue(stored, moment), given).toBe(
        expected && differenceInCalendarDays(expected, moment),
      );
      if (frequency === "monthly") {
        const loan = { emi_due_date: due, loan_end_date: end };
        expect(getEffectiveEmiDueDate(loan, moment), given).toBe(
          expected && formatIsoDate(expected),
        );
      }
      if (expected) found++;
      else ended++;
    }
    expect(Math.min(found, ended)).toBeGreaterThan(500);
  });
});

/** The same rule in plain steps, as slow as it is easy to check. */
function slowDueDate(
  due: string,
  frequency: string,
  end: string | null,
  moment: Date,
): Date | null {
  const months = { monthly: 1, quarterly: 3, half_yearly: 6 }[frequency];
  const last = parseIsoDateOnly(end);
  let date = parseIsoDateOnly(due)!;
  for (let step = 0; step < 600 && date < startOfDay(moment); step++) {
    date = startOfDay(months ? addMonths(date, months) : addYears(date, 1));
    if (last && date > last) return null;
  }
  return last && date > last ? null : date;
}

/** The same numbers at every run, so that a failure can be looked at. */
function seeded(state: number): () => number {
  return () => {
    state = (state * 1664525 + 1013904223) % 2 ** 32;
    return state / 2 ** 32;
  };
}

const today = new Date(2025, 3, 10, 23, 30);

describe("loans", () => {
  const loan = (
    emi_due_date: string | null,
    loan_end_date: string | null = null,
    current_outstanding: number | null = 100,
    monthly_emi: number | null = 10,
  ) => ({ emi_due_date, loan_end_date, current_outstanding, monthly_emi });

  test("are due soon up to the seventh day, and closed once their last day has passed", () => {
    const dueInDays = (date: string, end?: string) => {
      expect(isEmiDueWithinDays(loan(date, end), 7, today)).toBe(
        countEmiDueWithinDays([loan(date, end)], 7, today) === 1,
      );
      return [
        daysUntilEmiDue(loan(date, end), today),
        isEmiDueWithinDays(loan(date, end), 7, today),
      ];
    };
    expect(dueInDays("2025-04-10")).toEqual([0, true]);
    expect(dueInDays("2025-04-17")).toEqual([7, true]);
    expect(dueInDays("2025-04-18")).toEqual([8, false]);
    expect(dueInDays("2025-01-31")).toEqual([18, false]);
    expect(dueInDays("2025-04-10", "2025-04-10")).toEqual([0, true]);
    expect(dueInDays("2025-04-05", "2025-04-30")).toEqual([null, false]);
    expect(isLoanClosed(loan(null, "2025-04-10"), today)).toBe(false);
    expect(isLoanClosed(loan(null, "2025-04-09"), today)).toBe(true);
    expect(isLoanClosed(loan(null, "soon"), today)).toBe(false);
  });

  test("count in a sum while they run and have an amount", () => {
    const loans = [
      loan(null),
      loan(null, "2025-04-10", 50, 0),
      loan(null, "2025-04-09"),
      loan(null, null, -1, null),
      loan(null, null, Number.NaN, 5),
    ];
    expect(sumActiveOutstanding(loans, today)).toEqual({ total: 150, loanCount: 2 });
    expect(sumActiveMonthlyEmi(loans, today)).toEqual({ total: 15, loanCount: 2 });
  });
});

describe("policies", () => {
  test("are due soon up to the thirtieth day, and expired once their last day has passed", () => {
    const isDue = (due: string, end: string | null = null) =>
      isPremiumDueWithinDays(policy("monthly", due, end), 30, today);
    expect(isDue("2025-04-10", "2025-04-10")).toBe(true);
    expect(isDue("2025-05-10")).toBe(true);
    expect(isDue("2025-05-11")).toBe(false);
    expect(isDue("1974-01-10")).toBe(false);
    expect(isPolicyExpired(policy(null, null, "2025-04-10"), today)).toBe(false);
    expect(isPolicyExpired(policy(null, null, "2025-04-09"), today)).toBe(true);
  });

  test.each([
    ["annually", "2024-05-10", "2025-05-09", "2025-05-10"],
    ["annually", "2025-05-10", "2025-05-09", "2025-05-10"],
    ["annually", "2025-04-11", "2025-04-10", "2025-04-11"],
    ["annually", "2024-05-11", "2025-05-10", null],
    ["annually", "2024-04-10", "2025-04-09", null],
    ["annually", "2024-05-09", "2025-05-09", null],
    ["annually", "2024-05-11", "2025-05-09", null],
    ["monthly", "2025-01-20", "2025-05-19", null],
    ["single_premium", "2025-05-10", "2025-05-09", null],
    ["annually", "2025-04-20", null, null],
    ["annually", null, "2025-04-19", "2025-04-20"],
    [null, " ", "2025-05-09", "2025-05-10"],
    ["annually", null, "2025-05-10", null],
    ["annually", null, "2025-04-09", null],
    ["annually", "soon", "2025-04-19", null],
    ["single_premium", null, "2025-04-19", null],
  ])("%s from %s until %s: renewal on %s", (frequency, due, end, renewal) => {
    expect(getRenewalDate(policy(frequency, due, end), today)).toBe(renewal);
  });

  test("count in a sum while they are in force and have an amount", () => {
    const insured = (
      sum_assured: number | null,
      premium_amount: number | null,
      premium_frequency: string | null,
      policy_end_date: string | null = null,
    ) => ({ sum_assured, premium_amount, premium_frequency, policy_end_date });
    const policies = [
      insured(500, 12000, "monthly"),
      insured(0, 5000, "quarterly"),
      insured(null, 7500, "half-yearly"),
      insured(70, 18500, "Annual", "2025-04-10"),
      insured(20, 900000, "single_premium"),
      insured(3, 900000, "weekly"),
      insured(900, 900000, "monthly", "2025-04-09"),
    ];
    expect(sumActiveInsuranceCover(policies, today)).toEqual({ total: 593, policyCount: 4 });
    expect(sumActiveAnnualizedPremiums(policies, today)).toEqual({ total: 197500, policyCount: 4 });
  });

  test.each([
    ["Half-Yearly ", "half_yearly"],
    ["annual", "annually"],
    ["YEARLY", "annually"],
    ["single-premium", "single_premium"],
    ["weekly", "weekly"],
    [null, ""],
  ])("read the frequency %s", (written, frequency) => {
    expect(normalizeFrequency(written)).toBe(frequency);
  });
});
