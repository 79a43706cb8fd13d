/** What a click in the chart opens: one holding by demat account, or all that share a cell. */
import Box from "@mui/material/Box";
import Divider from "@mui/material/Divider";
import { type Theme, useTheme } from "@mui/material/styles";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import { memo } from "react";
import type { StockHoldingView } from "../../../common/records/stocks";
import { readableOn } from "../../shell/charts/texts";
import { formatDay } from "../../shell/formats/dates";
import { formatCurrencyShort } from "../../shell/formats/money";
import { MASKED_AMOUNT, maskBoid } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { DetailRow, InsuranceFieldRow } from "../../shell/records/details";
import { flushTable } from "../../shell/tables/look";
import { getIdentifierColors } from "../../shell/theme/colours";
import { WideDialog } from "../wide-dialog";
import { HoldingsTable } from "./holdings-table";
import { nameOf } from "./stock-cells";
import { formatShares, HIDDEN_SHARES } from "./stock-values";
import { ValueToday } from "./value-today";

/**
 * Both dialogs spread these into `WideDialog` unread, and add what they show as a prop of their
 * own.
 */
interface DialogProps {
  open: boolean;
  onClose(): void;
}

/**
 * Shows one holding: its value and shares, its close price with the day, then the split by demat
 * account. The memo spares it a render when the page changes but its props do not; the privacy
 * context still renders it anew.
 */
export const StockBreakdownModal = memo(
  ({ item, ...dialog }: DialogProps & { item: StockHoldingView | null }) => {
    // This hook has to stand above the early return, since React needs the same hooks in each
    // render and `item` goes from null to a holding while the component stays mounted.
    const { isDataHidden } = usePrivacy();
    if (!item) return null;
    // The value may be null while the number of shares is a number, so the two are shown apart and
    // not merged as in the chart.
    const { isin, ticker, totalValue, totalBalance, dayChange, closePrice, closeDate } = item;
    // The close price is tested against null and not for truth, so a price of 0 would still be
    // printed; with null the row gets `false`, which React draws as nothing. The title is a block
    // that does not wrap, which cuts a long name with an ellipsis. The badge falls back to the
    // first four characters of the ISIN when there is no ticker.
    return (
      <WideDialog
        {...dialog}
        width={700}
        mark={<Badge isin={isin} text={ticker ?? isin.slice(0, 4)} />}
        title={
          <Typography component="span" noWrap sx={{ display: "block", font: "inherit" }}>
            {nameOf(item)}
          </Typography>
        }
        subtitle={isin}
      >
        <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
          <InsuranceFieldRow>
            <ValueToday label="Current value" value={totalValue} dayChange={dayChange} />
            <DetailRow label="Total shares">
              {isDataHidden ? HIDDEN_SHARES : formatShares(totalBalance)}
            </DetailRow>
          </InsuranceFieldRow>
          <Divider />
          <InsuranceFieldRow>
            <DetailRow label="Close price">
              {closePrice !== null && formatCurrencyShort(closePrice)}
            </DetailRow>
            <DetailRow label="As of">{formatDay(closeDate)}</DetailRow>
          </InsuranceFieldRow>
          <Divider />
          <Breakdown {...item} />
        </Box>
      </WideDialog>
    );
  },
);

/**
 * One row for each demat account that holds the share. It is handed the whole holding by a spread
 * but reads the breakdown alone, and an empty one gives a sentence in place of a table with bare
 * headings.
 */
function Breakdown({ dpBreakdown }: Pick<StockHoldingView, "dpBreakdown">) {
  const { isDataHidden } = usePrivacy();
  if (dpBreakdown.length === 0)
    return <Typography variant="body2">No breakdown data available.</Typography>;
  // The box scrolls sideways, so a narrow dialog does not squeeze the columns. Rows are keyed by
  // the id of the account, as names can repeat or be empty; an empty name reads "Unnamed" and a
  // missing holder a dash. In privacy mode the BOID, the holder and the shares each go through a
  // masking of their own.
  return (
    <Box sx={{ overflowX: "auto" }}>
      <Table size="small" sx={flushTable}>
        <TableHead>
          <TableRow>
            <TableCell>DP account</TableCell>
            <TableCell>BOID</TableCell>
            <TableCell>Holder</TableCell>
            <TableCell align="right">Shares</TableCell>
          </TableRow>
        </TableHead>
        <TableBody>
          {dpBreakdown.map(({ dpDetailId, dpName, boid, holderDisplayName, balance }) => (
            <TableRow key={dpDetailId}>
              <TableCell>{dpName || "Unnamed"}</TableCell>
              <TableCell sx={{ fontFamily: "monospace" }}>{maskBoid(boid, isDataHidden)}</TableCell>
              <TableCell>
                {holderDisplayName ? <InlineSensitiveName value={holderDisplayName} /> : "—"}
              </TableCell>
              <TableCell align="right">
                {isDataHidden ? MASKED_AMOUNT : formatShares(balance)}
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Box>
  );
}

/**
 * A coloured tile with the ticker. It is hidden from screen readers, because the dialog's title
 * and subtitle already give the name and the ISIN. The colour is asked for by ISIN and not by
 * text, and the text colour is derived from that background.
 */
function Badge({ isin, text }: { isin: string; text: string }) {
  const color = getIdentifierColors(isin, useTheme()).bright;
  // Longer text gets smaller type to fit the tile: "TCS" is set in 0.8rem, "INFY" in 0.7rem and
  // "RELIANCE" in 0.6rem.
  const fontSize = text.length <= 3 ? "0.8rem" : text.length <= 5 ? "0.7rem" : "0.6rem";
  return (
    <Box aria-hidden sx={[badge, { fontSize, color: readableOn(color), backgroundColor: color }]}>
      {text}
    </Box>
  );
}

/**
 * Written as a function because the corner radius comes from the theme. The smallest width equals
 * the height, so a short ticker sits in a square; beyond 160 pixels the text ends in an ellipsis.
 * The line height repeats the height to centre the single line, so the two have to change
 * together.
 */
const badge = ({ custom }: Theme) => ({
  flexShrink: 0,
  // Long tickers need more.
  minWidth: 44,
  maxWidth: 160,
  height: 44,
  lineHeight: "44px",
  px: 0.5,
  overflow: "hidden",
  textAlign: "center",
  textOverflow: "ellipsis",
  whiteSpace: "nowrap",
  borderRadius: custom.borderRadius.md,
  fontWeight: 700,
  textTransform: "uppercase",
});

/**
 * Lists what the folded cell holds. Null draws nothing at all, while an empty list still opens the
 * dialog and says that there is nothing to show.
 */
export const StockOthersModal = memo(
  ({ items, ...dialog }: DialogProps & { items: readonly StockHoldingView[] | null }) => {
    if (!items) return null;
    // Rupees where a value is known, otherwise the number of shares, so that each comparison has a
    // number on both sides. A value of 0 counts as known here.
    const worth = ({ totalValue, totalBalance }: StockHoldingView) => totalValue ?? totalBalance;
    // Sorting works in place and the list belongs to the caller, so a copy is sorted, largest
    // first.
    const sorted = [...items].sort((one, other) => worth(other) - worth(one));
    // The count in the title and the lines come from the same list. Each line keeps the holding's
    // own fields and adds those under the names the table reads; the ISIN steps in when the name
    // is an empty string.
    return (
      <WideDialog {...dialog} width={900} title={`Smaller holdings (${items.length})`}>
        <Typography variant="body2" sx={{ mb: 2 }}>
          These holdings each represent less than their proportional share of the treemap display.
          Click any stock in the main view to see its full DP account breakdown.
        </Typography>
        {items.length === 0 ? (
          <Typography variant="body2">No holdings to display.</Typography>
        ) : (
          <HoldingsTable
            sharesLabel="Total shares"
            hiddenShares={MASKED_AMOUNT}
            lines={sorted.map((item) => ({
              ...item,
              name: nameOf(item) || item.isin,
              shares: item.totalBalance,
              price: item.closePrice,
              value: item.totalValue,
            }))}
          />
        )}
      </WideDialog>
    );
  },
);
