/** How often an insurance premium is due, in the words of the dialogs and, shorter, of the cards. */
import { normalizeFrequency } from "../../../common/dues/policies";

export const PREMIUM_FREQUENCY_OPTIONS = [
  { value: "monthly", label: "Monthly", short: "mo" },
  { value: "quarterly", label: "Quarterly", short: "qtr" },
  { value: "half_yearly", label: "Half-yearly", short: "half-yr" },
  { value: "annually", label: "Annually", short: "yr" },
  { value: "single_premium", label: "Single premium", short: "single" },
] as const;

/** Follows a premium's amount: "/ mo". A single premium's amount stands alone. */
export function formatPremiumFrequencySuffix(frequency: string | null | undefined): string {
  const key = normalizeFrequency(frequency);
  const short = PREMIUM_FREQUENCY_OPTIONS.find(({ value }) => value === key)?.short;
  if (!short) return "";
  return key === "single_premium" ? short : `/ ${short}`;
}
