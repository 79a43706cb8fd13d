/** The dialogs of fixed deposits and of recurring deposits. */
import {
  estimateStoredFd,
  estimateStoredRd,
} from "../../../../common/deposit-interest/stored-deposits";
import { RecordDialog } from "../../../shell/records/record-dialog";
import type { DialogProps } from "../../../shell/records/record-page";
import { payoutKindLabel } from "../card-figures";
import { fdFigures, rdFigures } from "../deposit-figures";
import { fixedDepositService, recurringDepositService } from "../deposit-services";
import { type DepositKind, depositForm } from "./deposit-form";
import type { BankAccounts } from "./institution-field";

export const FIXED: DepositKind = {
  called: "fixed deposit",
  nameExample: "e.g. SBI 1-year FD / Post office TD",
  number: { column: "fd_number", label: "FD number", example: "e.g. FD receipt number" },
  amount: "principal_amount",
  amountLabel: "Principal amount",
  amountShort: "Principal",
  amountExample: "500000",
  start: "investment_date",
  startLabel: "Investment date",
  payouts: (["maturity", "monthly", "quarterly"] as const).map((value) => ({
    value,
    label: payoutKindLabel(value),
  })),
  maturityExample: "545000",
  service: fixedDepositService,
  estimate(deposit, moment) {
    const estimate = estimateStoredFd(deposit, moment);
    if (!estimate) return null;
    const { maturityAmount, totalInterest, periodicPayoutAmount, interestPayout } = estimate;
    const interest =
      periodicPayoutAmount === null
        ? { label: "Total interest", amount: totalInterest }
        : { label: payoutKindLabel(interestPayout), amount: periodicPayoutAmount };
    return { maturityAmount, interest };
  },
  figures: fdFigures,
};

export const RECURRING: DepositKind = {
  called: "recurring deposit",
  nameExample: "e.g. SBI 12-month RD / Post office RD",
  number: { column: "rd_number", label: "RD number", example: "e.g. RD account / receipt number" },
  amount: "monthly_installment",
  amountLabel: "Monthly installment",
  amountExample: "5000",
  start: "start_date",
  startLabel: "Start date",
  maturityExample: "65000",
  service: recurringDepositService,
  estimate(deposit, moment) {
    const estimate = estimateStoredRd(deposit, moment);
    if (!estimate) return null;
    const { maturityAmount, totalInterestAtMaturity: amount } = estimate;
    return { maturityAmount, interest: { label: "Total interest", amount } };
  },
  figures: rdFigures,
};

interface DepositDialogProps extends DialogProps {
  savingsAccounts: BankAccounts;
}

export const AddFixedDepositModal = ({ savingsAccounts, ...props }: DepositDialogProps) => (
  <RecordDialog form={depositForm(FIXED, savingsAccounts)} {...props} />
);

export const AddRecurringDepositModal = ({ savingsAccounts, ...props }: DepositDialogProps) => (
  <RecordDialog form={depositForm(RECURRING, savingsAccounts)} {...props} />
);
