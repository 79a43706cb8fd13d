/** How loans are written down. */
import type { EntityLink, PropertyLink, VehicleLink } from "../../../common/records/household";
import type { Loan } from "../../../common/records/loans";
import { negative, type RecordKind } from "../record-kind";
import { RecordStore } from "../record-store";

type LoanLinks = {
  links: EntityLink[];
  vehicleLinks: VehicleLink[];
  propertyLinks: PropertyLink[];
};

export const loanKind: RecordKind<"loan", Loan, LoanLinks> = {
  table: "loans",
  key: "loan",
  called: { one: "loan", all: "loans", undeleted: "Unable to delete loan. Please try again." },
  columns: {
    lender_name: "text",
    loan_type: "text",
    current_outstanding: "number",
    monthly_emi: "number",
    emi_due_date: "text",
    loan_end_date: "text",
  },
  links: {
    links: { table: "loan_profiles", record: "loan_id", to: "profile_id" },
    vehicleLinks: { table: "loan_vehicles", record: "loan_id", to: "vehicle_id" },
    propertyLinks: { table: "loan_properties", record: "loan_id", to: "property_id" },
  },
  check: ({ current_outstanding, monthly_emi }) =>
    negative(current_outstanding, "Outstanding amount") ?? negative(monthly_emi, "Monthly EMI"),
  // Only these two types are secured by what they paid for.
  settle: (loan, { links, vehicleLinks, propertyLinks }) => [
    loan,
    {
      links,
      vehicleLinks: loan.loan_type === "vehicle_loan" ? vehicleLinks : [],
      propertyLinks: loan.loan_type === "home_loan" ? propertyLinks : [],
    },
  ],
};

export const loanStore = new RecordStore(loanKind);
