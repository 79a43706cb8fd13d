/** What the household owes. */
import type {
  AccountSummaryBucket,
  EntityLink,
  HouseholdRecord,
  PropertyLink,
  RecordFields,
  Summary,
  VehicleLink,
} from "./household";
import type { CommandResult, RecordResult } from "./results";

export const LOAN_TYPES = [
  "home_loan",
  "personal_loan",
  "vehicle_loan",
  "credit_card",
  "other",
] as const;

export type LoanType = (typeof LOAN_TYPES)[number];

export interface Loan extends HouseholdRecord {
  lender_name: string | null;
  /** One of the types, or whatever word an older record has. */
  loan_type: string | null;
  current_outstanding: number | null;
  monthly_emi: number | null;
  /** Any one of the due dates; the next one follows from it. */
  emi_due_date: string | null;
  loan_end_date: string | null;
}

export interface LoanEntry {
  loan: Loan;
  links: EntityLink[];
  /** Only a vehicle loan has these, only a home loan has the properties. */
  vehicleLinks: VehicleLink[];
  propertyLinks: PropertyLink[];
}

export type LoanBucket = AccountSummaryBucket<{ loanIds: number[]; loanCount: number }>;

export interface LoanRequests {
  loans: Summary<LoanBucket> & {
    listLoans(): RecordResult<{ loans: LoanEntry[] }>;
    getLoan(id: number): RecordResult<LoanEntry>;
    createLoan(
      loan: RecordFields<Loan>,
      borrowers: EntityLink[],
      vehicles: VehicleLink[],
      properties: PropertyLink[],
    ): RecordResult<LoanEntry>;
    updateLoan(
      id: number,
      loan: RecordFields<Loan>,
      borrowers: EntityLink[],
      vehicles: VehicleLink[],
      properties: PropertyLink[],
    ): RecordResult<LoanEntry>;
    deleteLoan(id: number): CommandResult;
  };
}
