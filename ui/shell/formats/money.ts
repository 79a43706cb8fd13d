/** How amounts of rupees read: short on cards and charts, in full in tooltips and details. */
import { formatRupeesShort } from "../../../common/money";

/** 12,345,678 is "₹1.23 Cr". */
export const formatCurrencyShort = formatRupeesShort;

const fullAmount = new Intl.NumberFormat("en-IN", {
  style: "currency",
  currency: "INR",
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});

/** 12,345,678 is "₹1,23,45,678.00". */
export function formatCurrencyLong(amount: number): string {
  return fullAmount.format(amount);
}

/** The short form without the rupee sign, for chart axes: 2,500,000 is "25 L". */
export function formatIndianNumberShort(amount: number): string {
  return formatRupeesShort(amount).replace("₹", "").replace(/\.00$/, "");
}

/**
 * The theme's colour for a gain or a loss that stands there in words or figures, as the name that the
 * theme knows it by. Charts use the brighter one of `theme/colours`.
 */
export function getReturnColor(value: number): "success.dark" | "error.dark" | "text.secondary" {
  if (value > 0) return "success.dark";
  return value < 0 ? "error.dark" : "text.secondary";
}
