/** What the charts draw of each group of holdings. */
import type { DetailedViewGroup } from "../../../../common/records/funds";
import type { DayChange } from "../../../../common/records/household";
import { formatIndianNumberShort } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { UNKNOWN_SCHEME } from "../../fund-texts";
import { knownXirr } from "../../performance-texts";

export interface AllocationRow {
  identifier: string;
  name: string;
  /**
   * The plain number, never masked: it decides below whether the row stays.
   */
  value: number;
  /** The value as it is drawn. */
  amount: string;
  percentage: number;
  percentChange: number;
  investedValue: number;
  absoluteReturn: number;
  /**
   * Null when no XIRR is known, which is not the same as 0.
   */
  xirr: number | null;
  isXirrPartial: boolean;
  dayChange: DayChange | null;
}

/** What is worth nothing has no part in a chart. */
export function allocationRows<Group extends DetailedViewGroup>(
  groups: readonly Group[],
  identify: (group: Group) => Pick<AllocationRow, "identifier" | "name">,
  isDataHidden: boolean,
): AllocationRow[] {
  // A group without unrealized figures gets zeros, and its zero value then drops it at the end.
  const rows = groups.map((group) => {
    const { unrealized, xirrMeta, dayChange, marketValuePercentage } = group;
    const value = unrealized?.currentMarketValue ?? 0;
    return {
      ...identify(group),
      value,
      amount: maskCurrencyForDisplay(formatIndianNumberShort(value), isDataHidden),
      percentage: marketValuePercentage ?? 0,
      percentChange: unrealized?.totalGainLossPercentage ?? 0,
      investedValue: unrealized?.totalInvestedValue ?? 0,
      absoluteReturn: unrealized?.totalGainLoss ?? 0,
      xirr: knownXirr(group),
      isXirrPartial: xirrMeta?.hasAnyFolioWithOpeningBalance ?? false,
      dayChange: dayChange ?? null,
    };
  });
  // Filters after the mapping, where the value is settled: of 500, 0 and -20 only 500 stays. The
  // percentages aren't worked out again for the rows left, and the result can be empty though
  // there were groups.
  return rows.filter(({ value }) => value > 0);
}

/** "Bluechip Growth..." */
export function shortSchemeName(name: string | null | undefined): string {
  if (!name) return UNKNOWN_SCHEME;
  // Up to 18 characters stay whole. A name of 19 becomes its first 15 and three dots, 18 in all,
  // so the result is never longer than that.
  return name.length > 18 ? `${name.slice(0, 15)}...` : name;
}
