/** The kinds of loans, with everything that is said about each. */
import { normalizeLoanType } from "../../../common/dues/loans";
import type { LoanType } from "../../../common/records/loans";
import type { IconName } from "../../shell/icons";

/**
 * One entry feeds several places: the page's add buttons, chips and empty state, the dialog's
 * titles and placeholders, and the card's label. A change of words here shows up in all of them.
 */
interface LoanTypeConfig {
  label: string;
  /** Its chip, and what an address can ask for. */
  category: string;
  /**
   * Shorter than `label`, which the page also uses as the chip's group: "Home" beside "Home loan".
   */
  chipLabel: string;
  icon: IconName;
  /** The dialog's words. */
  addTitle: string;
  editTitle: string;
  /**
   * Passed to the dialog as its `added` text. There is no counterpart for an edited loan here.
   */
  addSuccessMessage: string;
  /** Examples in empty fields. */
  examples: { name: string; lender: string; outstanding: string; emi: string };
  /** Said while there are no loans at all. */
  none: { headline: string; description: string };
}

/**
 * Record over LoanType makes the type checker ask for an entry for each loan type, so a new type
 * cannot be forgotten. Categories must differ from one another and from "all": the page uses them
 * as chip ids and takes the first type whose category matches.
 */
export const LOAN_TYPE_CONFIG: Record<LoanType, LoanTypeConfig> = {
  home_loan: {
    label: "Home loan",
    category: "home",
    chipLabel: "Home",
    icon: "house",
    addTitle: "Add home loan",
    editTitle: "Edit home loan",
    addSuccessMessage: "Home loan added.",
    examples: {
      name: "e.g. SBI MaxGain home loan",
      lender: "e.g. SBI / HDFC Bank / LIC Housing Finance",
      outstanding: "4200000",
      emi: "38500",
    },
    none: {
      headline: "No home loans yet",
      description: "Track home loan outstanding, EMI, and due dates in one place.",
    },
  },
  personal_loan: {
    label: "Personal loan",
    category: "personal",
    chipLabel: "Personal",
    icon: "user",
    addTitle: "Add personal loan",
    editTitle: "Edit personal loan",
    addSuccessMessage: "Personal loan added.",
    examples: {
      name: "e.g. HDFC personal loan",
      lender: "e.g. HDFC Bank / Bajaj Finance",
      outstanding: "250000",
      emi: "12500",
    },
    none: {
      headline: "No personal loans yet",
      description: "Track personal loans, including informal loans to friends.",
    },
  },
  vehicle_loan: {
    label: "Vehicle loan",
    category: "vehicle",
    chipLabel: "Vehicle",
    icon: "car",
    addTitle: "Add vehicle loan",
    editTitle: "Edit vehicle loan",
    addSuccessMessage: "Vehicle loan added.",
    examples: {
      name: "e.g. Car loan – Hyundai Creta / Two-wheeler loan",
      lender: "e.g. ICICI Bank / Bajaj Auto Finance",
      outstanding: "480000",
      emi: "15200",
    },
    none: {
      headline: "No vehicle loans yet",
      description: "Track car or two-wheeler loan EMIs and closure dates.",
    },
  },
  credit_card: {
    label: "Credit card",
    category: "credit",
    chipLabel: "Credit card",
    icon: "credit-card",
    addTitle: "Add credit card",
    editTitle: "Edit credit card",
    addSuccessMessage: "Credit card added.",
    examples: {
      name: "e.g. HDFC Regalia / SBI SimplySAVE",
      lender: "e.g. HDFC Bank / Axis Bank",
      outstanding: "48000",
      emi: "5000",
    },
    none: {
      headline: "No credit cards yet",
      description: "Track statement balance, minimum due, and payment due dates.",
    },
  },
  other: {
    label: "Other loan",
    category: "other",
    chipLabel: "Other",
    icon: "hand-coins",
    addTitle: "Add other loan",
    editTitle: "Edit other loan",
    addSuccessMessage: "Loan added.",
    examples: {
      name: "e.g. Education loan / Gold loan",
      lender: "e.g. Muthoot Finance / Bank of Baroda",
      outstanding: "320000",
      emi: "8000",
    },
    none: {
      headline: "No other loans yet",
      description:
        "Education loans, gold loans, or any debt that is not home, personal, vehicle, or credit card.",
    },
  },
};

/**
 * The type is normalized first, so a null or unfamiliar word still leads to an entry, and callers
 * can read its fields without checking for undefined.
 */
export const getLoanTypeConfig = (type: string | null) => LOAN_TYPE_CONFIG[normalizeLoanType(type)];

/** An older record's own word is shown as it is: "gold loan". */
export function formatLoanTypeLabel(type: string | null): string {
  const word = type?.trim();
  // Covers null, "" and a word of spaces only, all of which are falsy after the trim. The card can
  // therefore rely on some text.
  if (!word) return "Loan";
  // Normalizing answers with a known type even for a word it does not recognize, so its result
  // alone cannot tell whether the stored word was a known one. The comparison below does that.
  const known = normalizeLoanType(word);
  // Only an exact match gets the configured label: "home_loan" gives "Home loan". For "gold_loan"
  // the known type differs from the word, so the word itself is used with spaces for underscores.
  // The match is by letter case too, so "Home_Loan" is shown as "Home Loan". replaceAll changes
  // each underscore, not just the first.
  return known === word ? LOAN_TYPE_CONFIG[known].label : word.replaceAll("_", " ");
}
