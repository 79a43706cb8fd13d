/** Adds, edits and shows a loan. What it is for is settled when it is added. */
import { getEffectiveEmiDueDate } from "../../../common/dues/loans";
import type { PropertyEntry, VehicleEntry } from "../../../common/records/assets";
import type { Loan, LoanEntry } from "../../../common/records/loans";
import { InsuranceDetailText } from "../../shell/records/details";
import { RecordDialog } from "../../shell/records/record-dialog";
import type { Draft, Field, RecordForm } from "../../shell/records/record-form";
import type { DialogProps, OtherLists } from "../../shell/records/record-page";
import { fmtIsoDate, linkedMembers, linksTo } from "../../shell/records/values";
import {
  propertyChoices,
  propertyIdsFromLinks,
  propertyLinksFromIds,
} from "../property/property-links";
import {
  vehicleChoices,
  vehicleIdsFromLinks,
  vehicleLinksFromIds,
} from "../vehicles/vehicle-links";
import { loanService } from "./loan-service";
import { getLoanTypeConfig } from "./loan-types";

/** What loans can be secured by. */
export interface Collateral {
  vehicles: VehicleEntry;
  properties: PropertyEntry;
}

/**
 * The keys of Collateral are also the names of the picked lists in the draft, so another kind
 * added there needs a start value, a line in `read` and its links in linksIn.
 */
type Picked = "borrowers" | keyof Collateral;
type LoanDraft = Draft<Loan, Picked>;

/**
 * A function because the choices for collateral come from the page's lists of vehicles and
 * properties.
 */
function loanForm({
  vehicles,
  properties,
}: OtherLists<Collateral>): RecordForm<Loan, Picked, LoanEntry> {
  // Placeholders are functions of the draft, so one set of fields can show a bank's name for a
  // home loan and a card's name for a credit card.
  const examplesOf = ({ loan_type }: LoanDraft) => getLoanTypeConfig(loan_type).examples;
  const figures: Field<Loan, Picked>[][] = [
    [
      {
        kind: "text",
        column: "display_name",
        label: "Display name",
        placeholder: (draft) => examplesOf(draft).name,
        required: "Please enter a display name.",
      },
      {
        kind: "text",
        column: "lender_name",
        label: "Lender name",
        shownAs: "Lender",
        placeholder: (draft) => examplesOf(draft).lender,
      },
    ],
    [
      {
        kind: "amount",
        column: "current_outstanding",
        label: "Current outstanding",
        placeholder: (draft) => examplesOf(draft).outstanding,
      },
      {
        kind: "amount",
        column: "monthly_emi",
        label: "Monthly EMI",
        placeholder: (draft) => examplesOf(draft).emi,
      },
    ],
    [
      {
        kind: "date",
        column: "emi_due_date",
        label: "Monthly EMI due date",
        // Reading shows the next due date worked out from the draft, and falls back to the typed
        // one when the calculation gives none. The field itself still edits the stored date.
        show: (draft) => (
          <InsuranceDetailText>
            {fmtIsoDate(getEffectiveEmiDueDate(draft) ?? draft.emi_due_date)}
          </InsuranceDetailText>
        ),
      },
      { kind: "date", column: "loan_end_date", label: "Loan end date" },
    ],
  ];
  // Each picker belongs to one loan type: properties to "home_loan", vehicles to "vehicle_loan".
  // The other types show neither. COLLATERAL is spread last to give both the same section and the
  // same label for reading.
  const collateral: Field<Loan, Picked>[] = [
    {
      kind: "records",
      picked: "properties",
      label: "Select properties",
      placeholder: "Select properties",
      hint: "Optional. Link properties used as collateral for this loan.",
      ...propertyChoices(properties),
      isShown: ({ loan_type }) => loan_type === "home_loan",
      ...COLLATERAL,
    },
    {
      kind: "records",
      picked: "vehicles",
      label: "Select vehicles",
      placeholder: "Select vehicles",
      hint: "Optional. Link vehicles used as collateral for this loan.",
      ...vehicleChoices(vehicles),
      isShown: ({ loan_type }) => loan_type === "vehicle_loan",
      ...COLLATERAL,
    },
  ];
  // Kept apart from the other fields because its place differs: last while editing, but before the
  // collateral while reading.
  const borrowers: Field<Loan, Picked> = {
    kind: "members",
    picked: "borrowers",
    label: "Borrowers",
    placeholder: "Select family members",
    required: "Please select at least one borrower.",
  };
  // The order is that of the service's arguments after the loan: borrowers, vehicles, properties.
  // All three are sent whether or not their picker is shown, so links in the draft are not dropped
  // here just because the loan's type hides them.
  const linksIn = (draft: LoanDraft) =>
    [
      linksTo(draft.borrowers, "borrower"),
      vehicleLinksFromIds(draft.vehicles),
      propertyLinksFromIds(draft.properties),
    ] as const;

  return {
    called: "loan",
    // The titles follow the loan's type, so a draft of "vehicle_loan" is headed "Add vehicle
    // loan".
    texts: ({ loan_type }) => {
      const { addTitle, editTitle, addSuccessMessage } = getLoanTypeConfig(loan_type);
      return { add: addTitle, edit: editTitle, added: addSuccessMessage };
    },
    event: ({ loan_type }) => ({ name: "liabilities_loan", properties: { loan_type } }),
    start: {
      lender_name: "",
      loan_type: "other",
      current_outstanding: "",
      monthly_emi: "",
      emi_due_date: "",
      loan_end_date: "",
      borrowers: [],
      vehicles: [],
      properties: [],
    },
    fields: [...figures, ...collateral, borrowers],
    readFields: [...figures, borrowers, ...collateral],
    hasPlainDetails: true,
    // No field edits the loan's type, so it is handed over here beside the columns that have
    // fields.
    columns: ({ loan_type }) => ({ loan_type }),
    load: loanService.getLoan,
    // A null or blank type becomes "other". Any other word is only trimmed, not normalized, so an
    // older "gold_loan" stays in the draft as "gold_loan" and is not turned into a known type by
    // opening it.
    read: ({ loan, links, vehicleLinks, propertyLinks }) => [
      loan,
      {
        loan_type: loan.loan_type?.trim() || "other",
        borrowers: linkedMembers(links, "borrower"),
        vehicles: vehicleIdsFromLinks(vehicleLinks),
        properties: propertyIdsFromLinks(propertyLinks),
      },
    ],
    create: (loan, draft) => loanService.createLoan(loan, ...linksIn(draft)),
    update: (id, loan, draft) => loanService.updateLoan(id, loan, ...linksIn(draft)),
  };
}

/**
 * Declared below loanForm but read only when that function runs, by which time the module has been
 * set up. Calling loanForm while the module loads, above this line, would throw.
 */
const COLLATERAL = { section: "Collateral", shownAs: "Collateral" };

interface LoanDialogProps extends DialogProps {
  collateral: OtherLists<Collateral>;
}

/**
 * The type chosen on the page goes in as a start value for loan_type. Without one the object is
 * empty, and the form's own start of "other" is left alone.
 */
export const AddLoanModal = ({ type, collateral, ...props }: LoanDialogProps) => (
  <RecordDialog form={loanForm(collateral)} start={type ? { loan_type: type } : {}} {...props} />
);
