/** What a chart tells about one group of holdings. */
import { useTheme } from "@mui/material/styles";
import { DayChangeTooltipRow } from "../../../shell/charts/day-change";
import { Panel, PanelRow } from "../../../shell/charts/panel";
import { readableShade } from "../../../shell/charts/texts";
import { formatIndianNumberShort, getReturnColor } from "../../../shell/formats/money";
import { MinimalistIcon } from "../../../shell/icons";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { formatPercent, getLabelText } from "../../performance-texts";
import type { AllocationRow } from "./allocation-rows";

interface AllocationPanelProps {
  row: AllocationRow;
  /**
   * Given apart from the row, whose own name may be the unmasked one (donuts) or a shortened one
   * (treemap). Show this title, not row.name.
   */
  title: string;
  color: string;
}

export function AllocationPanel({ row, title, color }: AllocationPanelProps) {
  const { amount, investedValue, absoluteReturn, percentChange, xirr } = row;
  const { isDataHidden } = usePrivacy();
  const theme = useTheme();
  // The market value arrives in the row already shortened and masked; the other two sums are plain
  // numbers and take the same two steps here. Percentages don't pass through it, so they stay
  // readable when amounts are hidden.
  const short = (value: number) =>
    maskCurrencyForDisplay(formatIndianNumberShort(value), isDataHidden);
  // One colour for both P&L and Absolute Return, taken from the percentage, so that the two rows
  // can't disagree. XIRR is coloured by its own sign, and a null one is a grey "N/A" instead of a
  // return of zero.
  const returnColor = getReturnColor(percentChange);
  return (
    <Panel title={title} titleColor={readableShade(color, theme)}>
      <PanelRow label={`${getLabelText("currentHoldings", "marketValue")}:`}>{amount}</PanelRow>
      <PanelRow label={`${getLabelText("currentHoldings", "totalInvested")}:`}>
        {short(investedValue)}
      </PanelRow>
      <PanelRow label="P&L:" color={returnColor}>
        {short(absoluteReturn)}
      </PanelRow>
      <PanelRow label="Absolute Return:" color={returnColor}>
        {formatPercent(percentChange)}
      </PanelRow>
      <PanelRow
        label={`${getLabelText("currentHoldings", "returnXirr")}:`}
        color={xirr === null ? "text.secondary" : getReturnColor(xirr)}
      >
        {xirr === null ? "N/A" : formatPercent(xirr)}
        {row.isXirrPartial && <MinimalistIcon name="alert-triangle" size="xs" />}
      </PanelRow>
      <DayChangeTooltipRow dayChange={row.dayChange} />
    </Panel>
  );
}
