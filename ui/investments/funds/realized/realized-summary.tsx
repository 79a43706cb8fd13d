/** What all redemptions and dividends come to. */
import type { RealizedPAndLResult } from "../../../../common/records/funds";
import { getLabelText, getTooltipText, type PERFORMANCE_LABELS } from "../../performance-texts";
import { AmountMetric, gainColor, Metric, MetricGrid, PercentMetric } from "../metrics";

/**
 * Partial, because the summary is drawn before a result exists as well.
 */
type Summary = Partial<RealizedPAndLResult["summary"]>;

/**
 * Undefined and null mean different things here. A field that is absent falls back to 0, while
 * null says that the figure can't be determined and leads to Unknown.
 */
export function RealizedSummary({ summary = {} }: { summary?: Summary }) {
  // Defaults apply to undefined only, so a null passes through to the checks below. Writing ?? 0
  // here would turn an unknown gain into a zero.
  const { totalInvestedValue = 0, totalGainLoss = 0, totalGainLossPercentage = 0 } = summary;
  const isPartial = summary.isNotApplicable;
  return (
    <MetricGrid minWidth={140}>
      <AmountMetric {...texts("totalRedemptionValue")} amount={summary.totalRedemptionValue ?? 0} />
      {totalInvestedValue === null ? (
        <Unknown of="totalInvested" isPartial={isPartial} />
      ) : (
        <AmountMetric {...texts("totalInvested")} amount={totalInvestedValue} />
      )}
      <AmountMetric {...texts("totalDividends")} amount={summary.totalDividendReceived ?? 0} />
      {totalGainLoss === null ? (
        <Unknown of="realizedGainLoss" isPartial={isPartial} />
      ) : (
        <AmountMetric
          {...texts("realizedGainLoss")}
          amount={totalGainLoss}
          color={gainColor(totalGainLoss)}
        />
      )}
      {totalGainLossPercentage === null ? (
        <Unknown of="realizedReturn" isPartial={isPartial} />
      ) : (
        <PercentMetric {...texts("realizedReturn")} percent={totalGainLossPercentage} />
      )}
    </MetricGrid>
  );
}

type Key = keyof (typeof PERFORMANCE_LABELS)["redemptions"];

/**
 * The label and the tooltip share one key, so a metric can't end up with the explanation of
 * another. The result is spread into whichever metric component draws the figure.
 */
function texts(key: Key) {
  return {
    size: "small" as const,
    label: getLabelText("redemptions", key),
    tooltip: getTooltipText("redemptions", key),
  };
}

function Unknown({ of, isPartial }: { of: Key; isPartial?: boolean }) {
  // The tooltip is taken out because a partial statement adds the reason to it. Size and label
  // pass on unchanged, so the "N/A" tile lines up with its neighbours.
  const { tooltip, ...label } = texts(of);
  return (
    <Metric
      {...label}
      value="N/A"
      tooltip={isPartial ? `${tooltip}: Cannot be determined due to partial statement` : tooltip}
      color="text.secondary"
    />
  );
}
