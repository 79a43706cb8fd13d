/** What the change since the previous day is compared with, and what it lacks. */
export const PARTIAL_TOOLTIP =
  "The previous closing price is not available for some holdings, so this value may not reflect the full change.";
export const NONE_TOOLTIP = "Previous closing price is not available for the holdings.";
export const COMPARISON_TOOLTIP = "Compared to the previous day market close.";
