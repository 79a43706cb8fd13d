/** How loans are written down. */
import { isLoanActive, normalizeLoanType } from "../../../common/dues/loans";
import { positiveAmount } from "../../../common/money";
import type { EntityLink, PropertyLink, VehicleLink } from "../../../common/records/household";
import type { Loan, LoanType } from "../../../common/records/loans";
import type { AmountName } from "../../../common/records/net-worth";
import { negative, type RecordKind } from "../record-kind";
import { RecordStore } from "../record-store";

/**
 * The names here must match those under "links" in the kind below, which say for each list the
 * table it is kept in.
 */
type LoanLinks = {
  links: EntityLink[];
  vehicleLinks: VehicleLink[];
  propertyLinks: PropertyLink[];
};

/**
 * Being a Record over LoanType, this doesn't compile until a new loan type has its line here.
 */
const COUNTS_AS: Record<LoanType, AmountName> = {
  home_loan: "liabilities.home",
  personal_loan: "liabilities.personal",
  vehicle_loan: "liabilities.vehicle",
  credit_card: "liabilities.credit",
  other: "liabilities.other",
};

/**
 * The order of "links" matters: the lists sent with a create or update are matched to these names
 * by position. In "settle" the type is compared as it is stored, so it relies on the blanks having
 * been cut off before.
 */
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
  // Closed loans owe nothing.
  worth: (loan, moment) => ({
    name: COUNTS_AS[normalizeLoanType(loan.loan_type)],
    value: isLoanActive(loan, moment) ? (positiveAmount(loan.current_outstanding) ?? 0) : 0,
  }),
  // One sentence at most: with -1 for both amounts, only the outstanding one is named. Null and 0
  // pass.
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

/**
 * For readers within the program; the window's requests build a store of their own from the same
 * kind and meet this one in the table.
 */
export const loanStore = new RecordStore(loanKind);
