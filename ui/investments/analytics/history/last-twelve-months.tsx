/** How much and how steadily was invested in the last twelve months. */
import Box from "@mui/material/Box";
import { useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { InvestmentHistory } from "../../../../common/records/funds";
import { Panel } from "../../../shell/charts/panel";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { dayIn, periodOf } from "../days";
import { AmountRow, ClickHint, InvestmentHistoryActivityDisclaimer, Legend } from "./chart-parts";
import { consistencyTone, getConsistencyLabel, getConsistencyPercent } from "./consistency";
import { FlowChart } from "./flow-chart";
import { AmountTile, Tiles } from "./tiles";

type TwelveMonths = InvestmentHistory["lastTwelveMonths"];
/**
 * Derived from the shared record by indexing, so a changed field there shows up here as a type
 * error.
 */
type HistoryMonth = TwelveMonths["monthlyBreakdown"][number];

interface LastTwelveMonthsSectionProps {
  data: TwelveMonths;
  onMonthClick(month: HistoryMonth): void;
}

/**
 * The chart is left out when there are no months. That check also protects the column width, which
 * divides by the number of months.
 */
export function InvestmentHistoryLastTwelveMonthsSection(props: LastTwelveMonthsSectionProps) {
  const { data, onMonthClick } = props;
  return (
    <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
      <Typography variant="caption">{periodOf(data.periodStart, data.periodEnd)}</Typography>
      <Tiles minWidth={150}>
        <AmountTile label="Avg monthly investment" amount={data.avgMonthlyInvestment} />
        <AmountTile label="Total invested" amount={data.totalInvested} />
        <AmountTile label="Total redeemed" amount={data.totalRedeemed} />
        <MonthsInvested months={data.monthsWithInvestment} window={data.monthsInWindow} />
      </Tiles>
      {data.monthlyBreakdown.length > 0 && (
        <MonthlyActivityChart months={data.monthlyBreakdown} onMonthClick={onMonthClick} />
      )}
    </Box>
  );
}

/**
 * The percentage drives the figure, the width of the bar and, through the tone, the colours. The
 * caption is worked out from the raw counts instead. The tone must name a palette entry with both
 * a main and a dark shade, because it is put into paths such as "success.dark". In sx a height of
 * 1 means 100%, so the bar fills the track.
 */
function MonthsInvested({ months, window }: { months: number; window: number }) {
  const percent = getConsistencyPercent(months, window);
  const tone = consistencyTone(percent);
  return (
    <Box role="group" aria-label="Months invested" sx={{ minWidth: 0 }}>
      <Typography sx={{ fontSize: "0.875rem", color: "text.secondary" }}>
        Months invested
      </Typography>
      <Box sx={{ display: "flex", alignItems: "baseline", gap: 1 }}>
        <Typography sx={{ fontSize: "1.25rem", fontWeight: 700 }}>
          {months}/{window}
        </Typography>
        <Typography sx={{ fontSize: "0.875rem", fontWeight: 500, color: `${tone}.dark` }}>
          {percent}%
        </Typography>
      </Box>
      <Box sx={track}>
        <Box sx={{ height: 1, width: `${percent}%`, bgcolor: `${tone}.main` }} />
      </Box>
      <Typography variant="caption" sx={{ color: `${tone}.dark` }}>
        {getConsistencyLabel(months, window)}
      </Typography>
    </Box>
  );
}

interface MonthlyActivityChartProps {
  months: readonly HistoryMonth[];
  onMonthClick(month: HistoryMonth): void;
}

/**
 * The columns share the room evenly, rounded down so that together they never exceed it: with 650
 * pixels and 12 months each gets 54, 648 in total. FlowChart answers with a column index, which is
 * used directly as an index into months.
 */
function MonthlyActivityChart({ months, onMonthClick }: MonthlyActivityChartProps) {
  const { success, error } = useTheme().palette;
  const { isDataHidden } = usePrivacy();
  // Formats first and masks afterwards. The spoken names of the columns go through it as well as
  // visible text would, so they follow the privacy setting too.
  const short = (amount: number) =>
    maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden);
  // Keeps the order and length of months, which the index lookups below depend on. Redeemed
  // amounts are passed without a minus sign, since the "below" list already says on which side of
  // zero they belong.
  const columns = months.map(({ monthStart, monthLabel, invested, redeemed }) => ({
    label: monthLabel,
    name: `${dayIn(monthStart, "MMMM yyyy")}, invested ${short(invested)}, redeemed ${short(redeemed)}`,
    above: [{ amount: invested, color: success.main }],
    below: [{ amount: redeemed, color: error.main }],
    hasActivity: invested > 0 || redeemed > 0,
  }));
  return (
    <div>
      <Legend
        entries={[
          { label: "Invested", color: success.main },
          { label: "Redeemed", color: error.main },
        ]}
      />
      <FlowChart
        label="Invested and redeemed by month"
        height={280}
        columns={columns}
        limit={monthlyLimit(months)}
        columnWidth={(room) => Math.floor(room / months.length)}
        panel={(at, canChoose) => {
          // The index comes from columns, which has one entry per month, so the cast holds as long
          // as nothing is filtered out or added there.
          const month = months[at] as HistoryMonth;
          return (
            <Panel title={month.monthLabel}>
              <AmountRow label="Invested:" amount={month.invested} color="success.dark" />
              <AmountRow label="Redeemed:" amount={month.redeemed} color="error.dark" />
              {canChoose && <ClickHint />}
            </Panel>
          );
        }}
        onChoose={(at) => onMonthClick(months[at] as HistoryMonth)}
      />
      <InvestmentHistoryActivityDisclaimer />
    </div>
  );
}

/** Leaves some air above the largest month. */
function monthlyLimit(months: readonly Pick<HistoryMonth, "invested" | "redeemed">[]): number {
  // Invested and redeemed amounts count alike because both sides use the one limit. With 20,000 as
  // the largest amount the limit is 23,000. The 1 keeps it positive when all amounts are zero, and
  // keeps Math.max from returning -Infinity for an empty list.
  return 1.15 * Math.max(1, ...months.flatMap(({ invested, redeemed }) => [invested, redeemed]));
}

/**
 * Hidden overflow cuts the square bar to the rounded ends of the track. Without forcedColorAdjust,
 * a forced-colours mode would replace both backgrounds and the bar could no longer be told from
 * its track.
 */
const track = {
  height: 6,
  my: 0.5,
  borderRadius: 3,
  overflow: "hidden",
  bgcolor: "action.hover",
  forcedColorAdjust: "none",
};
