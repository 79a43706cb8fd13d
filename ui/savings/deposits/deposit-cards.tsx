/** The cards of bank accounts, fixed deposits and recurring deposits. */
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import {
  daysUntilFdMaturity,
  parseFdPayout,
} from "../../../common/deposit-interest/stored-deposits";
import { positiveAmount } from "../../../common/money";
import type { FixedDeposit, RecurringDeposit } from "../../../common/records/deposits";
import type { EntityLink } from "../../../common/records/household";
import { counted } from "../../../common/text";
import { formatCurrencyLong, formatCurrencyShort } from "../../shell/formats/money";
import { PeopleCoveredRow } from "../../shell/people/covered-people";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { InlineSensitiveIdentifier } from "../../shell/privacy/sensitive-data";
import { Amount, Hint } from "../../shell/records/amount";
import { MetricCell } from "../../shell/records/details";
import { insuranceListMetricTextSx } from "../../shell/records/look";
import { CardMetrics, RecordCard, StatusChip } from "../../shell/records/record-card";
import type { CardProps } from "../../shell/records/record-page";
import { fmtIsoDate, linkedMembers } from "../../shell/records/values";
import {
  formatSavingsAccountTypeLabel,
  institutionLabel,
  type Maturity,
  maturityOf,
  payoutKindLabel,
  rateLabel,
} from "./card-figures";
import { type Figure, fdFigures, rdFigures } from "./deposit-figures";
import type { DepositRows } from "./deposit-page";
import { fdPositiveGainColor } from "./grown-amount";

export function SavingsAccountCard(props: CardProps<DepositRows, "savings">) {
  const { row, profilesById, actions } = props;
  const { account, links } = row;
  const type = formatSavingsAccountTypeLabel(account.account_type);
  const holders = linkedMembers(links, "holder");
  const number = account.account_number?.trim();
  const balance = account.current_balance ?? 0;
  return (
    <RecordCard
      name={account.display_name}
      meta={[account.bank_name?.trim(), type].filter(Boolean).join(" · ")}
      status={["Savings", "Current"].includes(type) && <StatusChip label={type} color="success" />}
      actions={actions}
    >
      <CardMetrics shares="1.4fr 1.4fr 0.8fr">
        <MetricCell
          label="Current balance"
          value={
            <Amount label="Current balance" value={balance} sx={fdPositiveGainColor(balance)} />
          }
        />
        <MetricCell
          label="Account number"
          value={
            <Typography sx={insuranceListMetricTextSx}>
              {number ? <InlineSensitiveIdentifier value={number} /> : "—"}
            </Typography>
          }
        />
      </CardMetrics>
      {holders.length > 0 && (
        <PeopleCoveredRow
          label="Account holders"
          profileIds={holders}
          profilesById={profilesById}
        />
      )}
    </RecordCard>
  );
}

export function FixedDepositCard(props: CardProps<DepositRows, "fd">) {
  const { row, moment } = props;
  const { deposit } = row;
  const payout = payoutKindLabel(parseFdPayout(deposit.interest_payout));
  return (
    <DepositCard
      {...props}
      {...row}
      details={[rateLabel(deposit), payout].filter(Boolean).join(" · ")}
      figures={fdFigures(deposit, moment)}
    />
  );
}

export function RecurringDepositCard(props: CardProps<DepositRows, "rd">) {
  const { row, moment } = props;
  const { deposit } = row;
  const installment = positiveAmount(deposit.monthly_installment);
  const rate = rateLabel(deposit);
  return (
    <DepositCard
      {...props}
      {...row}
      details={
        <>
          {installment !== null && <Installment amount={installment} />}
          {installment !== null && rate && " · "}
          {rate}
        </>
      }
      figures={rdFigures(deposit, moment)}
    />
  );
}

type DepositCardProps = Pick<
  CardProps<DepositRows, keyof DepositRows>,
  "lists" | "profilesById" | "moment" | "actions"
> & {
  deposit: FixedDeposit | RecurringDeposit;
  links: EntityLink[];
  details: ReactNode;
  figures: readonly Figure[];
};

/** What both kinds of deposits have in common. */
function DepositCard(props: DepositCardProps) {
  const { deposit, links, lists, profilesById, moment, actions, details, figures } = props;
  const atAccount = lists.savings?.find(({ account }) => account.id === deposit.savings_account_id);
  const investors = atAccount
    ? linkedMembers(atAccount.links, "holder")
    : linkedMembers(links, "investor");
  const maturity = maturityOf(deposit, moment);
  return (
    <RecordCard
      name={deposit.display_name}
      meta={institutionLabel(deposit, atAccount?.account)}
      details={details}
      status={STATUSES[maturity](daysUntilFdMaturity(deposit, moment))}
      needsAttention={maturity === "soon"}
      actions={actions}
    >
      <CardMetrics shares="1.4fr 1.4fr 0.8fr">
        {figures.map((figure) => (
          <MetricCell key={figure.label} {...figure} />
        ))}
        <MetricCell
          label="Maturity date"
          value={
            <Typography sx={[insuranceListMetricTextSx, { color: maturityColors[maturity] }]}>
              {fmtIsoDate(deposit.maturity_date?.trim() ?? "")}
            </Typography>
          }
        />
      </CardMetrics>
      {investors.length > 0 && (
        <PeopleCoveredRow label="Investors" profileIds={investors} profilesById={profilesById} />
      )}
    </RecordCard>
  );
}

const active = () => <StatusChip label="Active" color="success" />;

const STATUSES: Record<Maturity, (days: number | null) => ReactNode> = {
  matured: () => <StatusChip label="Matured" color="error" />,
  soon: (days) => (
    <Typography sx={[insuranceListMetricTextSx, { color: maturityColors.soon }]}>
      {days ? `Matures in ${counted(days, "day")}` : "Matures today"}
    </Typography>
  ),
  later: active,
  unknown: active,
};

export const maturityColors: Record<Maturity, string> = {
  matured: "error.dark",
  soon: "warning.dark",
  later: "success.dark",
  unknown: "text.secondary",
};

function Installment({ amount }: { amount: number }) {
  const { isDataHidden } = usePrivacy();
  return (
    <Hint text={`Monthly installment: ${formatCurrencyLong(amount)}`}>
      {maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden)} / month
    </Hint>
  );
}
