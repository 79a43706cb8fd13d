/** What a deposit is worth now and in the end, as its card and its dialog say it. */
import type { SxProps, Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { FixedDeposit, RecurringDeposit } from "../../../common/records/deposits";
import { insuranceListMetricTextSx } from "../../shell/records/look";
import { together } from "../../shell/theme/together";
import { getFdCardMetrics, getRdCardMetrics, maturityOf, payoutKindLabel } from "./card-figures";
import { GrownAmount } from "./grown-amount";

export interface Figure {
  label: string;
  value: ReactNode;
}

/** For a deposit that pays its interest out, the first one is what it pays. */
export function fdFigures(deposit: FixedDeposit, moment: Date, sx?: SxProps<Theme>): Figure[] {
  const { principal, currentValue, maturityAmount, periodicPayoutAmount, payoutKind } =
    getFdCardMetrics(deposit, moment);
  const grown = (label: string, amount: number | null, hasGain = true) => ({
    label,
    value: (
      <GrownAmount label={label} amount={amount} principal={principal} hasGain={hasGain} sx={sx} />
    ),
  });
  const maturity = grown("Maturity amount", maturityAmount);
  if (payoutKind !== "monthly" && payoutKind !== "quarterly")
    return [grown("Current value", currentValue), maturity];
  const payout = payoutKindLabel(payoutKind);
  if (maturityOf(deposit, moment) !== "matured")
    return [grown(payout, periodicPayoutAmount, false), maturity];
  const look = together(insuranceListMetricTextSx, sx, { color: "error.dark" });
  return [{ label: payout, value: <Typography sx={look}>Matured</Typography> }, maturity];
}

export function rdFigures(deposit: RecurringDeposit, moment: Date, sx?: SxProps<Theme>): Figure[] {
  const figures = getRdCardMetrics(deposit, moment);
  const { installmentsPaid, installmentsTotal } = figures;
  return [
    {
      label: "Current value",
      value: (
        <GrownAmount
          label="Current value"
          amount={figures.currentValue}
          principal={figures.totalDeposited}
          footer={
            installmentsTotal === null
              ? undefined
              : `${installmentsPaid} of ${installmentsTotal} installments`
          }
          sx={sx}
        />
      ),
    },
    {
      label: "Maturity amount",
      value: (
        <GrownAmount
          label="Maturity amount"
          amount={figures.maturityAmount}
          principal={figures.principalAtMaturity}
          sx={sx}
        />
      ),
    },
  ];
}
