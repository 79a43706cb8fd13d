/** What the dialogs of life, health and vehicle policies have in common. */
import { getEffectivePremiumDueDate, normalizeFrequency } from "../../../common/dues/policies";
import type { InsurancePolicy } from "../../../common/records/insurance";
import { capitalized } from "../../../common/text";
import { InsuranceDetailText } from "../../shell/records/details";
import { fmtIsoDate } from "../../shell/records/values";
import { PREMIUM_FREQUENCY_OPTIONS } from "./premium-frequency";

export const EMPTY_POLICY = {
  insurer: "",
  policy_number: "",
  sum_assured: "",
  premium_amount: "",
  premium_frequency: "annually",
  policy_start_date: "",
  policy_end_date: "",
  premium_due_date: "",
};

type PolicyCategory = "life" | "health" | "vehicle";

type PolicyDraft = typeof EMPTY_POLICY;

interface Words {
  coverLabel: string;
  examples: { name: string; insurer: string; number: string; cover: string; premium: string };
  /** Where it is read, the next date stands in place of the one that was typed. */
  showsNextDueDate?: boolean;
}

const DETAILS = { section: "Policy details" };
const PREMIUM = { section: "Coverage & premium" };

export function policyFields({ coverLabel, examples, showsNextDueDate }: Words) {
  return {
    name: {
      ...DETAILS,
      kind: "text",
      column: "display_name",
      label: "Display name",
      placeholder: examples.name,
      required: "Please enter a display name.",
    },
    company: [
      {
        ...DETAILS,
        kind: "text",
        column: "insurer",
        label: "Insurer",
        placeholder: examples.insurer,
      },
      {
        kind: "identifier",
        column: "policy_number",
        label: "Policy number",
        placeholder: examples.number,
      },
    ],
    term: [
      { ...DETAILS, kind: "date", column: "policy_start_date", label: "Start date" },
      { kind: "date", column: "policy_end_date", label: "End date" },
    ],
    cover: [
      {
        ...PREMIUM,
        kind: "amount",
        column: "sum_assured",
        label: coverLabel,
        placeholder: examples.cover,
      },
      {
        kind: "choice",
        column: "premium_frequency",
        label: "Premium frequency",
        choices: PREMIUM_FREQUENCY_OPTIONS,
      },
    ],
    premium: [
      {
        ...PREMIUM,
        kind: "amount",
        column: "premium_amount",
        label: "Premium amount",
        placeholder: examples.premium,
      },
      {
        kind: "date",
        column: "premium_due_date",
        label: "Premium due date",
        isShown: ({ premium_frequency }: PolicyDraft) => premium_frequency !== "single_premium",
        show: showsNextDueDate
          ? (draft: PolicyDraft) => (
              <InsuranceDetailText>{formatEffectivePremiumDueDisplay(draft)}</InsuranceDetailText>
            )
          : undefined,
      },
    ],
  } as const;
}

/** Older records can say it in other letters; what nobody knows stays until another is chosen. */
export function storedFrequency({ premium_frequency }: InsurancePolicy): string {
  return normalizeFrequency(premium_frequency) || EMPTY_POLICY.premium_frequency;
}

/** The next date, else the stored one: after the last premium it is the only one there is. */
function formatEffectivePremiumDueDisplay(policy: PolicyDraft): string {
  return fmtIsoDate(getEffectivePremiumDueDate(policy) ?? policy.premium_due_date);
}

/** The words of its dialog and its usage events. */
export function policyWords(category: PolicyCategory) {
  const kind = `${category} insurance policy`;
  return {
    called: "policy",
    texts: () => ({
      add: `Add ${kind}`,
      edit: `Edit ${kind}`,
      added: `${capitalized(kind)} added.`,
      updated: `${capitalized(kind)} updated.`,
    }),
    event: () => policyEvent(category),
  };
}

export const policyEvent = (category: PolicyCategory) => ({
  name: "insurance_policy",
  properties: { category },
});
