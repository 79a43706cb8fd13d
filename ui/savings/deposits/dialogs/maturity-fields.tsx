/** The fields in which a deposit's end is typed: when it comes, and what it brings. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import FormLabel from "@mui/material/FormLabel";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useId, useState } from "react";
import { DateInputWithPicker } from "../../../shell/fields/date-field";
import { FieldEnd } from "../../../shell/fields/field-end";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import type { InputProps } from "../../../shell/records/record-form";
import { DecimalField } from "./decimal-field";
import type { DepositDraft } from "./deposit-terms";
import { FilteredField } from "./filtered-field";

/**
 * The first letter of each label is also the unit letter that `hasOtherUnit` accepts, so rewording
 * a label changes which typed units pass. The const assertion keeps the column names literal,
 * which lets them index the draft.
 */
const TENURE_PARTS = [
  { column: "tenure_years", label: "Years" },
  { column: "tenure_months", label: "Months" },
  { column: "tenure_days", label: "Days" },
] as const;

/**
 * Each input reports just its own column. Nothing here converts a tenure into a date or back, or
 * clears one when the other is filled in; that is up to whoever handles `change`.
 */
export function TenureField({ draft, change }: InputProps<DepositDraft>) {
  const titleId = useId();
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "flex-end", gap: 2 }}>
      <Box role="group" aria-labelledby={titleId} sx={{ display: "grid", gap: 1.5 }}>
        <FormLabel
          component="span"
          id={titleId}
          required
          sx={{ fontSize: "0.75rem", lineHeight: 1 }}
        >
          Tenure
        </FormLabel>
        <Box sx={{ display: "flex", gap: 1 }}>
          {TENURE_PARTS.map(({ column, label }) => (
            <TenurePart
              key={column}
              label={label}
              value={draft[column]}
              onChange={(value) => change({ [column]: value })}
            />
          ))}
        </Box>
      </Box>
      <Typography variant="body2" sx={{ lineHeight: "42px" }}>
        or
      </Typography>
      <DateInputWithPicker
        label="Maturity date"
        variant="outlined"
        fullWidth
        value={draft.maturity_date}
        onChange={(maturity_date) => change({ maturity_date })}
        sx={{ flex: "1 1 180px" }}
      />
    </Box>
  );
}

interface TenurePartProps {
  label: string;
  value: string;
  /**
   * Gets "0" when the field is emptied, so the caller doesn't receive an empty string.
   */
  onChange(value: string): void;
}

/** Its 0 makes room for what is typed, and comes back when nothing was. */
function TenurePart({ label, value, onChange }: TenurePartProps) {
  // Focus changes just what is shown; the draft keeps its "0". Without this, typing 5 would give
  // "05", since leading zeros aren't stripped. When the 5 is deleted again, "0" is written at
  // once, but the field looks empty until it loses focus.
  const [hasFocus, setFocus] = useState(false);
  return (
    <FilteredField
      label={label}
      value={hasFocus && value === "0" ? "" : value}
      onFocus={() => setFocus(true)}
      onBlur={() => setFocus(false)}
      onChange={(typed) => onChange(typed || "0")}
      read={sanitizeIntegerInput}
      isMisread={(keys) => hasSeveralNumbers(keys) || hasOtherUnit(keys, label)}
      slotProps={{ htmlInput: { inputMode: "numeric", style: { textAlign: "center" } } }}
      sx={{ width: 68 }}
    />
  );
}

export interface Estimate {
  maturityAmount: number;
  /** What it earns until then, or each month or quarter. */
  interest: { label: string; amount: number };
}

interface MaturityAmountFieldProps extends InputProps<DepositDraft> {
  /**
   * Null leaves the line under the field blank and takes the button away.
   */
  estimate: Estimate | null;
  placeholder: string;
}

/**
 * Typing reports the amount alone. The source is set here only by the button, which sends it
 * together with the amount, so that the two change in one step. The button needs both a manual
 * amount and an estimate to replace it with.
 */
export function MaturityAmountField(props: MaturityAmountFieldProps) {
  const { draft, change, estimate, placeholder } = props;
  const { isDataHidden } = usePrivacy();
  const isManual = draft.maturity_amount_source === "manual";
  return (
    <DecimalField
      label={`Maturity amount (${isManual ? "as entered" : "estimated"})`}
      placeholder={placeholder}
      value={draft.maturity_amount}
      onChange={(maturity_amount) => change({ maturity_amount })}
      // Its line stays, so that nothing below it moves while the terms are typed.
      helperText={estimate ? estimateCaption(estimate, isDataHidden) : " "}
      slotProps={{
        input: {
          endAdornment: isManual && estimate && (
            <FieldEnd>
              {(tabIndex) => (
                <Button
                  size="small"
                  variant="text"
                  tabIndex={tabIndex}
                  sx={useEstimate}
                  onClick={() =>
                    change({
                      maturity_amount: plainDigits(estimate.maturityAmount),
                      maturity_amount_source: "calculated",
                    })
                  }
                >
                  Use estimate
                </Button>
              )}
            </FieldEnd>
          ),
        },
      }}
    />
  );
}

/**
 * A style for the button that takes the theme, not a hook, so it may be passed to `sx` inside a
 * condition.
 */
const useEstimate = ({ custom }: Theme) => ({
  mr: -1,
  fontSize: "0.8125rem",
  color: custom.config.colors.readable.primary,
});

/**
 * Only the amount is masked; the label in front of it stays readable when data is hidden.
 */
function estimateCaption({ interest }: Estimate, isDataHidden: boolean): string {
  const amount = formatCurrencyShort(interest.amount);
  return `${interest.label} ${maskCurrencyForDisplay(amount, isDataHidden)}`;
}

/** Whole rupees as somebody would type them, however many. */
export function plainDigits(rupees: number): string {
  // A plain number turns to exponent notation from 1e21 on, where BigInt still writes out all the
  // digits. BigInt throws a RangeError on a fraction, NaN or Infinity, so the amount must be
  // rounded before it gets here.
  return BigInt(rupees).toString();
}

/** "1.5" is neither 1 nor 15. */
function hasSeveralNumbers(keys: string): boolean {
  // Judges the raw keys, because the digits alone would turn "1.5" into 15. The second pattern
  // catches ".5", which has no digit before the point. "12" passes, while "1 2" and "1,000" count
  // as several numbers.
  return /\d\D+\d|\.\d/.test(keys);
}

/** "18 months" aren't 18 years, but "2 yrs" are two. */
function hasOtherUnit(keys: string, label: string): boolean {
  // Takes the first letter that follows a digit, with or without spaces between. "18 months" gives
  // "m", which differs from the "y" of "Years" but fits "Months". Keys without such a letter, like
  // "18", give undefined and pass.
  const unit = /\d\s*(\p{L})/u.exec(keys)?.[1];
  return unit !== undefined && unit.toLowerCase() !== label[0]?.toLowerCase();
}

/**
 * Returns "" when there are no digits, and not undefined, so `FilteredField` doesn't take its
 * refusing branch for these inputs. Other characters just vanish, and the check of the keys
 * decides whether the number was misread.
 */
function sanitizeIntegerInput(text: string): string {
  return text.replace(/\D/g, "");
}
