/** The sums beside the charts. */
import Box from "@mui/material/Box";
import type { ReactNode } from "react";
import { formatCurrencyLong, formatCurrencyShort } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { Metric, MetricGrid } from "../../funds/metrics";
import { outlined } from "../look";

/**
 * A framed grid. minWidth is passed to the grid, so each caller can suit it to the length of its
 * own labels.
 */
export function Tiles({ minWidth, children }: { minWidth: number; children: ReactNode }) {
  return (
    <Box sx={[outlined, { p: 2 }]}>
      <MetricGrid minWidth={minWidth}>{children}</MetricGrid>
    </Box>
  );
}

interface AmountTileProps {
  label: string;
  amount: number;
  /** Stands before an amount that is a gain or a loss. */
  sign?: "+" | "-" | "";
  color?: string;
}

/**
 * The short form is the visible value and the long form the tooltip. The tooltip is emptied while
 * data is hidden, since it would otherwise reveal the masked amount.
 */
export function AmountTile({ label, amount, sign = "", color }: AmountTileProps) {
  const { isDataHidden } = usePrivacy();
  // Puts the sign before the formatted text, so an amount with a sign should come in as an
  // absolute value: -250 with "-" would carry its minus twice. The sign is added before masking
  // and is therefore part of what gets masked.
  const signed = (text: string) => `${sign}${text}`;
  return (
    <Metric
      size="large"
      label={label}
      value={maskCurrencyForDisplay(signed(formatCurrencyShort(amount)), isDataHidden)}
      tooltip={isDataHidden ? "" : signed(formatCurrencyLong(amount))}
      color={color}
    />
  );
}
