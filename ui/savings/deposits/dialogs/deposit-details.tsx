/** A deposit to read, from top to bottom like a bank's receipt: where it is, its terms, what it brings. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import { formatTenureLabel, isValidTenure } from "../../../../common/deposit-interest/tenure";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { insuranceProfileNames } from "../../../shell/people/read-only-members";
import {
  DetailRow,
  InsuranceDetailCurrency,
  InsuranceDetailIdentifier,
  InsuranceDetailValue,
  InsuranceFieldRow,
} from "../../../shell/records/details";
import type { InputProps } from "../../../shell/records/record-form";
import { displayOrDash, fmtIsoDate, linkedMembers } from "../../../shell/records/values";
import { institutionLabel, maturityOf, payoutKindLabel } from "../card-figures";
import { maturityColors } from "../deposit-cards";
import type { DepositKind } from "./deposit-form";
import { type AnyDeposit, type DepositDraft, isAtBankAccount, tenureOf } from "./deposit-terms";
import { ACCOUNTS_UNREAD, type BankAccounts, linkedAccount } from "./institution-field";

interface DepositDetailsProps extends Omit<InputProps<DepositDraft>, "change"> {
  kind: DepositKind;
  accounts: BankAccounts;
  /** The draft as it would be stored. */
  deposit: AnyDeposit;
}

export function DepositDetails(props: DepositDetailsProps) {
  const { kind, accounts, deposit, draft, profiles } = props;
  const linked = linkedAccount(accounts, draft);
  const isUnread = accounts === null && isAtBankAccount(draft);
  const investors = linked ? linkedMembers(linked.links, "holder") : draft.investors;
  const amount = deposit[kind.amount];
  const tenure = tenureOf(draft);
  const moment = new Date();
  return (
    <>
      <InsuranceFieldRow>
        <DetailRow label="Display name">{displayOrDash(draft.display_name)}</DetailRow>
        <DetailRow label="Bank or institution">
          {isUnread ? ACCOUNTS_UNREAD : institutionLabel(deposit, linked?.account)}
        </DetailRow>
      </InsuranceFieldRow>
      <InsuranceFieldRow>
        <InsuranceDetailValue
          label={kind.number.label}
          value={<InsuranceDetailIdentifier>{draft[kind.number.column]}</InsuranceDetailIdentifier>}
        />
        <InsuranceDetailValue
          label={kind.amountShort ?? kind.amountLabel}
          value={
            <InsuranceDetailCurrency>
              {amount === null ? "—" : formatCurrencyShort(amount)}
            </InsuranceDetailCurrency>
          }
        />
      </InsuranceFieldRow>
      <InsuranceFieldRow>
        <DetailRow label={kind.startLabel}>{fmtIsoDate(draft[kind.start])}</DetailRow>
        <DetailRow label="Interest rate">
          {deposit.interest_rate === null ? "—" : `${deposit.interest_rate}%`}
        </DetailRow>
      </InsuranceFieldRow>
      <InsuranceFieldRow>
        <DetailRow label="Tenure">
          {isValidTenure(tenure) ? formatTenureLabel(tenure) : "—"}
        </DetailRow>
        <DetailRow
          label="Maturity date"
          sx={{ color: maturityColors[maturityOf(deposit, moment)] }}
        >
          {fmtIsoDate(draft.maturity_date)}
        </DetailRow>
      </InsuranceFieldRow>
      {deposit.interest_payout && (
        <DetailRow label="Interest payout">{payoutKindLabel(deposit.interest_payout)}</DetailRow>
      )}
      <Box sx={outcome}>
        <InsuranceFieldRow>
          {kind.figures(deposit, moment, { fontSize: "1.125rem" }).map((figure) => (
            <InsuranceDetailValue key={figure.label} {...figure} />
          ))}
        </InsuranceFieldRow>
      </Box>
      <DetailRow label="Investors">
        {isUnread ? ACCOUNTS_UNREAD : insuranceProfileNames(profiles, investors)}
      </DetailRow>
    </>
  );
}

/** Set off from what leads to it. */
const outcome = ({ palette }: Theme) => ({
  py: 2,
  borderBlock: `1px dashed ${palette.divider}`,
});
