/** The sums beside the charts. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import type { ReactNode } from "react";
import { formatCurrencyLong, formatCurrencyShort } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { Metric, MetricGrid } from "../../funds/metrics";

export function Tiles({ minWidth, children }: { minWidth: number; children: ReactNode }) {
  return (
    <Box sx={panel}>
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

export function AmountTile({ label, amount, sign = "", color }: AmountTileProps) {
  const { isDataHidden } = usePrivacy();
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

const panel = ({ palette, custom }: Theme) => ({
  p: 2,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
});
