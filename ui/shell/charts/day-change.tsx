/** How much holdings gained or lost since the previous close: the sign is told by colour and arrow. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { DayChange } from "../../../common/records/household";
import { formatCurrencyLong, getReturnColor } from "../formats/money";
import { type IconName, MinimalistIcon } from "../icons";
import { maskTooltipContent } from "../privacy/masking";
import { usePrivacy } from "../privacy/privacy-provider";
import { Hint } from "../records/amount";
import { PanelRow } from "./panel";

interface DayChangeLineProps {
  /** None where no previous close is known. */
  dayChange: Pick<DayChange, "valueChange" | "percentage" | "partial"> | null | undefined;
  /**
   * When off, the hint on the figures and the small top margin go; the warning about partial data
   * stays.
   */
  showComparisonTooltip?: boolean;
}

/**
 * Figures are written without a sign, so a change of -1500 and -2.5% reads as the amount 1500 with
 * "(2.50%)", followed by a down arrow. Both colour and arrow follow `percentage`, not
 * `valueChange`. At exactly 0 there is no arrow.
 */
export function DayChangeLine({ dayChange, showComparisonTooltip = true }: DayChangeLineProps) {
  const { isDataHidden } = usePrivacy();
  // Only a missing record ends here; a change of zero is an object and is written out as figures.
  if (!dayChange) {
    return (
      <Typography variant="caption" component="div" sx={[line, { color: "text.secondary" }]}>
        Unavailable
        <Sign icon="info" tells="Previous closing price is not available for the holdings." />
      </Typography>
    );
  }
  const { valueChange, percentage, partial } = dayChange;
  // The sign is dropped before formatting, and only the amount goes through masking: the
  // percentage stays readable when data is hidden.
  const amount = maskTooltipContent(formatCurrencyLong(Math.abs(valueChange)), isDataHidden);
  // Rounding affects the text alone: -0.001 is written as 0.00% and still gets the down arrow.
  const text = `${amount} (${Math.abs(percentage).toFixed(2)}%)`;
  return (
    <Typography
      variant="caption"
      component="div"
      sx={[line, { color: getReturnColor(percentage) }, showComparisonTooltip && { mt: 0.25 }]}
    >
      {showComparisonTooltip ? (
        <Hint text="Compared to the previous day market close.">{text}</Hint>
      ) : (
        text
      )}
      {percentage > 0 && <MinimalistIcon name="arrow-up" size="xs" aria-label="up" role="img" />}
      {percentage < 0 && (
        <MinimalistIcon name="arrow-down" size="xs" aria-label="down" role="img" />
      )}
      {partial && (
        <Sign
          icon="alert-triangle"
          tells="The previous closing price is not available for some holdings, so this value may not reflect the full change."
        />
      )}
    </Typography>
  );
}

/** The last line of what a chart tells about one of its parts. */
export function DayChangeTooltipRow({ dayChange }: Pick<DayChangeLineProps, "dayChange">) {
  // The line sets its own colour, which wins over the one that the row gives to its content.
  return (
    <PanelRow label="Day change:">
      <DayChangeLine dayChange={dayChange} showComparisonTooltip={false} />
    </PanelRow>
  );
}

/**
 * The same words serve as the hint and as the accessible name, so the icon's meaning doesn't
 * depend on opening the hint.
 */
function Sign({ icon, tells }: { icon: IconName; tells: string }) {
  return (
    <Hint text={tells}>
      <Box component="span" role="img" aria-label={tells} sx={{ display: "flex" }}>
        <MinimalistIcon name={icon} size="xs" />
      </Box>
    </Hint>
  );
}

/**
 * Digits of equal width keep the figures steady when the values change.
 */
const line = {
  display: "flex",
  alignItems: "center",
  gap: 0.5,
  // The arrow alone tells the sign to whoever doesn't see the colour.
  whiteSpace: "nowrap",
  "& svg": { flexShrink: 0 },
  fontVariantNumeric: "tabular-nums",
};
