/** What the selected demat accounts are worth together, and the switch between the ways to see them. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { StockPortfolioSummary } from "../../../common/records/stocks";
import { DayChangeLine } from "../../shell/charts/day-change";
import { formatTimeAgo } from "../../shell/formats/dates";
import { getReturnColor } from "../../shell/formats/money";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { Amount, Hint } from "../../shell/records/amount";
import {
  insuranceSummaryMetricLabelSx,
  insuranceSummaryMetricValueSx,
} from "../../shell/records/look";
import { type Choice, Choices } from "../page/choices";
import type { StockViewType } from "./use-stocks";

/**
 * Sets the total with its day change on the left and the number of holdings on the right. A total
 * of null means that no price is known and gives a dash with a hint, while 0 is a real amount and
 * is printed as one. The groups carry labels so that a screen reader ties each number to its
 * caption.
 */
export function StocksPortfolioSummaryCard({ summary }: { summary: StockPortfolioSummary }) {
  const { totalValue, totalHoldingsCount, lastSyncedAt, dayChange } = summary;
  return (
    <Box sx={[getContentCardSxNoHover, sides]}>
      <Box role="group" aria-label="Total holdings value">
        <Typography sx={insuranceSummaryMetricLabelSx}>Total holdings value</Typography>
        {totalValue === null ? (
          <Hint text="No price data available yet">
            <Typography component="span" sx={[total, { color: "text.secondary" }]}>
              —
            </Typography>
          </Hint>
        ) : (
          <Amount
            label="Total"
            value={totalValue}
            sx={[total, { color: getReturnColor(totalValue) }]}
          />
        )}
        <DayChangeLine dayChange={dayChange} />
        {/* It is only known of accounts that hold something; the others' cards tell it. */}
        {totalHoldingsCount > 0 && (
          <Typography variant="caption" component="p" sx={{ mt: 0.75 }}>
            Last synced: {formatTimeAgo(lastSyncedAt)}
          </Typography>
        )}
      </Box>
      <Box role="group" aria-label="Number of holdings" sx={{ textAlign: "end" }}>
        <Typography sx={insuranceSummaryMetricLabelSx}>Number of holdings</Typography>
        <Typography sx={insuranceSummaryMetricValueSx}>{totalHoldingsCount}</Typography>
      </Box>
    </Box>
  );
}

/**
 * Both style objects stand below the component that uses them, which works because they are read
 * when it renders, after the module has loaded.
 */
const sides = { display: "flex", justifyContent: "space-between", gap: 2, px: 2.5, py: 2 };
/**
 * Shared by the amount and the dash, so the card keeps its height when the first price arrives.
 */
const total = { fontSize: "1.75rem", fontWeight: 600, lineHeight: 1.3 };

/**
 * The type allows just the views that `useStocks` knows, so a misspelt value does not compile. The
 * order here is the order handed to the switch, and `text` is kept shorter than `label`, which
 * says what choosing it does.
 */
const VIEWS: readonly Choice<StockViewType>[] = [
  { value: "Stock", text: "Holdings", icon: "layers", label: "view by holdings" },
  {
    value: "DPAccount",
    text: "Demat Account",
    icon: "landmark",
    label: "view by demat account",
  },
];

/**
 * The parent owns the chosen view; this component keeps no state of its own.
 */
interface StocksViewOptionsProps {
  viewMode: StockViewType;
  onViewModeChange(view: StockViewType): void;
  label?: string;
}

/**
 * A choice goes up through `onViewModeChange` and comes back as `viewMode`. On the stocks page
 * that same state is passed to `useStocks`, so switching also changes which rows are asked for.
 */
export function StocksViewOptions(props: StocksViewOptionsProps) {
  const { viewMode, onViewModeChange, label = "View By" } = props;
  return (
    <Choices
      label={label}
      name="stock view mode"
      color="primary"
      choices={VIEWS}
      chosen={viewMode}
      onChoose={onViewModeChange}
      minWidth={84}
    />
  );
}
