/** Financial years by month: the deeper a month's colour, the more it stands out. */
import Box from "@mui/material/Box";
import { type Theme, useTheme } from "@mui/material/styles";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import type { RealizedMonth, RealizedYear } from "../../../../common/records/funds";
import { Marks, markOf } from "../../../shell/charts/marks";
import {
  formatCurrencyLong,
  formatCurrencyShort,
  getReturnColor,
} from "../../../shell/formats/money";
import { MinimalistIcon } from "../../../shell/icons";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { Hint } from "../../../shell/records/amount";
import { usePages } from "../../../shell/tables/pages";
import { getColorByAmount, getColorByPercentChange } from "../../../shell/theme/colours";
import { gainScale, isQuiet, isUndetermined, largestRedemption, type RealizedView } from "./heat";
import { MonthCard } from "./month-card";

/**
 * In the order of a financial year, April to March. Each entry is both a column heading and the
 * prefix by which a month's cell is found, so changing a spelling here would leave that column
 * empty.
 */
const MONTHS = ["Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec", "Jan", "Feb", "Mar"];

interface RealizedYearsProps {
  years: readonly RealizedYear[];
  view: RealizedView;
  /** The month whose transactions are listed elsewhere. */
  openMonth?: RealizedMonth;
  onOpenMonth(month: RealizedMonth): void;
}

/**
 * Months with something to show are numbered as marks. Marks reports back a number, which is
 * looked up in the same list that gave each cell its number.
 */
export function RealizedYears({ years, view, openMonth, onOpenMonth }: RealizedYearsProps) {
  const theme = useTheme();
  // Sorted on a copy, since sort works in place and would reorder the caller's array. The years
  // are compared as text, so "2024-25" comes before "2023-24".
  const latestFirst = [...years].sort((a, b) => (a.financialYear < b.financialYear ? 1 : -1));
  const { shown, pager } = usePages(latestFirst, { sizes: [10, 20, 50] });
  // A month's position in this list is its mark. If the first year shown has three months that
  // aren't quiet, they are marks 0 to 2 and the next year starts at 3. Only years on the current
  // page count, so the numbers change with the page.
  const marked = shown.flatMap(({ monthlyBreakdown }) =>
    monthlyBreakdown.filter((month) => !isQuiet(month)),
  );
  // Scaled over all years and not just those shown, so a month keeps its colour when the page is
  // turned.
  const shareOf = gainScale(years);
  const largest = largestRedemption(years);

  const colourOf = (month: RealizedMonth) => {
    if (view === "redemptionAmount")
      return getColorByAmount(month.totalRedemptionValue, largest, theme);
    const gain = month.totalGainLoss;
    // No gain figure and a gain of 0 both stay transparent. The rest go through the shared scale
    // first, which makes months of different years comparable.
    return gain ? getColorByPercentChange(shareOf(gain), theme) : "transparent";
  };

  return (
    <div>
      <Marks
        label="Months with redemptions or dividends"
        panel={(mark) => marked[mark] && <MonthCard month={marked[mark]} />}
        onChoose={(mark) => {
          // May be undefined, as nothing here guarantees that the mark is still in the list. A
          // month without transactions has its card but opens nothing, in keeping with the panel,
          // which would find no such month either.
          const month = marked[mark];
          if (month?.transactions.length) onOpenMonth(month);
        }}
        isAside
      >
        <Box sx={{ maxHeight: 400, overflow: "auto" }}>
          <Table size="small" stickyHeader sx={heatMap}>
            <TableHead>
              <TableRow>
                <TableCell>Financial Year</TableCell>
                {MONTHS.map((name) => (
                  <TableCell key={name} align="center">
                    {name}
                  </TableCell>
                ))}
                <TableCell align="right">{view === "realizedPAndL" ? "P&L" : "Amount"}</TableCell>
              </TableRow>
            </TableHead>
            <TableBody>
              {shown.map((year) => (
                <TableRow key={year.financialYear}>
                  <TableCell component="th" scope="row">
                    {year.financialYear}
                  </TableCell>
                  {MONTHS.map((name) => {
                    // Matched by the start of the name, so "Apr" finds "April". A year may lack
                    // some months; those cells are drawn like quiet ones.
                    const month = year.monthlyBreakdown.find((each) =>
                      each.monthName.startsWith(name),
                    );
                    // The same isQuiet test as for the marked list, on the same objects, so
                    // indexOf finds each month that gets here. If the two tests drifted apart, a
                    // cell could receive the mark -1.
                    return month && !isQuiet(month) ? (
                      <TableCell key={name}>
                        <Month
                          month={month}
                          mark={marked.indexOf(month)}
                          view={view}
                          colour={colourOf(month)}
                          isOpen={month.month === openMonth?.month}
                        />
                      </TableCell>
                    ) : (
                      <TableCell key={name} className="quiet" />
                    );
                  })}
                  <TableCell align="right">
                    <YearTotal summary={year.summary} view={view} />
                  </TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        </Box>
      </Marks>
      {years.length > 0 && pager}
    </div>
  );
}

interface MonthProps {
  month: RealizedMonth;
  mark: number;
  view: RealizedView;
  colour: string;
  isOpen: boolean;
}

function Month({ month, mark, view, colour, isOpen }: MonthProps) {
  const { isDataHidden } = usePrivacy();
  // Only a gain can be undetermined. The view by amount draws the same month with its swatch, as
  // the redeemed sum is known without the purchase cost.
  const isUnknown = view === "realizedPAndL" && isUndetermined(month);
  const amount = view === "realizedPAndL" ? month.totalGainLoss : month.totalRedemptionValue;
  // Masked before it goes into the label, so hidden amounts aren't read out by a screen reader.
  const figure = isUnknown
    ? "N/A"
    : maskCurrencyForDisplay(formatCurrencyShort(amount ?? 0), isDataHidden);
  // The pressed state is more than a hint for assistive technology: the styles in heatMap use it
  // to outline and enlarge the open month.
  return (
    <Box
      {...markOf(mark, `${month.monthName}: ${figure}`)}
      aria-pressed={isOpen}
      sx={{ display: "grid", placeItems: "center", height: 28 }}
    >
      {isUnknown ? (
        <Box component="span" sx={{ display: "flex", color: "warning.main" }}>
          <MinimalistIcon name="alert-triangle" size="sm-xs" />
        </Box>
      ) : (
        <Box className="swatch" sx={{ backgroundColor: colour }} />
      )}
    </Box>
  );
}

/**
 * Zero leaves the cell blank and null reads "N/A", so a year without a result can be told from one
 * whose result is unknown.
 */
function YearTotal({ summary, view }: { summary: RealizedYear["summary"]; view: RealizedView }) {
  const { isDataHidden } = usePrivacy();
  const isGain = view === "realizedPAndL";
  const total = isGain ? summary.totalGainLoss : summary.totalRedemptionValue;
  // Strictly zero, so that null goes on to the next test. A check for falsy values would blank the
  // unknown years too.
  if (total === 0) return null;
  if (total === null)
    return (
      <Hint text="P&L cannot be determined - partial statement">
        <Box component="span" sx={{ color: "text.secondary" }}>
          N/A
        </Box>
      </Hint>
    );
  return (
    <Hint text={`${isGain ? "Realized P&L" : "Amount"}: ${formatCurrencyLong(total)}`}>
      <Box component="span" sx={{ color: isGain ? getReturnColor(total) : "info.dark" }}>
        {maskCurrencyForDisplay(formatCurrencyShort(total), isDataHidden)}
      </Box>
    </Hint>
  );
}

/**
 * The class names and the data-mark attribute tie these rules to the cells above. With a fixed
 * layout at the minimum width of 600, the outer columns take 110 and 90, which leaves 400 for
 * twelve months, about 33 pixels each.
 */
const heatMap = ({ palette, custom }: Theme) => ({
  minWidth: 600,
  fontVariantNumeric: "tabular-nums",
  tableLayout: "fixed",
  "& th, & td": { whiteSpace: "nowrap", px: 0 },
  "& th:first-of-type": { width: 110 },
  "& tr > :last-child": { width: 90 },
  // Apart from each other, as if each month were a tile.
  "& td:not(:last-child)": { p: 0, border: `1px solid ${palette.background.paper}` },
  "& .quiet": { backgroundColor: custom.config.colors.background.tertiary },
  "& [data-mark]": { transition: "transform 0.15s", borderRadius: custom.borderRadius.sm },
  "& .swatch": {
    width: "calc(100% - 6px)",
    height: "calc(100% - 6px)",
    borderRadius: custom.borderRadius.sm,
    forcedColorAdjust: "none",
    transition: "transform 0.15s, opacity 0.15s",
  },
  "& [data-mark]:is(:hover, :focus-visible, [aria-pressed=true])": {
    transform: "scale(1.05)",
    "& .swatch": { transform: "scale(1.1)", opacity: 0.8 },
  },
  "& [data-mark]:is(:focus-visible, [aria-pressed=true])": {
    outline: `2px solid ${palette.primary.main}`,
  },
});
