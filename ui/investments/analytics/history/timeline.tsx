/** What was invested and redeemed in every financial year, and what is left of it today. */
import Box from "@mui/material/Box";
import { useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { InvestmentHistory } from "../../../../common/records/funds";
import { Panel } from "../../../shell/charts/panel";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { EmptyState } from "../../../shell/page/empty-state";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { MissingFolios } from "../../funds/missing-folios";
import { dayIn, periodOf } from "../days";
import { AmountRow, ClickHint, InvestmentHistoryActivityDisclaimer, Legend } from "./chart-parts";
import { FlowChart, type FlowColumn } from "./flow-chart";
import { AmountTile, Tiles } from "./tiles";

/**
 * The record allows null here. The page checks for that before rendering the chart, so everything
 * below can rely on a timeline.
 */
type Timeline = NonNullable<InvestmentHistory["netInvestmentTimeline"]>;
type HistoryYear = Timeline["fyPoints"][number];

const CHART_HEIGHT_PX = 360;
/**
 * Sets the column width, not the number of columns. With 800 pixels of room each column is 80
 * wide, so 14 years and "Today" need 1,200, more than the room.
 */
const DEFAULT_VISIBLE_COLUMNS = 10;

interface TimelineChartProps {
  timeline: Timeline;
  onFyClick(year: HistoryYear): void;
}

/**
 * One column per financial year is followed by a column for today. The missing folios and the
 * heading appear even when there is nothing to chart. The tiles need a positive net investment or
 * market value today, so they drop out when only past years have amounts.
 */
export function InvestmentHistoryTimelineChart({ timeline, onFyClick }: TimelineChartProps) {
  const { navAsOf, fyPoints, today } = timeline;
  const { success, error, info } = useTheme().palette;
  const { isDataHidden } = usePrivacy();
  const short = (amount: number) =>
    maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden);
  const gain = gainOf(today);
  // The lighter green keeps a gain apart from the invested amounts, which use success.main in the
  // same chart and legend.
  const gainColor = today.isGain ? success.light : error.main;

  // Years stay in the order of fyPoints, because the panel and the click handler look a year up by
  // its column index. total carries the cumulative net investment, the figure the legend shows as
  // a line.
  const years = fyPoints.map(
    ({ fyLabel, invested, redeemed, netInvestment }): FlowColumn => ({
      label: fyLabel,
      name: `${fyLabel}, invested ${short(invested)}, redeemed ${short(redeemed)}`,
      above: [{ amount: invested, color: success.main }],
      below: [{ amount: redeemed, color: error.main }],
      hasActivity: invested > 0 || redeemed > 0,
      total: netInvestment,
    }),
  );
  // The lower block is the smaller of net investment and market value, and the gain or loss is
  // stacked on it. With 100 invested and a value of 130 that is 100 plus 30, reaching the value.
  // With a value of 80 it is 80 plus a loss of 20, reaching the investment. No year stands behind
  // this column, hence no activity.
  const todaysColumn: FlowColumn = {
    label: "Today",
    name: `Today, market value ${short(today.currentMarketValue)}, ${gain.label} ${short(gain.amount)}`,
    above: [
      { amount: Math.min(today.netInvestment, today.currentMarketValue), color: info.main },
      { amount: gain.amount, color: gainColor },
    ],
    below: [],
    hasActivity: false,
    total: today.netInvestment,
  };

  return (
    <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
      <MissingFolios failedFolios={timeline.failedFolios} />
      <div>
        <Typography variant="h5" component="h3">
          Net investment over time
        </Typography>
        <Typography variant="caption">
          Today’s market value based on latest available NAV{navAsOf && ` (${dayIn(navAsOf)})`}
        </Typography>
      </div>
      {hasNothingToChart(timeline) ? (
        <EmptyState headline="Not enough history to chart net investment yet." />
      ) : (
        <>
          <div>
            <Legend
              entries={[
                { label: "Invested", color: success.main },
                { label: "Redeemed", color: error.main },
                { label: "Cumulative net investment", color: info.main, isLine: true },
                { label: gain.label, color: gainColor },
              ]}
            />
            <FlowChart
              label="Invested, redeemed and net investment by financial year"
              height={CHART_HEIGHT_PX}
              columns={[...years, todaysColumn]}
              limit={computeYLimit(timeline)}
              columnWidth={(room) => Math.floor(room / DEFAULT_VISIBLE_COLUMNS)}
              lineColor={info.main}
              panel={(at, canChoose) => {
                // Today's column comes last, one past the end of fyPoints, so a missing year means
                // today. With five years, indexes 0 to 4 find a year and 5 finds none. Putting
                // another column before the years would shift this lookup.
                const year = fyPoints[at];
                return year ? (
                  <YearPanel year={year} canChoose={canChoose} />
                ) : (
                  <TodayPanel today={today} />
                );
              }}
              onChoose={(at) => onFyClick(fyPoints[at] as HistoryYear)}
            />
          </div>
          {(today.netInvestment > 0 || today.currentMarketValue > 0) && (
            <Tiles minWidth={140}>
              <AmountTile label="Cumulative net investment" amount={today.netInvestment} />
              <AmountTile label="Market value" amount={today.currentMarketValue} />
              <AmountTile {...gain} />
            </Tiles>
          )}
          <InvestmentHistoryActivityDisclaimer />
        </>
      )}
    </Box>
  );
}

/**
 * The minus before the redeemed amount is dropped at zero, so that no "-0" appears.
 */
function YearPanel({ year, canChoose }: { year: HistoryYear; canChoose: boolean }) {
  const { fyLabel, fyStartDate, fyEndDate, invested, redeemed, netInvestment } = year;
  return (
    <Panel title={fyLabel} maxWidth={360}>
      <Typography variant="caption">{periodOf(fyStartDate, fyEndDate, "d MMM yyyy")}</Typography>
      <AmountRow label="Invested:" amount={invested} color="success.dark" />
      <AmountRow
        label="Redeemed:"
        amount={redeemed}
        sign={redeemed > 0 ? "-" : ""}
        color="error.dark"
      />
      <AmountRow label="Cumulative net investment:" amount={netInvestment} color="info.dark" />
      {canChoose && <ClickHint />}
    </Panel>
  );
}

/**
 * The label is taken out of the gain to add a colon to it. The remaining amount, sign and colour
 * are spread into the row as they are.
 */
function TodayPanel({ today }: Pick<Timeline, "today">) {
  const { label, ...gain } = gainOf(today);
  return (
    <Panel title="Today" maxWidth={360}>
      <AmountRow
        label="Cumulative net investment:"
        amount={today.netInvestment}
        color="info.dark"
      />
      <AmountRow label={`${label}:`} {...gain} />
      <AmountRow label="Market value:" amount={today.currentMarketValue} />
    </Panel>
  );
}

/** Nothing lost counts as a gain. */
function gainOf({ unrealizedGain, isGain }: Timeline["today"]) {
  // The sign travels separately, so the amount is made absolute: -250 with isGain false becomes
  // 250 with "-". The flag from the record decides between gain and loss, not the sign of the
  // number. The const assertions keep "+" and "-" as literal types, which the sign prop of
  // AmountTile demands.
  const amount = Math.abs(unrealizedGain);
  return isGain
    ? ({ label: "Unrealized gain", amount, sign: "+", color: "success.dark" } as const)
    : ({ label: "Unrealized loss", amount, sign: "-", color: "error.dark" } as const);
}

/** Everything that has a place above or below zero. */
function amountsOf({ fyPoints, today }: Timeline): number[] {
  // The emptiness check and the axis limit both read this list, so they judge the same amounts. A
  // new series in the chart has to be added here too, or it may outgrow the axis.
  const ofYears = fyPoints.flatMap((year) => [year.invested, year.redeemed, year.netInvestment]);
  return [...ofYears, today.netInvestment, today.currentMarketValue];
}

/**
 * Negative amounts do not count as something to chart: a net investment of -500 with zeros
 * elsewhere still gives the empty state. One positive amount is enough for a chart.
 */
function hasNothingToChart(timeline: Timeline): boolean {
  return amountsOf(timeline).every((amount) => amount <= 0);
}

function computeYLimit(timeline: Timeline): number {
  // With 50,000 as the largest amount the limit is about 56,000. The 1 keeps the limit positive
  // whatever the amounts are.
  return 1.12 * Math.max(1, ...amountsOf(timeline));
}
