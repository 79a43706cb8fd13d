/*
 * Checks the store that all kinds share, with loans as the example because they have all three
 * lists of links. Records are written through the requests and read back through a store of the
 * same kind, so both must agree on what is in the tables. The vehicles and the property are
 * inserted with fixed ids, 3, 4 and 5, for the links to point to.
 */
import { beforeEach, expect, it } from "vitest";
import type { EntityLink, HouseholdRecord } from "../../common/records/household";
import { DatabaseService } from "../store/database";
import { openTestVault } from "../store/test-vault";
import { createProfile } from "./family/household-people";
import { loanKind } from "./loans/loan-kind";
import { recordRequests } from "./record-service";
import { RecordStore } from "./record-store";

/** A kind with everything that a kind can have. */
const loans: typeof loanKind = {
  ...loanKind,
  // Differs from the real loans in one point: vehicle links stay whatever the type, and only
  // property links depend on it.
  settle: (loan, links) => [
    loan,
    { ...links, propertyLinks: loan.loan_type === "home_loan" ? links.propertyLinks : [] },
  ],
};
const store = new RecordStore(loans);
const requests = recordRequests(loans);

let asha: number;
/**
 * Must be called inside a test, as the member's id is known only after the setup has run.
 */
const borrower = (display_order = 0): EntityLink => ({
  profile_id: asha,
  role: "borrower",
  display_order,
});

beforeEach(async () => {
  await openTestVault();
  asha = createProfile({ name: "Asha" });
  DatabaseService.getInstance()
    .getDatabase()
    .exec(
      `INSERT INTO vehicles (id, display_name, vehicle_type, current_value) VALUES (3, 'Car', 'car', 1);
     INSERT INTO vehicles (id, display_name, vehicle_type, current_value) VALUES (4, 'Bike', 'car', 1);
     INSERT INTO real_estate_properties (id, display_name, property_type) VALUES (5, 'Flat', 'residential');`,
    );
});

const namesOf = (records: HouseholdRecord[]) => records.map(({ display_name }) => display_name);

it("lists records by name, each with its own links in their order", () => {
  const cars = [
    { vehicle_id: 3, display_order: 1 },
    { vehicle_id: 4, display_order: 0 },
  ];
  // Sent first and with a high display_order, to show that the order of sending doesn't count.
  const nominee: EntityLink = { ...borrower(9), role: "holder" };
  requests.createLoan({ display_name: "car" }, [nominee, borrower(0)], cars, []);
  requests.createLoan({ display_name: "Bike" }, [], [], []);
  requests.createLoan({ display_name: "Car" }, [borrower()], [], []);
  const list = store.list();
  // "car" and "Car" are two names to the database but equal in the sorting, so the one made first
  // goes first.
  expect(namesOf(list.map(({ loan }) => loan))).toEqual(["Bike", "car", "Car"]);
  // Members are sorted by role before display_order, and "borrower" comes before "holder". The
  // cars change places, because the second has display_order 0.
  expect(list[1]).toMatchObject({
    links: [borrower(0), nominee],
    vehicleLinks: [cars[1], cars[0]],
    propertyLinks: [],
  });
  expect(list[0]).toMatchObject({ links: [], vehicleLinks: [] });
  // The list reads the links of all records at once and "find" those of one; both must give the
  // same entry.
  expect(list[1]).toEqual(store.find(list[1]!.loan.id));
  expect(requests.listLoans()).toEqual({ success: true, loans: list });
});

it("stores what the kind settles, and finds it from the other end", () => {
  const flat = [{ property_id: 5, display_order: 0 }];
  const car = [{ vehicle_id: 3, display_order: 0 }];
  const home = { display_name: "Home", loan_type: " home_loan " };
  requests.createLoan(home, [borrower()], [], flat);
  // The flat is dropped since the type isn't "home_loan", while the car stays.
  requests.createLoan({ display_name: "Cash", loan_type: "other" }, [borrower()], car, flat);
  expect(store.namesLinkedTo("propertyLinks", 5)).toEqual(["Home"]);
  expect(store.namesLinkedTo("vehicleLinks", 3)).toEqual(["Cash"]);
  // By name, not in the order in which they were made.
  expect(store.namesLinkedTo("links", asha)).toEqual(["Cash", "Home"]);
});
