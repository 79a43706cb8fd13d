import { expect, test } from "vitest";
import type {
  FixedDeposit,
  RecurringDeposit,
  SavingsAccount,
} from "../../../common/records/deposits";
import {
  formatSavingsAccountTypeLabel,
  getFdCardMetrics,
  getRdCardMetrics,
  institutionLabel,
  maturityOf,
} from "./card-figures";

const today = new Date("2025-06-15T12:00:00");

const fd = {
  principal_amount: 100000,
  interest_rate: 7,
  investment_date: "2024-01-01",
  maturity_date: "2026-01-01",
  maturity_amount: null,
  interest_payout: "monthly",
} as FixedDeposit;

const rd = {
  monthly_installment: 5000,
  interest_rate: 6.5,
  start_date: "2025-01-10",
  maturity_date: "2026-01-10",
  maturity_amount: null,
} as RecurringDeposit;

test.each<[string, Partial<FixedDeposit>, (number | null)[]]>([
  ["paid out", {}, [100000, 100000, 580]],
  ["paid at maturity", { interest_payout: "maturity" }, [110630, 114888, null]],
  ["paid who knows how", { interest_payout: null }, [110630, 114888, null]],
  ["with an amount of its own", { maturity_amount: 120000 }, [100000, 120000, 580]],
  ["with a stored 0", { maturity_amount: 0 }, [100000, 100000, 580]],
  ["without a principal", { principal_amount: 0, maturity_amount: 9 }, [null, 9, null]],
  ["with a principal alone", { interest_rate: null }, [100000, 100000, null]],
])("a fixed deposit %s", (_, changes, expected) => {
  const figures = getFdCardMetrics({ ...fd, ...changes }, today);
  expect([figures.currentValue, figures.maturityAmount, figures.periodicPayoutAmount]).toEqual(
    expected,
  );
});

test("a recurring deposit knows its instalments also without a rate", () => {
  const counts = { installmentsPaid: 6, installmentsTotal: 12, principalAtMaturity: 60000 };
  expect(getRdCardMetrics(rd, today)).toMatchObject({
    ...counts,
    currentValue: 30407,
    maturityAmount: 62143,
  });
  expect(getRdCardMetrics({ ...rd, interest_rate: null }, today)).toMatchObject({
    ...counts,
    currentValue: 30000,
    maturityAmount: null,
  });
  const future = { ...rd, interest_rate: null, start_date: "2025-07-01" };
  expect(getRdCardMetrics(future, today)).toMatchObject({ currentValue: 0, installmentsPaid: 0 });
  expect(getRdCardMetrics({ ...rd, monthly_installment: null }, today)).toMatchObject({
    installmentsTotal: null,
    principalAtMaturity: null,
  });
});

test.each([
  ["2025-06-14", "matured"],
  ["2025-06-15", "soon"],
  ["2025-07-15", "soon"],
  ["2025-07-16", "later"],
  ["", "unknown"],
])("maturing on %s is %s", (maturity_date, expected) => {
  expect(maturityOf({ maturity_date }, today)).toBe(expected);
});

test("says where the money is", () => {
  const at = (display_name: string, bank_name: string | null) =>
    institutionLabel({ institution_name: null }, { display_name, bank_name } as SavingsAccount);
  expect(at("Salary", " SBI ")).toBe("Salary · SBI");
  expect(at("Salary", " ")).toBe("Salary");
  expect(institutionLabel({ institution_name: " " }, undefined)).toBe("—");
  expect([" CURRENT ", "nre ", null].map(formatSavingsAccountTypeLabel)).toEqual([
    "Current",
    "nre",
    "—",
  ]);
});
