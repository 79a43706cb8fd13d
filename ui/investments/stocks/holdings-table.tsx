/** What is held, line by line. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import { formatCurrencyShort, getReturnColor } from "../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { flushTable } from "../../shell/tables/look";
import { formatShares } from "./stock-values";

/**
 * Null in a figure means unknown and is drawn as a dash, whereas 0 is drawn as a number.
 */
interface HoldingLine {
  /**
   * Serves as the row's key, so it must be unique among the lines. It also fills the chip when
   * there is no ticker; an ISIN has 12 characters, so the cut to 12 keeps it whole.
   */
  isin: string;
  ticker: string | null;
  name: string;
  /**
   * The check for null comes before the masking, so an unknown number stays a dash in privacy mode
   * too.
   */
  shares: number | null;
  /**
   * Stays readable in privacy mode, unlike the number of shares and the value.
   */
  price: number | null;
  /**
   * Also picks the colour of its cell, where an unknown value counts as 0.
   */
  value: number | null;
}

interface HoldingsTableProps {
  lines: readonly HoldingLine[];
  sharesLabel: string;
  /** Stands for the number of shares in privacy mode. */
  hiddenShares: string;
}

/**
 * Draws the lines in the order given, without sorting or paging; the caller passes just what is to
 * be seen.
 */
export function HoldingsTable({ lines, sharesLabel, hiddenShares }: HoldingsTableProps) {
  const { isDataHidden } = usePrivacy();
  const shown = (shares: number) => (isDataHidden ? hiddenShares : formatShares(shares));
  return (
    <Box sx={{ overflowX: "auto" }}>
      <Table size="small" sx={{ ...flushTable, minWidth: 360 }}>
        <TableHead>
          <TableRow>
            <TableCell>Holdings name</TableCell>
            <TableCell align="right">{sharesLabel}</TableCell>
            <TableCell align="right">Price</TableCell>
            <TableCell align="right">Current value</TableCell>
          </TableRow>
        </TableHead>
        <TableBody>
          {lines.map(({ isin, ticker, name, shares, price, value }) => (
            <TableRow key={isin}>
              <TableCell>
                <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
                  <Box component="span" title={name} sx={oneLine}>
                    {name}
                  </Box>
                  <Chip
                    size="small"
                    variant="outlined"
                    label={ticker ?? isin.slice(0, 12)}
                    sx={{ maxWidth: 160 }}
                  />
                </Box>
              </TableCell>
              <TableCell align="right">{shares === null ? "—" : shown(shares)}</TableCell>
              <TableCell align="right">
                {price === null ? "—" : formatCurrencyShort(price)}
              </TableCell>
              <TableCell align="right" sx={{ color: getReturnColor(value ?? 0) }}>
                {value === null
                  ? "—"
                  : maskCurrencyForDisplay(formatCurrencyShort(value), isDataHidden)}
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Box>
  );
}

/**
 * Cuts a long name at 240 pixels; the `title` on the same element still gives it in full. `nowrap`
 * is needed, as the ellipsis appears only on text that can't wrap.
 */
const oneLine = {
  maxWidth: 240,
  overflow: "hidden",
  textOverflow: "ellipsis",
  whiteSpace: "nowrap",
};
