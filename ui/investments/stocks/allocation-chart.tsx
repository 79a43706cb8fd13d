/** How the shares divide the portfolio: a pie of a few holdings, and tiles for more. */
import { type Theme, useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { memo, useMemo } from "react";
import type { StockHoldingView } from "../../../common/records/stocks";
import { DayChangeTooltipRow } from "../../shell/charts/day-change";
import { Panel, PanelRow } from "../../shell/charts/panel";
import { Pie } from "../../shell/charts/pie";
import { formatShare } from "../../shell/charts/shares";
import { readableShade } from "../../shell/charts/texts";
import { Treemap } from "../../shell/charts/treemap";
import { formatDateDisplay } from "../../shell/formats/dates";
import { formatCurrencyShort, formatIndianNumberShort } from "../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { getIdentifierColors } from "../../shell/theme/colours";
import { CHART_HEIGHT } from "../fund-texts";
import { isPie, type StockCell, stockCells } from "./stock-cells";
import {
  formatDisplayValue,
  formatShares,
  MAX_VISIBLE_CELLS,
  OTHERS_IDENTIFIER,
} from "./stock-values";

interface StockTreemapViewProps {
  /**
   * Neither sorted nor cut by the caller: `stockCells` orders the holdings, leaves out those it
   * can't size and gathers the surplus into one cell.
   */
  data: readonly StockHoldingView[];
  /**
   * Gets the first holding of the chosen cell, never the gathered rest.
   */
  onStockClick?(holding: StockHoldingView): void;
  /** With all that have no cell of their own. */
  onOthersClick?(holdings: readonly StockHoldingView[]): void;
}

/**
 * A cell with all that drawing needs worked out beforehand, so that the chart and its tooltip show
 * the same text and colour.
 */
interface DrawnCell extends StockCell {
  /**
   * Already masked in privacy mode, so whatever draws it can print it as it stands.
   */
  amount: string;
  color: string;
  isRest: boolean;
}

/**
 * Being memoised, it is drawn again only when a prop, the theme or the privacy mode changes. A
 * caller that passes a new array or a new function each time loses that.
 */
export const StockTreemapView = memo((props: StockTreemapViewProps) => {
  const { data, onStockClick, onOthersClick } = props;
  const theme = useTheme();
  const { isDataHidden } = usePrivacy();
  // Privacy mode and theme are dependencies because the masked amount and the colour are stored in
  // the cells; without them, a switch would leave the old ones on screen.
  const cells = useMemo(
    () =>
      stockCells(data).map((cell): DrawnCell => {
        // The rest is known by its reserved identifier and not by its name, which carries a count,
        // such as "Others (25)".
        const isRest = cell.identifier === OTHERS_IDENTIFIER;
        const [holding] = cell.holdings;
        // The rest has no single holding to format, so its summed value is used. A cell of its own
        // is formatted from its holding.
        const amount =
          isRest || !holding ? formatIndianNumberShort(cell.value) : formatDisplayValue(holding);
        return {
          ...cell,
          amount: maskCurrencyForDisplay(amount, isDataHidden),
          color: isRest ? greyOf(theme) : getIdentifierColors(cell.identifier, theme).bright,
          isRest,
        };
      }),
    [data, theme, isDataHidden],
  );
  // Undefined when every drawn holding has its own cell; the note below the tiles is then left
  // out.
  const others = cells.find(({ isRest }) => isRest);
  const chart = {
    label: "Holdings by value",
    height: CHART_HEIGHT,
    panel: (cell: DrawnCell) => <StockTooltip cell={cell} />,
    // The rest hands over all its holdings, any other cell just its one. Both callbacks are
    // optional, and without one a click does nothing.
    onChoose({ holdings, isRest }: DrawnCell) {
      const [holding] = holdings;
      if (isRest) onOthersClick?.(holdings);
      else if (holding) onStockClick?.(holding);
    },
  };
  // Stands below the hooks, since React needs the same hooks on every render. It also covers
  // holdings that are there but have neither value nor shares.
  if (cells.length === 0) return <Typography variant="body2">No stock data available</Typography>;
  // Five cells still make a pie, six make tiles. The number of cells counts, not that of holdings,
  // as some may have been left out.
  if (isPie(cells)) return <Pie {...chart} slices={cells} outerShare={0.7} />;
  return (
    <>
      <Treemap {...chart} tiles={cells} nameLook={NAME_LOOK} amountLook={AMOUNT_LOOK} />
      {others && (
        <Typography variant="caption" component="p" sx={{ mt: 1, textAlign: "center" }}>
          Showing top {MAX_VISIBLE_CELLS} holdings by value · click “{others.name}” to see the rest
        </Typography>
      )}
    </>
  );
});

/**
 * Declared below the component, which works because these are read only on rendering, when the
 * module has been evaluated.
 */
const NAME_LOOK = { fontSize: 11, fontWeight: 600, y: -8 };
const AMOUNT_LOOK = { fontSize: 14, fontWeight: 700, y: 10 };

/** Opaque, so that it can be told which words can be read on it. */
function greyOf({ palette }: Theme): string {
  return palette.mode === "dark" ? palette.grey[600] : palette.grey[400];
}

/**
 * Serves both a single holding and the rest; the rows that make sense for only one of them are
 * conditional.
 */
function StockTooltip({ cell }: { cell: DrawnCell }) {
  const { fullName, amount, color, isRest, percentage, dayChange, holdings } = cell;
  const { isDataHidden } = usePrivacy();
  const theme = useTheme();
  // Leaving it undefined for the rest drops the rows for shares, close price and date together.
  const holding = isRest ? undefined : holdings[0];
  // The loose comparison covers null and undefined alike, while a price of 0 still counts as one.
  // A holding without a price gets its value in the secondary colour.
  const hasPrice = holding?.closePrice != null;
  return (
    <Panel
      title={fullName}
      titleColor={isRest ? "text.secondary" : readableShade(color, theme)}
      maxWidth={280}
    >
      {holding && (
        <PanelRow label="Shares:">
          {maskCurrencyForDisplay(formatShares(holding.totalBalance), isDataHidden)}
        </PanelRow>
      )}
      {holding?.closePrice != null && (
        <PanelRow label="Close price:">{formatCurrencyShort(holding.closePrice)}</PanelRow>
      )}
      {holding?.closeDate && (
        <PanelRow label="As of:">{formatDateDisplay(holding.closeDate)}</PanelRow>
      )}
      <PanelRow
        label={isRest ? "Combined value:" : "Current value:"}
        color={isRest || hasPrice ? undefined : "text.secondary"}
      >
        {amount}
      </PanelRow>
      <DayChangeTooltipRow dayChange={dayChange} />
      <PanelRow label="Portfolio %:">{formatShare(percentage)}</PanelRow>
      {isRest && <Typography variant="caption">Click to see individual holdings</Typography>}
    </Panel>
  );
}
