/** What the family has in banks, what it earns, and what needs a decision. */
import Typography from "@mui/material/Typography";
import {
  computeDepositsPageSummary,
  type DepositsPageSummary,
  FD_MATURING_SOON_DAYS,
} from "../../../common/deposit-interest/stored-deposits";
import { counted } from "../../../common/text";
import { formatCurrencyLong, formatCurrencyShort } from "../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { Amount, Hint } from "../../shell/records/amount";
import { insuranceSummaryMetricValueSx } from "../../shell/records/look";
import type { SummaryProps } from "../../shell/records/record-page";
import { SummaryTile, SummaryTiles, TileValue } from "../../shell/records/summary-tile";
import type { DepositRows } from "./deposit-page";
import { fdPositiveGainColor, GrownAmount } from "./grown-amount";

/**
 * Each of the three lists may be missing on its own, and a missing one blanks only the tiles that
 * depend on it.
 */
export function DepositsSummaryTiles({ shown, isLoading, moment }: SummaryProps<DepositRows>) {
  const { savings, fd, rd } = shown;
  // Missing lists go in as empty ones, so the summary can be computed in any case; the tiles below
  // then hide the figures that would be incomplete. `maturing` collects what the other tiles don't
  // use, and is spread into `NeedsAttention`.
  const { savingsBalance, depositValue, monthlyIncome, ...maturing } = computeDepositsPageSummary(
    savings?.map(({ account }) => account) ?? [],
    fd?.map(({ deposit }) => deposit) ?? [],
    rd?.map(({ deposit }) => deposit) ?? [],
    moment,
  );
  // A sum without one of its lists would be a wrong one.
  const unknown = <TileValue>—</TileValue>;
  // The bank balance needs the savings list, the monthly income only `fd`, and the other two tiles
  // both `fd` and `rd`. If just `rd` is missing, the balance and the income still show, while the
  // deposits and the attention tile show a dash.
  return (
    <SummaryTiles>
      <SummaryTile
        label="Bank balance"
        isLoading={isLoading}
        value={savings ? <Total label="Bank balance" value={savingsBalance.total} /> : unknown}
        caption={savings && `From ${counted(savingsBalance.accountCount, "account")}`}
      />
      <SummaryTile
        label="Deposits"
        lines={2}
        isLoading={isLoading}
        value={
          fd && rd ? (
            <GrownAmount
              label="Deposits"
              amount={depositValue.total}
              principal={depositValue.principalToDate}
              deposits={depositValue.depositCount}
              sx={insuranceSummaryMetricValueSx}
            />
          ) : (
            unknown
          )
        }
        caption={fd && rd && `From ${counted(depositValue.depositCount, "deposit")}`}
      />
      <SummaryTile
        label="Monthly income"
        isLoading={isLoading}
        value={
          fd ? (
            <Total
              label="Estimated monthly income from active payout FDs"
              value={monthlyIncome.total}
            />
          ) : (
            unknown
          )
        }
        caption={fd && incomeCaption(monthlyIncome)}
      />
      {fd && rd ? (
        <NeedsAttention {...maturing} isLoading={isLoading} />
      ) : (
        <SummaryTile label="Needs attention" isLoading={isLoading} value={unknown} />
      )}
    </SummaryTiles>
  );
}

/**
 * The gain colour comes last in the array and so wins over a colour in the shared look. For zero
 * or less it adds nothing, and the shared look stays.
 */
function Total({ label, value }: { label: string; value: number }) {
  return (
    <Amount
      label={label}
      value={value}
      sx={[insuranceSummaryMetricValueSx, fdPositiveGainColor(value)]}
    />
  );
}

/**
 * Tells apart why there is no income. With 2 of 3 payout deposits active the caption counts 2,
 * with 0 of 3 it says that none is active, and with 0 of 0 that there are no payout deposits at
 * all.
 */
function incomeCaption(income: DepositsPageSummary["monthlyIncome"]): string {
  const { activePayoutDepositCount, payoutDepositCount } = income;
  if (activePayoutDepositCount > 0)
    return `From ${counted(activePayoutDepositCount, "active deposit")}`;
  return payoutDepositCount > 0 ? "No active deposits" : "No payout deposits";
}

type NeedsAttentionProps = Pick<DepositsPageSummary, "maturingSoon" | "matured"> & {
  isLoading: boolean;
};

function NeedsAttention({ maturingSoon, matured, isLoading }: NeedsAttentionProps) {
  const { isDataHidden } = usePrivacy();
  // Adds the two groups as they are, so the total relies on no deposit being in both.
  const count = maturingSoon.count + matured.count;
  // The order here is the order in the hint and in the caption. `called` is the wording for the
  // hint; `state` is the wording for the caption and also the key of its line, so it must differ
  // between the two.
  const lines = [
    { ...maturingSoon, called: "Maturing soon", state: "maturing soon", color: "warning.dark" },
    { ...matured, called: "Matured", state: "matured", color: "error.dark" },
  ];
  // Returns before the lines are used, so everything below can rely on at least one group having
  // deposits; the colour and the caption would otherwise come out empty.
  if (count === 0) {
    return (
      <SummaryTile
        label="Needs attention"
        isLoading={isLoading}
        value={
          <Hint text="Nothing needs attention">
            <TileValue sx={{ color: "success.dark" }}>All clear</TileValue>
          </Hint>
        }
        caption={`Nothing maturing in the next ${FD_MATURING_SOON_DAYS} days`}
      />
    );
  }
  // Names both groups even at zero, but gives an amount only for a group that has deposits. With 2
  // maturing and none matured it reads "Needs attention: 2 · Maturing soon: 2", then the maturity
  // amount, then "Matured: 0".
  const hint = [
    `Needs attention: ${count}`,
    ...lines.flatMap((line) => [
      `${line.called}: ${line.count}`,
      ...(line.count > 0
        ? [`Maturity amount: ${formatCurrencyLong(line.maturityAmountTotal)}`]
        : []),
    ]),
  ].join(" · ");
  // The caption has one line for each group that isn't empty. Hiding data masks the amounts in it,
  // while the numbers of deposits stay visible.
  return (
    <SummaryTile
      label="Needs attention"
      isLoading={isLoading}
      value={
        <Hint text={hint}>
          <TileValue sx={{ color: lines.find((line) => line.count > 0)?.color }}>{count}</TileValue>
        </Hint>
      }
      caption={lines
        .filter((line) => line.count > 0)
        .map(({ state, color, count, maturityAmountTotal }) => (
          <Typography key={state} variant="caption" component="div" sx={{ color }}>
            {counted(count, "deposit")} {state} ·{" "}
            {maskCurrencyForDisplay(formatCurrencyShort(maturityAmountTotal), isDataHidden)}
          </Typography>
        ))}
    />
  );
}
