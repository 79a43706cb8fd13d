/** The figures of what is held, as the summary, the cards of groups and a folio's details show them. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { Children, type ReactNode } from "react";
import type { MutualFundPortfolioSummary, UnrealizedGains } from "../../../common/records/funds";
import { DayChangeLine } from "../../shell/charts/day-change";
import { formatCurrencyLong, formatCurrencyShort } from "../../shell/formats/money";
import { MinimalistIcon } from "../../shell/icons";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { Hint } from "../../shell/records/amount";
import {
  buildXirrTooltip,
  formatPercent,
  getLabelText,
  getTooltipText,
  knownXirr,
  type PERFORMANCE_LABELS,
} from "../performance-texts";

type MetricKey = keyof (typeof PERFORMANCE_LABELS)["currentHoldings"];

/** What takes the place of a figure's usual name. */
export type MetricLabels = Partial<Record<MetricKey, string>>;

interface HoldingsMetricsProps {
  /** Amounts that are missing count as 0. */
  figures: Pick<MutualFundPortfolioSummary, "dayChange" | "xirr" | "xirrMeta"> & {
    unrealized?: Partial<UnrealizedGains>;
  };
  /** "large" for the summary of everything, "small" for one of many, "compact" in the first run. */
  size: MetricSize;
  /** Amounts in full in place of short ones. */
  inFull?: boolean;
  /** A yearly return of 0 is neither a gain nor a loss. */
  isZeroXirrNeutral?: boolean;
  labels?: MetricLabels;
  /** Offered beside the yearly return. */
  onViewRealized?(): void;
}

export function HoldingsMetrics(props: HoldingsMetricsProps) {
  const { figures, size, inFull, isZeroXirrNeutral, labels, onViewRealized } = props;
  const { unrealized = {}, dayChange, xirrMeta } = figures;
  const xirr = knownXirr(figures);
  const {
    currentMarketValue = 0,
    totalInvestedValue = 0,
    totalGainLoss = 0,
    totalGainLossPercentage = 0,
  } = unrealized;
  const texts = (key: MetricKey) => ({
    size,
    label: labels?.[key] ?? getLabelText("currentHoldings", key),
    tooltip: getTooltipText("currentHoldings", key),
  });
  return (
    <MetricGrid size={size}>
      <AmountMetric {...texts("marketValue")} amount={currentMarketValue} inFull={inFull}>
        <DayChangeLine dayChange={dayChange} />
      </AmountMetric>
      <AmountMetric {...texts("totalInvested")} amount={totalInvestedValue} inFull={inFull} />
      <AmountMetric
        {...texts("gainLoss")}
        amount={totalGainLoss}
        inFull={inFull}
        color={gainColor(totalGainLoss)}
      />
      <PercentMetric {...texts("absoluteReturn")} percent={totalGainLossPercentage} />
      <Metric
        {...texts("returnXirr")}
        value={xirr === null ? "N/A" : formatPercent(xirr)}
        tooltip={buildXirrTooltip(xirr, xirrMeta)}
        color={xirr === null || (xirr === 0 && isZeroXirrNeutral) ? undefined : gainColor(xirr)}
        isPartial={xirrMeta?.hasAnyFolioWithOpeningBalance}
        action={onViewRealized && <RealizedButton onClick={onViewRealized} />}
      />
    </MetricGrid>
  );
}

function RealizedButton({ onClick }: { onClick(): void }) {
  return (
    <Tooltip title="View Redemptions P&L">
      <IconButton size="small" onClick={onClick} sx={{ p: 0.625, my: -0.625 }}>
        <MinimalistIcon name="external-link" size="sm-xs" />
      </IconButton>
    </Tooltip>
  );
}

/** Nothing lost counts as a gain. */
export function gainColor(value: number): "success.dark" | "error.dark" {
  return value >= 0 ? "success.dark" : "error.dark";
}

type MetricSize = "large" | "compact" | "small";

interface MetricProps {
  size: MetricSize;
  label: string;
  value: string;
  /** The words under the pointer. */
  tooltip: string;
  color?: string;
  /** A triangle warns that the figure covers only a part. */
  isPartial?: boolean;
  /** Beside the label. */
  action?: ReactNode;
  /** Below the value. */
  children?: ReactNode;
}

export function Metric(props: MetricProps) {
  const { size, label, value, tooltip, color, isPartial, action, children } = props;
  return (
    <Box role="group" aria-label={label} sx={{ minWidth: 0 }}>
      <Typography
        component="div"
        sx={{ display: "flex", alignItems: "center", gap: 0.5, ...labelLook }}
      >
        {label}
        {action}
      </Typography>
      <Box sx={{ display: "flex", alignItems: "center", gap: 0.5 }}>
        <Hint text={tooltip}>
          <Typography component="span" sx={[valueLook, VALUE_SIZES[size], { color }]}>
            {value}
          </Typography>
        </Hint>
        {isPartial && (
          <Box component="span" sx={{ display: "flex", color: "warning.main" }}>
            <MinimalistIcon name="alert-triangle" size="xs" />
          </Box>
        )}
      </Box>
      {children}
    </Box>
  );
}

interface AmountMetricProps extends Omit<MetricProps, "value"> {
  amount: number;
  inFull?: boolean;
}

/** The tooltip says what the amount is, and tells it in full. */
export function AmountMetric({ amount, inFull, tooltip, ...metric }: AmountMetricProps) {
  const { isDataHidden } = usePrivacy();
  const long = formatCurrencyLong(amount);
  return (
    <Metric
      {...metric}
      value={maskCurrencyForDisplay(inFull ? long : formatCurrencyShort(amount), isDataHidden)}
      tooltip={`${tooltip}: ${long}`}
    />
  );
}

interface PercentMetricProps extends Omit<MetricProps, "value" | "color"> {
  percent: number;
}

export function PercentMetric({ percent, tooltip, ...metric }: PercentMetricProps) {
  const value = formatPercent(percent);
  return (
    <Metric {...metric} value={value} tooltip={`${tooltip}: ${value}`} color={gainColor(percent)} />
  );
}

interface MetricGridProps {
  size?: MetricSize;
  /** Pixels of one figure. */
  minWidth?: number;
  children: ReactNode;
}

/** In one line, or in two even ones: no figure stands alone on its line. */
export function MetricGrid({ size, minWidth = 120, children }: MetricGridProps) {
  const gap = size === "compact" ? 4 : 16;
  const count = Children.count(children);
  const half = Math.ceil(count / 2);
  const roomFor = (columns: number) => columns * minWidth + (columns - 1) * gap;
  return (
    <Box sx={{ containerType: "inline-size" }}>
      <Box
        sx={{
          display: "grid",
          gap: `${gap}px`,
          gridTemplateColumns: `repeat(auto-fit, minmax(${minWidth}px, 1fr))`,
          [`@container (min-width: ${roomFor(half)}px) and (max-width: ${roomFor(count) - 0.1}px)`]:
            { gridTemplateColumns: `repeat(${half}, 1fr)` },
        }}
      >
        {children}
      </Box>
    </Box>
  );
}

const labelLook = { fontSize: "0.875rem", color: "text.secondary" };

const valueLook = ({ palette }: Theme) => ({
  fontVariantNumeric: "tabular-nums",
  color: palette.text.primary,
});

const VALUE_SIZES = {
  large: { fontSize: "1.25rem", fontWeight: 700 },
  compact: { fontSize: "body1.fontSize", fontWeight: 600 },
  small: { fontSize: "0.875rem", fontWeight: 600 },
};
