/** A field for an amount or a rate, which takes nothing but digits and one decimal point. */
import type { TextFieldProps } from "@mui/material/TextField";
import { useRef } from "react";
import { FormTextField } from "../../../shell/fields/form-field";

interface DecimalFieldProps
  extends Pick<TextFieldProps, "label" | "placeholder" | "required" | "helperText" | "slotProps"> {
  value: string;
  onChange(value: string): void;
}

export function DecimalField({ value, onChange, slotProps, ...field }: DecimalFieldProps) {
  const isAfterLetter = useRef(false);
  return (
    <FormTextField
      {...field}
      value={value}
      onChange={({ target, nativeEvent }) => {
        const { data } = nativeEvent as InputEvent;
        const isTyped = data?.length === 1;
        // Who types "Rs.500" begins with a word, and its point is no decimal one.
        const belongsToWord = data === "." && isAfterLetter.current && !value;
        isAfterLetter.current = isTyped && /\p{L}/u.test(data);
        const read = isTyped ? sanitizeDecimalInput : pastedDecimal;
        const taken = read(target.value);
        if (taken === undefined || belongsToWord) return;
        onChange(taken);
        // The browser puts the caret behind a text that was changed, and the next digit with it.
        const caret =
          read(target.value.slice(0, target.selectionStart ?? 0))?.length ?? taken.length;
        if (taken !== target.value) queueMicrotask(() => target.setSelectionRange(caret, caret));
      }}
      slotProps={{ ...slotProps, htmlInput: { inputMode: "decimal" } }}
    />
  );
}

/**
 * "Rs. 5,00,000.00" is 500000.00. Neither "5 lakh" nor "5.00.000" is 5, and a date is no amount: what
 * isn't one plain number is none.
 */
function pastedDecimal(text: string): string | undefined {
  const bare = text.replace(/(₹|rs|inr)[\s\p{Cf}]*\.?|\/-|\p{Cf}/giu, "");
  return ONE_NUMBER.exec(bare)?.[1]?.replace(/[,\s]/g, "");
}

const ONE_NUMBER = /^[^\p{L}\p{N}.]*(\d*(?:[,\s]+\d{2,3})*(?:\.\d*)?)[^\p{L}\p{N}]*$/u;

/** Keeps the digits and the first decimal point. */
function sanitizeDecimalInput(text: string): string {
  const [whole = "", ...fraction] = text.replace(/[^\d.]/g, "").split(".");
  return fraction.length > 0 ? `${whole}.${fraction.join("")}` : whole;
}
