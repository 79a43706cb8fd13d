/** The texts of record dialogs and cards, where their look says what they are. */
import type { Theme } from "@mui/material/styles";

/** Above a value, in dialogs and cards alike. */
export const insuranceFieldLabelSx = ({ palette, custom }: Theme) => ({
  fontSize: "0.6875rem",
  fontWeight: custom.config.typography.weights.medium,
  lineHeight: 1.4,
  letterSpacing: "0.04em",
  textTransform: "uppercase",
  color: palette.text.secondary,
});

/**
 * Breaking anywhere lets a long number or address without blanks wrap instead of pushing its
 * dialog wider.
 */
export const insuranceDetailValueSx = ({ custom }: Theme) => ({
  fontSize: "0.9375rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.5,
  overflowWrap: "anywhere",
});

/** Above a group of fields, and of cards on a page. */
export const insuranceFormSectionTitleSx = ({ palette, custom }: Theme) => ({
  fontSize: "0.75rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.5,
  letterSpacing: "0.08em",
  textTransform: "uppercase",
  color: palette.text.secondary,
});

/**
 * Sets no colour, so a title takes that of its surroundings, unlike the meta text below it.
 */
export const insuranceCardTitleSx = ({ custom }: Theme) => ({
  fontSize: "1rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.35,
});

export const insuranceCardMetaSx = ({ palette }: Theme) => ({
  fontSize: "0.8125rem",
  lineHeight: 1.4,
  color: palette.text.secondary,
  overflowWrap: "anywhere",
});

/**
 * The base for figures in lists; insuranceListMetricCurrencySx builds on it, so a change here
 * reaches amounts as well.
 */
export const insuranceListMetricTextSx = ({ custom }: Theme) => ({
  fontSize: "0.875rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.4,
});

/**
 * Calls the look above with the same theme, because that is a function and can't be spread
 * directly. Digits of equal width keep amounts aligned under each other.
 */
export const insuranceListMetricCurrencySx = (theme: Theme) => ({
  ...insuranceListMetricTextSx(theme),
  fontVariantNumeric: "tabular-nums",
});

/**
 * The same function, not a copy: restyling the field label restyles summaries too.
 */
export const insuranceSummaryMetricLabelSx = insuranceFieldLabelSx;

/**
 * Larger than a figure in a list: 20px against 14px where the root size is 16px.
 */
export const insuranceSummaryMetricValueSx = ({ custom }: Theme) => ({
  fontSize: "1.25rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.3,
  fontVariantNumeric: "tabular-nums",
});
