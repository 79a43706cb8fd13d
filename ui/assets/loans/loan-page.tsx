/** The page of loans, as a table. */
import {
  countEmiDueWithinDays,
  LOAN_EMI_DUE_SOON_DAYS,
  normalizeLoanType,
  sumActiveMonthlyEmi,
  sumActiveOutstanding,
} from "../../../common/dues/loans";
import { LOAN_TYPES, type LoanBucket, type LoanEntry } from "../../../common/records/loans";
import { counted } from "../../../common/text";
import { familyAccountOptions } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { RecordPage, SummaryProps } from "../../shell/records/record-page";
import { SummaryTiles } from "../../shell/records/summary-tile";
import { DueCount, SumTile } from "../dues";
import { propertySource } from "../property/property-links";
import { vehicleSource } from "../vehicles/vehicle-links";
import { LoanCard } from "./loan-card";
import { AddLoanModal, type Collateral } from "./loan-dialog";
import { loanService } from "./loan-service";
import { LOAN_TYPE_CONFIG } from "./loan-types";

export interface LoanRows {
  loans: LoanEntry;
}

/**
 * Summary can be named here although it stands below, because function declarations are hoisted.
 * NO_LOANS is a constant and is read only when emptyState is called, after the module has loaded.
 */
const page: RecordPage<LoanRows, LoanBucket, Collateral> = {
  title: "Liabilities",
  subtitle: "Home, personal, vehicle, credit card and other loans for your family.",
  outside: "Liabilities are available in the desktop app.",
  failure: "Something went wrong loading liabilities.",
  accounts: loanService.getAccountsSummary,
  accountOptions: (accounts) => familyAccountOptions("loans", accounts),
  lists: {
    loans: {
      load: loanService.listLoans,
      entries: "loans",
      unloaded: "Unable to load loans.",
      // An entry holds the loan together with its links; this picks out the loan itself.
      record: ({ loan }) => loan,
      typeOf: ({ loan }) => loan.loan_type,
      documentsOf: "loans",
      idsOf: ({ loanIds }) => loanIds,
      remove: loanService.deleteLoan,
      Card: LoanCard,
      // The second argument is not needed for loans. The third carries the vehicles and properties
      // that the dialog offers as collateral.
      dialog: (props, _, collateral) => <AddLoanModal {...props} collateral={collateral} />,
    },
  },
  others: { vehicles: vehicleSource, properties: propertySource },
  add: LOAN_TYPES.map((type) => {
    // Each loan type gets its own add button, but all of them add to the one "loans" list; the
    // type is what sets the dialog's start value.
    const { label, icon } = LOAN_TYPE_CONFIG[type];
    return { label, icon, list: "loans", type };
  }),
  chipsLabel: "Loan category",
  chips: [
    { id: "all", label: "All", covers: () => true },
    ...LOAN_TYPES.map((type) => ({
      id: LOAN_TYPE_CONFIG[type].category,
      label: LOAN_TYPE_CONFIG[type].chipLabel,
      group: LOAN_TYPE_CONFIG[type].label,
      // The stored word is normalized before comparing, so a variant spelling still falls under
      // its type. As that gives a single type, a loan is covered by one type's chip at most,
      // besides "All".
      covers: ({ row }: { row: LoanEntry }) => normalizeLoanType(row.loan.loan_type) === type,
    })),
  ],
  // With loans present but none under the chosen chip, this gives undefined and so no invitation
  // to add a first loan.
  emptyState: (chip, isAnythingThere) => {
    if (isAnythingThere) return undefined;
    // Chip ids are the categories, not the loan types, so they are looked up: "vehicle" finds
    // "vehicle_loan". "all" finds nothing and leaves `type` undefined.
    const type = LOAN_TYPES.find((type) => LOAN_TYPE_CONFIG[type].category === chip);
    const { addTitle: button, none } = LOAN_TYPE_CONFIG[type ?? "home_loan"];
    // Under "All" the general words of NO_LOANS appear, but the button still needs a type and
    // falls back to a home loan. Under "vehicle" both words and button are those of vehicle loans.
    return { ...(type ? none : NO_LOANS), button, adds: "loans", type: type ?? "home_loan" };
  },
  filtered: {
    headline: "No loans match your filter",
    noAccount: "Please select at least one family account to view liabilities.",
  },
  deleting: { called: "loan" },
  events: {
    viewed: "liabilities_page_viewed",
    // The type is normalized here, so the event carries a known type and not whatever word an
    // older record holds.
    record: ({ row }) => ({
      name: "liabilities_loan",
      properties: { loan_type: normalizeLoanType(row.loan.loan_type) },
    }),
  },
  Summary,
};

const NO_LOANS = {
  headline: "No loans yet",
  description:
    "Add home loans, personal loans, vehicle loans, credit cards, and more to see outstanding and EMI totals.",
};

/**
 * The page description is a module constant, so it stays the same object from one render to the
 * next.
 */
export const LiabilitiesPage = () => <RecordListPage page={page} />;

function Summary({ shown, isLoading, moment }: SummaryProps<LoanRows>) {
  // Undefined while there is no list, which leaves the sums and the count undefined too. An empty
  // list is truthy and is summed like any other.
  const loans = shown.loans?.map(({ loan }) => loan);
  // Both sums get the same loans and `moment`, and each brings its own loanCount for the line
  // under its total.
  const sums = [
    { label: "Total outstanding", sum: loans && sumActiveOutstanding(loans, moment) },
    { label: "Total monthly EMI", sum: loans && sumActiveMonthlyEmi(loans, moment) },
  ];
  return (
    <SummaryTiles>
      {sums.map(({ label, sum }) => (
        <SumTile
          key={label}
          label={label}
          total={sum?.total}
          from={sum && counted(sum.loanCount, "loan")}
          isLoading={isLoading}
        />
      ))}
      <DueCount
        label="Upcoming EMIs"
        count={loans && countEmiDueWithinDays(loans, LOAN_EMI_DUE_SOON_DAYS, moment)}
        caption={`EMI due within ${LOAN_EMI_DUE_SOON_DAYS} days`}
        isLoading={isLoading}
      />
    </SummaryTiles>
  );
}
