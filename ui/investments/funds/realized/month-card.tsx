/** What a month brought in, beside the pointer. */
import Divider from "@mui/material/Divider";
import type { RealizedMonth } from "../../../../common/records/funds";
import { Panel, PanelRow } from "../../../shell/charts/panel";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { MinimalistIcon } from "../../../shell/icons";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { gainColor } from "../metrics";

/**
 * The warning at the end depends on isNotApplicable alone, not on the amounts: a month with a null
 * gain but without that flag shows "N/A" and no warning.
 */
export function MonthCard({ month }: { month: RealizedMonth }) {
  return (
    <Panel title={month.monthName}>
      <Row label="Total Redemption:" amount={month.totalRedemptionValue} />
      <Divider />
      <Row label="P&L from Redemptions:" amount={month.totalRedemptionGainLoss} isGain />
      <Row label="Total Dividends:" amount={month.totalDividendReceived} />
      <Divider />
      <Row label="Total Realized P&L:" amount={month.totalGainLoss} isGain />
      {month.isNotApplicable && (
        <>
          <Divider />
          <PanelRow label="Partial statement detected" color="warning.main">
            <MinimalistIcon name="alert-triangle" size="sm-xs" />
          </PanelRow>
        </>
      )}
    </Panel>
  );
}

interface RowProps {
  label: string;
  /** Null for a gain that can't be told. */
  amount: number | null;
  /**
   * Colours the amount by its sign, with 0 in the colour of gains. Other amounts keep the row's
   * usual colour.
   */
  isGain?: boolean;
}

function Row({ label, amount, isGain }: RowProps) {
  const { isDataHidden } = usePrivacy();
  // Has to come before the amount is coloured or formatted: null >= 0 is true in JavaScript, so
  // gainColor would paint an unknown gain as a gain. "N/A" isn't masked in privacy mode, since it
  // gives no amount away.
  if (amount === null)
    return (
      <PanelRow label={label} color="text.secondary">
        N/A
      </PanelRow>
    );
  return (
    <PanelRow label={label} color={isGain ? gainColor(amount) : undefined}>
      {maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden)}
    </PanelRow>
  );
}
