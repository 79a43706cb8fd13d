/** How the selection's market value splits by family account, category or fund house. */
import { useTheme } from "@mui/material/styles";
import { memo } from "react";
import type {
  AccountGroup,
  CategoryGroup,
  DetailedViewGroup,
  FundHouseGroup,
} from "../../../../common/records/funds";
import { Pie } from "../../../shell/charts/pie";
import { getDisplayValue } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { getIdentifierColors } from "../../../shell/theme/colours";
import { CHART_HEIGHT } from "../../fund-texts";
import { AllocationPanel } from "./allocation-panel";
import { type AllocationRow, allocationRows } from "./allocation-rows";
import { NoChart } from "./no-chart";

export interface ChartProps<Group> {
  data: readonly Group[];
  /**
   * Gets the name as the data has it, so whoever handles the click should go by the identifier.
   */
  onChartClick?(part: Pick<AllocationRow, "identifier" | "name">): void;
}

/**
 * An account without an identifier becomes "NON_LINKED", the same fallback that AccountDetailsCard
 * has for its cardKey. Change both together, or the slice no longer names its card.
 */
export const AccountChartView = memo((props: ChartProps<AccountGroup>) => (
  <Donut
    {...props}
    label="Market value by family account"
    empty="No account data available"
    identify={({ identifier, accountName }) => ({
      identifier: identifier || "NON_LINKED",
      name: accountName,
    })}
    isNamePrivate
  />
));

/**
 * CategoryDetailsCard falls back to "unknown" too, so slice and card share one key.
 */
export const CategoryChartView = memo((props: ChartProps<CategoryGroup>) => (
  <Donut
    {...props}
    label="Market value by category"
    empty="No category data available"
    identify={({ category }) => ({ identifier: category || "unknown", name: category })}
  />
));

/**
 * Identifiers are strings, so a numeric id is turned into one, as it is for the card's key.
 */
export const AMCChartView = memo((props: ChartProps<FundHouseGroup>) => (
  <Donut
    {...props}
    label="Market value by AMC"
    empty="No AMC data available"
    identify={({ amcId, amcName }) => ({
      identifier: amcId ? String(amcId) : amcName || "unknown",
      name: amcName,
    })}
  />
));

interface DonutProps<Group> extends ChartProps<Group> {
  label: string;
  empty: string;
  identify(group: Group): Pick<AllocationRow, "identifier" | "name">;
  /** Privacy mode hides who it is. */
  isNamePrivate?: boolean;
}

function Donut<Group extends DetailedViewGroup>(props: DonutProps<Group>) {
  const { data, onChartClick, label, empty, identify, isNamePrivate = false } = props;
  const theme = useTheme();
  const { isDataHidden } = usePrivacy();
  // The hooks stand above this return because React needs the same ones called at every render,
  // with data or without.
  if (data.length === 0) return <NoChart>{empty}</NoChart>;
  // Starts empty at each render, so the same slices in the same order get the same colours again.
  const taken = new Set<string>();
  /** Two names can share a colour, and two slices that touch must not. */
  const colourOf = (identifier: string) => {
    // If two identifiers share a bright colour, the first slice takes it and the second gets its
    // light variant.
    const { bright, light } = getIdentifierColors(identifier, theme);
    if (taken.has(bright)) return light;
    taken.add(bright);
    return bright;
  };
  // Calls colourOf once for each row, in drawing order, since it remembers what it gave out;
  // groups worth nothing are gone by then and use up no colour. The slice's name may be masked for
  // display, while the untouched row goes along for the panel and for the click.
  const slices = allocationRows(data, identify, isDataHidden).map((row) => ({
    ...row,
    name: getDisplayValue(row.name, "name", isDataHidden && isNamePrivate),
    color: colourOf(row.identifier),
    row,
  }));
  return (
    <Pie
      label={label}
      slices={slices}
      height={CHART_HEIGHT}
      outerShare={0.8}
      panel={({ row, name, color }) => <AllocationPanel row={row} title={name} color={color} />}
      onChoose={onChartClick && (({ row }) => onChartClick(row))}
    />
  );
}
