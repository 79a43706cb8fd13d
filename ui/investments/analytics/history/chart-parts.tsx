/** What stands around both charts of investments and redemptions. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { PanelRow } from "../../../shell/charts/panel";
import { formatCurrencyLong } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";

interface LegendEntry {
  label: string;
  color: string;
  isLine?: boolean;
}

export function Legend({ entries }: { entries: readonly LegendEntry[] }) {
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", columnGap: 2, rowGap: 0.5, mb: 1 }}>
      {entries.map(({ label, color, isLine }) => (
        <Typography
          key={label}
          variant="caption"
          sx={{ display: "flex", alignItems: "center", gap: 0.75 }}
        >
          <Box
            component="span"
            sx={{
              width: isLine ? 14 : 10,
              height: isLine ? 2 : 10,
              bgcolor: color,
              forcedColorAdjust: "none",
            }}
          />
          {label}
        </Typography>
      ))}
    </Box>
  );
}

interface AmountRowProps {
  label: string;
  amount: number;
  sign?: "+" | "-" | "";
  color?: string;
}

/** In full, beside the pointer. */
export function AmountRow({ label, amount, sign = "", color }: AmountRowProps) {
  const { isDataHidden } = usePrivacy();
  return (
    <PanelRow label={label} color={color}>
      {maskCurrencyForDisplay(`${sign}${formatCurrencyLong(amount)}`, isDataHidden)}
    </PanelRow>
  );
}

export function ClickHint() {
  return (
    <Typography variant="caption" sx={{ mt: 0.5 }}>
      Click to view transactions
    </Typography>
  );
}

export function InvestmentHistoryActivityDisclaimer() {
  return (
    <Typography variant="caption" component="p" sx={{ maxWidth: 720, mt: 1.5, mb: 0 }}>
      * Invested and redeemed include purchases, switch-ins, transfer-ins, redemptions, switch-outs,
      and transfer-outs only. Dividends, bonus allotments, taxes, and other charges are excluded.
    </Typography>
  );
}
