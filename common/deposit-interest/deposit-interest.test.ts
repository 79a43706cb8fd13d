/*
 * Checks the deposit arithmetic: tenures between dates, the estimates for fixed and recurring
 * deposits, and the figures drawn from stored records and added up for the page. Estimates are
 * taken at the fixed moment `today` unless a test passes another, so the expected figures don't
 * depend on the clock. Small helpers lay the changes of a test over a base deposit and unwrap the
 * result into the estimate or the error sentence, so the same call serves tests of figures and of
 * refusals.
 */
import { describe, expect, test } from "vitest";
import type { FixedDeposit, RecurringDeposit } from "../records/deposits";
import {
  calculateFdInterest,
  cumulativeAccruedAmount,
  type FdInterestInput,
  splitQuartersAndBrokenDays,
} from "./fixed-deposit";
import { calculateRdInterest, rdInstallmentDates } from "./recurring-deposit";
import {
  computeDepositsPageSummary,
  resolveFdDepositContribution,
  resolveRdDepositContribution,
} from "./stored-deposits";
import {
  formatTenureLabel,
  isValidTenure,
  maturityDateFromTenure,
  tenureFromDates,
} from "./tenure";

/**
 * Local time, half an hour before midnight: counting hours instead of calendar days would give
 * almost 76 days since 1 April instead of 75 and change the figures below.
 */
const today = new Date("2025-06-15T23:30:00");
const tenure = (years: number, months: number, days: number) => ({ years, months, days });

describe("tenure", () => {
  // A month's last day stands for a day that the month lacks: 31 January to 29 February 2024 is a
  // full month. 30 January to 28 February 2024 is only 29 days, because that February still has a
  // 29th. Equal dates and a date outside the calendar give null.
  test.each([
    ["2024-01-31", "2024-02-29", tenure(0, 1, 0)],
    ["2023-01-30", "2023-02-28", tenure(0, 1, 0)],
    ["2024-01-30", "2024-02-28", tenure(0, 0, 29)],
    ["2024-01-15", "2024-02-14", tenure(0, 0, 30)],
    ["2024-02-29", "2025-02-28", tenure(1, 0, 0)],
    ["2023-12-30", "2025-02-28", tenure(1, 2, 0)],
    ["2024-02-29", "2024-02-29", null],
    ["2024-02-30", "2025-02-28", null],
  ])("from %s to %s", (start, end, expected) => {
    expect(tenureFromDates(start, end)).toEqual(expected);
  });

  test("never has negative days, and leads back to the date it came from", () => {
    // Starts run from 1 January to 29 February 2024 and ends lie up to 400 days later, so the
    // pairs cross a leap day and also the end of a February without one.
    for (let first = 1; first <= 60; first++) {
      for (let length = 1; length <= 400; length++) {
        const [start, end] = [first, first + length].map((day) =>
          maturityDateFromTenure("2023-12-31", tenure(0, 0, day)),
        );
        const between = tenureFromDates(start!, end!)!;
        expect(Math.min(between.months, between.days)).toBeGreaterThanOrEqual(0);
        // The way back may miss the end only on certain days: `slice(5)` leaves "mm-dd", and the
        // pattern admits 28 and 29 February and the 30th of a month.
        if (maturityDateFromTenure(start!, between) !== end) {
          // Only a month's last day can stand for a day that the month doesn't have.
          expect(end!.slice(5)).toMatch(/02-2[89]|-30/);
        }
      }
    }
  });

  test("gives the maturity date: years, then months, then days", () => {
    expect(maturityDateFromTenure("2024-01-31", tenure(0, 1, 1))).toBe("2024-03-01");
    expect(maturityDateFromTenure("2024-01-31", tenure(1, 1, 0))).toBe("2025-02-28");
    // 2024 plus 9000 is the year 11024, which doesn't fit "yyyy-mm-dd", so the answer is null
    // instead of a text that no other helper could read.
    expect(maturityDateFromTenure("2024-01-31", tenure(9000, 0, 0))).toBeNull();
    expect(maturityDateFromTenure("2024-01-31", tenure(1e300, 0, 0))).toBeNull();
  });

  // Validity and label are separate questions: one year less one month is refused, yet reads
  // "11M". Fractions count as if cut towards zero, so half a year is nothing and minus half a
  // month does no harm beside one day. Twelve months carry over into a year, as 14 months show.
  test.each([
    [tenure(0, 0, 0), false, "0D"],
    [tenure(0, 0, 1), true, "1 day"],
    [tenure(0, 0, 45), true, "45 days"],
    [tenure(0, 14, 3), true, "1Y 2M 3D"],
    [tenure(0, 2, 0), true, "2M"],
    [tenure(1, -1, 0), false, "11M"],
    [tenure(0.5, 0, 0), false, "0D"],
    [tenure(0, -0.5, 1), true, "1 day"],
  ])("%o counts: %s, and reads %s", (given, valid, label) => {
    expect(isValidTenure(given)).toBe(valid);
    expect(formatTenureLabel(given)).toBe(label);
  });
});

describe("fixed deposit", () => {
  const deposit: FdInterestInput = {
    principal: 100000,
    annualRatePercent: 7,
    interestPayout: "maturity",
    investmentDate: "2024-01-01",
    maturityDate: "2026-01-01",
  };
  const estimate = (changes: Partial<FdInterestInput> = {}, moment = today) => {
    const result = calculateFdInterest({ ...deposit, ...changes }, moment);
    return result.ok ? result.estimate : result.error;
  };

  test("adds interest every quarter, and simple interest for the rest", () => {
    // Eight quarters at 1.75% make 100000 × 1.0175^8 = 114888. By `today` five quarters are
    // complete, up to 1 April 2025, and 75 days are left: 100000 × 1.0175^5 × (1 + 0.07 × 75 /
    // 365) = 110630.
    expect(estimate()).toEqual({
      investmentDate: "2024-01-01",
      maturityDate: "2026-01-01",
      tenure: tenure(2, 0, 0),
      tenureDays: 731,
      interestPayout: "maturity",
      maturityAmount: 114888,
      currentValue: 110630,
      totalInterest: 14888,
      periodicPayoutAmount: null,
      isEstimate: true,
    });
    expect(estimate({ maturityDate: "2025-01-01" })).toMatchObject({ maturityAmount: 107186 });
    // 90 days are no full quarter, so this is simple interest alone: 100000 × 0.07 × 90 / 365 =
    // 1726.
    expect(estimate({ maturityDate: "2024-03-31" })).toMatchObject({ maturityAmount: 101726 });
    expect(estimate({}, new Date("2020-01-01"))).toMatchObject({ currentValue: 100000 });
    expect(estimate({}, new Date("2030-01-01"))).toMatchObject({ currentValue: 114888 });
    // The quarters step from 31 January to 30 April and on to 30 July, which leaves one day;
    // counting six months at once would leave none.
    expect(splitQuartersAndBrokenDays(new Date(2024, 0, 31), new Date(2024, 6, 31))).toEqual({
      completedQuarters: 2,
      brokenDays: 1,
    });
  });

  test("pays interest out", () => {
    // 580 is 583.33, a twelfth of the yearly interest, divided by 1 + 0.07 / 12 and rounded. The
    // total adds up rounded payouts, and the principal doesn't grow.
    expect(estimate({ interestPayout: "monthly" })).toMatchObject({
      periodicPayoutAmount: 580,
      totalInterest: 24 * 580,
      maturityAmount: 100000,
      currentValue: 100000,
    });
    // The total isn't 8 × 1750 = 14000 but follows the days: 100000 × 0.07 × 731 / 365 = 14019.
    expect(estimate({ interestPayout: "quarterly" })).toMatchObject({
      periodicPayoutAmount: 1750,
      totalInterest: 14019,
    });
    // A term of a single day still counts as one monthly payout.
    expect(
      estimate({
        interestPayout: "monthly",
        investmentDate: "2024-01-31",
        maturityDate: "2024-02-01",
      }),
    ).toMatchObject({ totalInterest: 580 });
    expect(estimate({ interestPayout: "monthly", annualRatePercent: 0 })).toMatchObject({
      periodicPayoutAmount: 0,
    });
  });

  test("loses no rupee by cutting the digits of a long term", () => {
    // 250 years, worked out in whole numbers.
    const exact = (1000n * 10175n ** 1000n) / 10000n ** 1000n;
    // 250 years are 1000 quarters, hence the power above; dividing last there drops nothing but
    // the fraction of a rupee.
    const value = cumulativeAccruedAmount(1000, 7, new Date(2000, 0, 1), new Date(2250, 0, 1));
    expect(value).toBe(Number(exact));
    expect(estimate({ tenure: tenure(2025, 0, 0), maturityDate: "" })).toMatchObject({
      maturityDate: "4049-01-01",
    });
  });

  // The first row breaks two rules and expects the sentence about the principal, so the order of
  // the checks matters. The cast brings in a payout that the type forbids.
  test.each<[Partial<FdInterestInput>, string]>([
    [{ principal: 0, annualRatePercent: -1 }, "Principal must be a positive number."],
    [{ annualRatePercent: -1 }, "Interest rate must be a non-negative number."],
    [
      { interestPayout: "yearly" as "monthly" },
      "Interest payout must be maturity, monthly, or quarterly.",
    ],
    [{ investmentDate: "2024-02-30" }, "Investment date is required (YYYY-MM-DD)."],
    [{ maturityDate: "soon" }, "Maturity date must be YYYY-MM-DD."],
    [{ maturityDate: "2024-01-01" }, "Maturity date must be after investment date."],
    [{ maturityDate: " " }, "Provide tenure (years/months/days) or a maturity date."],
    [
      { maturityDate: null, tenure: tenure(9000, 0, 0) },
      "Unable to compute maturity date from tenure.",
    ],
  ])("refuses %o", (changes, sentence) => {
    expect(estimate(changes)).toBe(sentence);
  });
});

describe("recurring deposit", () => {
  const estimate = (changes: object = {}, moment = today) => {
    const deposit = { monthlyInstallment: 1000, annualRatePercent: 7, startDate: "2024-01-15" };
    const result = calculateRdInterest(
      { ...deposit, maturityDate: "2025-01-15", ...changes },
      moment,
    );
    return result.ok ? result.estimate : result.error;
  };

  test("follows the banks' formula for whole quarters, else the sum of its instalments", () => {
    // The formula gives 1000 × (1.0175^4 − 1) / (1 − 1.0175^(−1/3)) = 12462. The deposit has
    // matured before `today`, so its current value is the same.
    expect(estimate()).toMatchObject({
      installmentsTotal: 12,
      maturityAmount: 12462,
      currentValue: 12462,
      totalInterestAtMaturity: 462,
    });
    // One day more lets the instalment of 15 January 2025 in as the 13th; one that falls on the
    // maturity date itself isn't counted.
    expect(estimate({ maturityDate: "2025-01-16" })).toMatchObject({
      installmentsTotal: 13,
      maturityAmount: 13462,
    });
    expect(estimate({}, new Date("2024-01-14"))).toMatchObject({
      installmentsPaid: 0,
      currentValue: 0,
      accruedInterest: 0,
    });
    // At a rate of 0 the banks' formula would divide 0 by 0; the answer must be the plain 12 ×
    // 1000.
    expect(estimate({ annualRatePercent: 0 })).toMatchObject({ maturityAmount: 12000 });
  });

  test("counts instalments from the first, and at most 1200", () => {
    // Each date is counted from 31 January, so March has its 31st again after the shorter
    // February. Stepping from the previous date would stay on the 29th.
    expect(rdInstallmentDates("2024-01-31", "2024-05-30")).toEqual([
      "2024-01-31",
      "2024-02-29",
      "2024-03-31",
      "2024-04-30",
    ]);
    expect(rdInstallmentDates("2024-01-31", "2924-05-30")).toHaveLength(1200);
  });

  test("stays a number for any rate", () => {
    // Growth at this rate exceeds what a number can hold; the largest finite one is expected in
    // place of `Infinity`.
    const grown = estimate({ annualRatePercent: 1e9, maturityDate: "2124-02-15" });
    expect(grown).toMatchObject({ maturityAmount: Number.MAX_VALUE });
  });

  test.each([
    [{ monthlyInstallment: Number.NaN }, "Monthly installment must be a positive number."],
    [{ annualRatePercent: -1, startDate: "" }, "Interest rate must be a non-negative number."],
    [{ startDate: " " }, "Start date is required (YYYY-MM-DD)."],
    [{ maturityDate: "2024-01-15" }, "Maturity date must be after start date."],
  ])("refuses %o", (changes, sentence) => {
    expect(estimate(changes)).toBe(sentence);
  });
});

describe("stored deposits", () => {
  // The cast hides that only these fields are filled; a resolver that reads another one finds
  // undefined.
  const fd = (changes: Partial<FixedDeposit>) =>
    ({
      principal_amount: 100000,
      interest_rate: 7,
      investment_date: "2024-01-01",
      maturity_date: "2026-01-01",
      maturity_amount: null,
      interest_payout: null,
      ...changes,
    }) as FixedDeposit;
  const rd = (changes: Partial<RecurringDeposit>) =>
    ({
      monthly_installment: 5000,
      interest_rate: 6.5,
      start_date: "2025-01-10",
      maturity_date: "2026-01-10",
      maturity_amount: null,
      ...changes,
    }) as RecurringDeposit;

  // A stored maturity amount replaces the calculated one but leaves the current value alone.
  // Without a rate the principal counts through the maturity day, 15 June, and the stored amount
  // from the day after. An unreadable maturity date isn't replaced by the tenure, a null one is.
  test.each<[Partial<FixedDeposit>, number | null, number | null]>([
    [{}, 110630, 114888],
    [{ maturity_amount: 120000 }, 110630, 120000],
    [{ maturity_amount: 120000, interest_rate: null }, 100000, 120000],
    [{ maturity_amount: 120000, interest_rate: null, maturity_date: "2025-06-15" }, 100000, 120000],
    [{ maturity_amount: 120000, interest_rate: null, maturity_date: "2025-06-14" }, 120000, 120000],
    [{ maturity_date: "soon", tenure_years: 2 }, 100000, null],
    [{ maturity_date: null, tenure_months: 24 }, 110630, 114888],
  ])("fixed deposit %o", (changes, currentValue, maturityAmount) => {
    expect(resolveFdDepositContribution(fd(changes), today)).toEqual({
      currentValue,
      principalToDate: 100000,
      maturityAmount,
    });
  });

  // The expected figures are current value, principal so far and maturity amount. Six instalments
  // from 10 January to 10 June make 30000. Null means that the deposit contributes nothing at all,
  // which differs from a contribution of 0.
  test.each<[Partial<RecurringDeposit>, [number, number, number | null] | null]>([
    [{}, [30407, 30000, 62143]],
    [{ interest_rate: null }, [30000, 30000, null]],
    [{ interest_rate: null, start_date: "2025-07-01" }, null],
    [{ interest_rate: null, start_date: "2025-07-01", maturity_amount: 9 }, [0, 0, 9]],
    [{ monthly_installment: null }, null],
    [{ monthly_installment: null, maturity_amount: 9, maturity_date: "2025-01-01" }, [9, 0, 9]],
  ])("recurring deposit %o", (changes, expected) => {
    const worth = resolveRdDepositContribution(rd(changes), today);
    const figures = worth && [worth.currentValue, worth.principalToDate, worth.maturityAmount];
    expect(figures).toEqual(expected);
  });

  test("add up, also those that are worth nothing yet", () => {
    const summary = computeDepositsPageSummary(
      [],
      [
        fd({ interest_payout: "quarterly", maturity_date: "2025-07-15" }),
        fd({ interest_payout: "monthly", maturity_date: "2025-06-14" }),
        fd({ principal_amount: 0, maturity_date: "2025-06-15" }),
      ],
      [rd({ maturity_date: "2025-07-16" })],
      today,
    );
    // The deposit without principal isn't among the 3 counted, but it matures today and so is one
    // of the 2 maturing soon. The other matures in 30 days; the recurring one, in 31, is left out.
    // The matured monthly deposit still counts as a payout deposit but adds no income, leaving
    // 1750 a quarter. Principal is 2 × 100000 + 30000.
    expect(summary).toMatchObject({
      depositValue: { depositCount: 3, principalToDate: 230000 },
      monthlyIncome: { total: 1750 / 3, activePayoutDepositCount: 1, payoutDepositCount: 2 },
      maturingSoon: { count: 2, maturityAmountTotal: 100000 },
      matured: { count: 1, maturityAmountTotal: 100000 },
    });
  });
});
