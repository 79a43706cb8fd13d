/** What the figures of mutual funds are called, what they mean, and how holdings can be sorted by them. */
import { parseIsoDateOnly } from "../../common/dates";
import type { XirrMeta } from "../../common/records/funds";
import { isFiniteNumber } from "../../common/text";

/** Each figure's label and what its tooltip says. */
export const PERFORMANCE_LABELS = {
  currentHoldings: {
    marketValue: ["Current Value", "Current market value"],
    totalInvested: ["Total Invested", "Total cost basis of current holdings"],
    gainLoss: ["Profit / Loss", "Unrealized P&L"],
    absoluteReturn: ["Absolute Return", "Unrealized absolute return"],
    returnXirr: ["XIRR", "Overall annualized return (Includes dividends and redemptions)"],
    averageNav: ["Average NAV", "Average purchase NAV of current holdings"],
    currentNav: ["Current NAV", "Current NAV"],
  },
  redemptions: {
    totalRedemptionValue: ["Total Redemption", "Total amount received from all redemptions"],
    totalInvested: ["Total Invested", "Total cost basis of redeemed units"],
    totalDividends: ["Total Dividends", "Total dividends received as cash payout"],
    realizedGainLoss: ["Realized P&L", "Realized P&L from redemptions & dividends"],
    realizedReturn: ["Absolute Return", "Realized absolute return"],
    averageNav: ["Average NAV", "Average purchase NAV of all redeemed units"],
    redeemedNav: ["Redeemed NAV", "Average sell NAV of all redeemed units"],
  },
  pageHeader: {
    redemptionsHistory: ["Redemptions", "View redemptions history"],
    redemptionsHistoryModal: ["Redemptions history", ""],
  },
} as const;

/**
 * The `as const` above keeps the exact keys, so a misspelt section or figure fails to compile.
 */
type Labels = typeof PERFORMANCE_LABELS;

export function getLabelText<Section extends keyof Labels>(
  section: Section,
  key: keyof Labels[Section],
): string {
  // TypeScript can't tell that an entry looked up by two generic keys is a pair, hence the cast.
  // It holds as long as each entry of PERFORMANCE_LABELS is a label followed by a tooltip.
  return (PERFORMANCE_LABELS[section][key] as readonly [string, string])[0];
}

export function getTooltipText<Section extends keyof Labels>(
  section: Section,
  key: keyof Labels[Section],
): string {
  // Takes the second of the pair, which may be empty, as for `redemptionsHistoryModal`.
  return (PERFORMANCE_LABELS[section][key] as readonly [string, string])[1];
}

export const SECTION_HEADERS = { currentHoldings: "Current Holdings", redemptions: "Realized P&L" };

/**
 * Takes the label from PERFORMANCE_LABELS, so renaming a figure renames its menu entry too:
 * "Current Value" becomes "Current Value (High to Low)".
 */
const highToLow = (key: keyof Labels["currentHoldings"]) =>
  `${getLabelText("currentHoldings", key)} (High to Low)`;

/** In the order of the menu. */
export const sortOptions = [
  {
    value: "marketValue_desc",
    label: highToLow("marketValue"),
    direction: "desc",
  },
  {
    value: "absoluteReturn_desc",
    label: highToLow("absoluteReturn"),
    direction: "desc",
  },
  { value: "xirr_desc", label: highToLow("returnXirr"), direction: "desc" },
  { value: "name_asc", label: "Name (A-Z)", direction: "asc" },
] as const;

/** "since 05 APR 2023" */
export function formatXirrStartDate(start: Date | string | null | undefined): string {
  // A bare date goes through `parseIsoDateOnly` first, because `new Date("2023-04-05")` means
  // midnight UTC, which is still 4 April in time zones west of it. Only strings that it doesn't
  // recognise reach the Date constructor.
  const date = typeof start === "string" ? (parseIsoDateOnly(start) ?? new Date(start)) : start;
  // An invalid Date is still a truthy object, so "soon" gets past the first check and is caught by
  // the second.
  if (!date || Number.isNaN(date.getTime())) return "since unknown";
  // The two-digit day keeps the leading zero: 5 April gives "05 Apr 2023", which is then put in
  // capitals.
  const day = { day: "2-digit", month: "short", year: "numeric" } as const;
  return `since ${date.toLocaleDateString("en-GB", day).toUpperCase()}`;
}

/**
 * Both fields may be absent or null, so a summary without any return can be passed as it is.
 */
interface YearlyReturn {
  xirr?: number | null;
  xirrMeta?: Partial<XirrMeta> | null;
}

/** What can be shown of a yearly return. */
export function knownXirr({ xirr, xirrMeta }: YearlyReturn): number | null {
  // An invented return is withheld even when it is a proper number. Otherwise 0 comes back as 0,
  // so callers must compare with null and not test for truthiness.
  return xirrMeta?.isInvented || !isFiniteNumber(xirr) ? null : xirr;
}

/** Why there is no yearly return. */
export function buildXirrNATooltip(
  summary: { xirrMeta?: Partial<XirrMeta> | null } | null | undefined,
): string {
  // No summary, no meta and an unset flag all lead to "No transactions found"; only a set flag
  // speaks of a partial statement.
  const reason = summary?.xirrMeta?.hasAnyFolioWithOpeningBalance
    ? "Partial statement detected"
    : "No transactions found";
  return `${reason} - Import complete transaction history for accurate XIRR`;
}

/** What a yearly return covers, or why there is none. A return of 0 is one. */
export function buildXirrTooltip(
  xirr: number | null | undefined,
  xirrMeta: Partial<XirrMeta> | null | undefined,
): string {
  // Tests for a finite number and not for truthiness, so that 0 goes on to be shown as "0.00%".
  if (!isFiniteNumber(xirr)) return buildXirrNATooltip({ xirrMeta });
  const { hasAnyFolioWithOpeningBalance, cashFlowStartDate } = xirrMeta ?? {};
  const percent = formatPercent(xirr);
  // The dated wording needs both the opening balance flag and a start to name. With 11.456 and
  // "2021-03-05" it reads "Annualized returns since 05 MAR 2021: 11.46%.", followed by the warning
  // in brackets. In that branch the flag is set, so the nested call gives the partial statement
  // text. In the other cases the general tooltip of the XIRR figure leads.
  return hasAnyFolioWithOpeningBalance && cashFlowStartDate
    ? `Annualized returns ${formatXirrStartDate(cashFlowStartDate)}: ${percent}. (${buildXirrNATooltip({ xirrMeta })})`
    : `${getTooltipText("currentHoldings", "returnXirr")}: ${percent}`;
}

/** "12.50%" */
export function formatPercent(percent: number): string {
  // The number is already in percent and isn't multiplied: 12.5 becomes "12.50%".
  return `${percent.toFixed(2)}%`;
}
