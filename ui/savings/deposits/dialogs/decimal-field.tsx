/** A field for an amount or a rate, which takes nothing but digits and one decimal point. */
import type { ComponentProps } from "react";
import { FilteredField } from "./filtered-field";

interface DecimalFieldProps
  extends Omit<ComponentProps<typeof FilteredField>, "read" | "isMisread"> {
  isRate?: boolean;
}

export function DecimalField({ isRate, slotProps, ...field }: DecimalFieldProps) {
  return (
    <FilteredField
      {...field}
      read={(text, isTyped) => (isTyped ? sanitizeDecimalInput(text) : pastedDecimal(text))}
      isMisread={(keys) => !isRate && hasOtherWord(keys)}
      slotProps={{ ...slotProps, htmlInput: { inputMode: "decimal" } }}
    />
  );
}

/**
 * "5 lakh" isn't 5, nor "1 lakh 5000" 15000, but "500 Rs" is 500. Whoever sees the 5 and types "00000" right
 * behind the word has put it right.
 */
function hasOtherWord(keys: string): boolean {
  const words = keys.match(/(?<=\d.*)(?<!\p{L})\p{L}+(?![\p{L}\d])/gu) ?? [];
  return words.some((word) => !RUPEES.some((name) => name.startsWith(word.toLowerCase())));
}

const RUPEES = ["rs", "inr", "rupees"];

/**
 * "Rs. 5,00,000.00" is 500000.00. Neither "5 lakh" nor "5.00.000" is 5, and a date is no amount: what
 * isn't one plain number is none.
 */
function pastedDecimal(text: string): string | undefined {
  const bare = text.replace(/(₹|rs|inr)[\s\p{Cf}]*\.?|\/-|\p{Cf}/giu, "");
  return ONE_NUMBER.exec(bare)?.[1]?.replace(/[,\s]/g, "");
}

/** "5,00,000 365" and "500000 365" are two. */
const ONE_NUMBER =
  /^[^\p{L}\p{N}.]*((?:\d{1,3}(?:(?:\s*,\s*\d{2,3})+|(?:\s+\d{2,3})+)|\d*)(?:\.\d*)?)[^\p{L}\p{N}]*$/u;

/** Keeps the digits and the first decimal point. */
function sanitizeDecimalInput(text: string): string {
  const [whole = "", ...fraction] = text.replace(/[^\d.]/g, "").split(".");
  return fraction.length > 0 ? `${whole}.${fraction.join("")}` : whole;
}
