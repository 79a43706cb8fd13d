/** An amount in short, and in full under the pointer. */
import Box from "@mui/material/Box";
import type { SxProps, Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { formatCurrencyLong, formatCurrencyShort } from "../formats/money";
import { maskCurrencyForDisplay, maskTooltipContent } from "../privacy/masking";
import { usePrivacy } from "../privacy/privacy-provider";
import { together } from "../theme/together";
import { insuranceListMetricCurrencySx } from "./look";

interface AmountProps {
  /** What it is, for the words under the pointer: "Current balance". */
  label: string;
  /** "—" stands for an amount that nobody knows. */
  value: number | null | undefined;
  /** How often it is paid: "/ mo". */
  per?: string;
  sx?: SxProps<Theme>;
}

export function Amount({ label, value, per, sx }: AmountProps) {
  const { isDataHidden } = usePrivacy();
  const look = together(insuranceListMetricCurrencySx, sx);
  if (value === null || value === undefined) {
    return <Typography sx={together(look, { color: "text.secondary" })}>—</Typography>;
  }
  return (
    <Box sx={{ display: "flex" }}>
      <Hint text={`${label}: ${formatCurrencyLong(value)}`}>
        <Typography component="span" sx={look}>
          {maskCurrencyForDisplay(formatCurrencyShort(value), isDataHidden)}
          {per && ` ${per}`}
        </Typography>
      </Hint>
    </Box>
  );
}

/** The words under the pointer, if any, never tell what privacy mode hides. */
export function Hint({ text, children }: { text: string; children: ReactNode }) {
  const { isDataHidden } = usePrivacy();
  return (
    // Wrapped, so that the words don't take the place of what a screen reader reads out here.
    <Tooltip title={text && <span>{maskTooltipContent(text, isDataHidden)}</span>} placement="top">
      <span style={{ display: "inline-flex" }}>{children}</span>
    </Tooltip>
  );
}
