/*
 * Checks loans from the window's requests down to a test vault, and what other parts then make of
 * them: accounts, worth and the notice. Each test gets a fresh vault with two members and a clock
 * that stands still on 10 April 2025. Loans are written through the requests, so that names,
 * amounts and links pass the same rules as in use. The ids that the tests expect, such as 1 and 2,
 * count on that empty start.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { EntityLink, RecordFields } from "../../../common/records/household";
import type { Loan } from "../../../common/records/loans";
import { ManualClock } from "../../platform/clock";
import { now } from "../../platform/now";
import { openTestVault } from "../../store/test-vault";
import { properties, vehicles } from "../assets/asset-kinds";
import { createProfile } from "../family/household-people";
import { accountsOf, readHoldings } from "../holdings";
import { recordRequests } from "../record-service";
import { refused, stored } from "../test-answers";
import { loanKind } from "./loan-kind";
import { liabilitiesNotice } from "./loan-notice";

const loans = recordRequests(loanKind);
const asset = { display_name: "Asset", current_value: 1 };

let ravi: number;
let asha: number;
let count: number;

beforeEach(async () => {
  // With the time fixed, the dates below can be written out: "today" is 2025-04-10 in every test.
  await openTestVault({ clock: new ManualClock(Date.parse("2025-04-10T04:30:00Z")) });
  ravi = createProfile({ name: "Ravi Rao" });
  asha = createProfile({ name: "Asha Rao" });
  // Names start again at "Loan 1" with each new vault.
  count = 0;
});

const borrower = (profile_id: number, display_order: number): EntityLink => ({
  profile_id,
  role: "borrower",
  display_order,
});

/**
 * The counter gives each loan a name of its own, since a used one is refused. A display_name among
 * the fields takes its place.
 */
const lend = (fields: Partial<RecordFields<Loan>> = {}, borrowers: EntityLink[] = []) =>
  loans.createLoan({ display_name: `Loan ${++count}`, ...fields }, borrowers, [], []);

it("takes no amount below nothing, and each name once", () => {
  stored(lend({ display_name: "Home", current_outstanding: 0, monthly_emi: 0 }));
  // Cases with two faults show the order of the rules: the name comes before the outstanding
  // amount, and that before the EMI. " Home " clashes because blanks are cut off before it is
  // stored.
  for (const [fields, sentence] of [
    [{ display_name: " ", current_outstanding: -1 }, "Please enter a display name."],
    [{ current_outstanding: -1, monthly_emi: -1 }, "Outstanding amount cannot be negative."],
    [{ current_outstanding: 0, monthly_emi: -5 }, "Monthly EMI cannot be negative."],
    [{ display_name: " Home " }, "A loan with this display name already exists."],
  ] as const)
    expect(refused(() => lend(fields))).toBe(sentence);
  // The name is a good one, so that the missing record is what gets refused and not the fields.
  expect(refused(() => loans.updateLoan(99, { display_name: "X" }, [], [], []))).toBe(
    "Loan not found.",
  );
  expect(refused(() => loans.deleteLoan(99))).toBe("Loan not found.");
});

it("keeps only what a loan of its type can be secured by", () => {
  const { vehicle } = stored(
    recordRequests(vehicles).createVehicle({ ...asset, vehicle_type: "car" }, []),
  );
  const { property } = stored(
    recordRequests(properties).createProperty({ ...asset, property_type: "commercial" }, []),
  );
  const car = [{ vehicle_id: vehicle.id, display_order: 0 }];
  const shop = [{ property_id: property.id, display_order: 0 }];
  const { id } = stored(lend()).loan;
  // Every turn sends both the car and the shop for the same loan; the lists beside each type are
  // what must be left. As links are replaced as a whole, the car of the first turn is gone in the
  // second.
  for (const [loan_type, vehicleLinks, propertyLinks] of [
    [" vehicle_loan ", car, []],
    ["home_loan", [], shop],
    ["personal_loan", [], []],
    [null, [], []],
  ] as const) {
    const loan = { display_name: "Loan", loan_type };
    // The blanks around " vehicle_loan " must go before the type is compared, or the car would be
    // dropped.
    expect(stored(loans.updateLoan(id, loan, [], car, shop))).toMatchObject({
      loan: { loan_type: loan_type?.trim() ?? null },
      vehicleLinks,
      propertyLinks,
    });
  }
});

describe("what is owed", () => {
  it("belongs to the first borrower", () => {
    // Asha is sent second but has display_order 0, so she comes before Ravi with 1 and the loan is
    // hers.
    stored(lend({}, [borrower(ravi, 1), borrower(asha, 0)]));
    // Without a borrower a loan still turns up, under "Unlinked".
    stored(lend());
    expect(accountsOf(loanKind)).toMatchObject([
      { name: "Asha Rao", loanIds: [1], loanCount: 1 },
      { name: "Unlinked", loanIds: [2], loanCount: 1 },
    ]);
  });

  it("is told by type, without closed loans and empty amounts", () => {
    // A loan still counts on its end date, 10 April, and is closed the day after: the one that
    // ended on the 9th is worth 0. A type that isn't known, "gold_loan", goes under "other", and a
    // missing amount is worth 0.
    for (const loan of [
      { loan_type: "home_loan", current_outstanding: 4200000, loan_end_date: "2025-04-10" },
      { loan_type: "home_loan", current_outstanding: 900000, loan_end_date: "2025-04-09" },
      { loan_type: "gold_loan", current_outstanding: 50000.5 },
      { loan_type: "credit_card", current_outstanding: 0 },
      { loan_type: "credit_card" },
    ])
      stored(lend(loan));
    const owed = readHoldings()("loans").map(({ worth }) => worth(now()));
    expect(owed.map(({ name, value }) => [name, value])).toEqual([
      ["liabilities.home", 4200000],
      ["liabilities.home", 0],
      ["liabilities.other", 50000.5],
      ["liabilities.credit", 0],
      ["liabilities.credit", 0],
    ]);
  });

  it("is announced when an instalment is near", () => {
    // The 31st is more than seven days away from 10 April, so there is nothing to announce yet.
    stored(lend({ emi_due_date: "2025-01-31" }));
    expect(liabilitiesNotice()).toBeNull();
    // Exactly seven days ahead, which is still within the limit.
    stored(lend({ emi_due_date: "2025-04-17" }));
    expect(liabilitiesNotice()).toEqual({
      title: "EMI due soon",
      message: "1 loan with EMI due within 7 days",
    });
    // The date is months past, but its day of the month is today's, so an instalment is due again.
    // With the loan of the 17th that makes two.
    stored(lend({ emi_due_date: "2024-12-10" }));
    expect(liabilitiesNotice()?.message).toBe("2 loans with EMI due within 7 days");
  });
});
