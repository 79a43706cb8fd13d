/** An amount, what it grew from, and by how much. */
import Box from "@mui/material/Box";
import type { SxProps, Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { formatCurrencyLong, formatCurrencyShort, getReturnColor } from "../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { Amount, Hint } from "../../shell/records/amount";
import { together } from "../../shell/theme/together";

interface GrownAmountProps {
  /** What the amount is, for the words under the pointer. */
  label: string;
  amount: number | null;
  principal: number | null;
  /** Interest that is paid out isn't what the principal has grown by. */
  hasGain?: boolean;
  /** How many deposits it is the sum of. Less than a rupee for each comes from rounding alone. */
  deposits?: number;
  footer?: string;
  sx?: SxProps<Theme>;
}

export function GrownAmount(props: GrownAmountProps) {
  const { label, amount, principal, hasGain = true, deposits = 1, footer, sx } = props;
  const { isDataHidden } = usePrivacy();
  const base = principal && principal > 0 ? principal : null;
  const gain = hasGain && base !== null && amount !== null ? amount - base : 0;
  return (
    <Box sx={{ display: "grid", justifyItems: "start", minWidth: 0 }}>
      <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "baseline", columnGap: 0.75 }}>
        <Amount label={label} value={amount} sx={together(fdPositiveGainColor(amount), sx)} />
        {gain !== 0 && Math.abs(gain) >= deposits && (
          <Typography component="span" sx={[gainLook, { color: getReturnColor(gain) }]}>
            ({maskCurrencyForDisplay(formatSignedCurrency(gain), isDataHidden)})
          </Typography>
        )}
      </Box>
      {base !== null && (
        <Hint text={`Principal: ${formatCurrencyLong(base)}`}>
          <Typography variant="caption">
            {maskCurrencyForDisplay(`vs Principal ${formatCurrencyShort(base)}`, isDataHidden)}
          </Typography>
        </Hint>
      )}
      {footer && (
        <Typography variant="caption" component="div">
          {footer}
        </Typography>
      )}
    </Box>
  );
}

/** Money that is there is green; nothing, and what is owed, is not. */
export function fdPositiveGainColor(amount: number | null | undefined): { color?: string } {
  return amount && amount > 0 ? { color: "success.dark" } : {};
}

/** "+₹1.50 K" */
function formatSignedCurrency(amount: number): string {
  return `${amount > 0 ? "+" : ""}${formatCurrencyShort(amount)}`;
}

const gainLook = { fontSize: "0.8125rem", fontVariantNumeric: "tabular-nums" };
