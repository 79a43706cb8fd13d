/** The redemptions and dividends of one month. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import { useEffect, useId, useRef } from "react";
import type { RealizedMonth, RealizedTransaction } from "../../../../common/records/funds";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { MinimalistIcon } from "../../../shell/icons";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { Hint } from "../../../shell/records/amount";
import { flushTable } from "../../../shell/tables/look";
import { usePages } from "../../../shell/tables/pages";
import { FolioLink } from "../folio/folio-link";
import type { KnownFolio } from "../folio/use-folio-detail";
import { gainColor } from "../metrics";

interface MonthTransactionsProps {
  month: RealizedMonth;
  /** Another one each time that a month is opened, also the same month again. */
  opening: unknown;
  /**
   * The folio travels as its id together with its number, a pair that each row builds from its own
   * transaction.
   */
  onViewFolio(folio: KnownFolio): void;
  onClose(): void;
}

/**
 * The month comes from the parent, which also decides when the section goes away: the close button
 * only calls onClose and changes nothing here. Its transactions pass through the pager, and each
 * row on the current page gets the same onViewFolio.
 */
export function MonthTransactions(props: MonthTransactionsProps) {
  const { month, opening, onViewFolio, onClose } = props;
  const { transactions, isNotApplicable } = month;
  // Only the rows in shown are drawn. The opening goes along in anewWith because the list by
  // itself can't tell a second opening of the same month from a mere redraw: the transactions
  // would be the same array both times.
  const { shown, pager } = usePages(transactions, { sizes: [10, 20, 50], anewWith: [opening] });
  // Null until the section has been mounted, hence the optional call in the effect below.
  const place = useRef<HTMLDivElement>(null);
  // Links the section to its heading for screen readers, with an id that stays unique if other
  // headings share the page.
  const titleId = useId();
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is opened comes into view
  useEffect(() => {
    // Runs after the first drawing and again whenever opening is another value by identity. The
    // panel passes a fresh object for each click, so choosing the open month again scrolls back to
    // it, while a redraw for other reasons leaves the scroll position alone.
    place.current?.scrollIntoView({ behavior: "smooth", block: "start" });
  }, [opening]);

  // The heading joins the first three letters of the month's name to the first four characters of
  // its key: a month named April with the key 2024-04 would read "Apr 2024".
  return (
    <Box component="section" ref={place} aria-labelledby={titleId}>
      <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
        <Typography id={titleId} variant="h5" component="h3">
          Transactions for {month.monthName.slice(0, 3)} {month.month.slice(0, 4)}
        </Typography>
        <IconButton size="small" aria-label="Hide transactions" onClick={onClose}>
          <MinimalistIcon name="x" size="sm" />
        </IconButton>
      </Box>
      {isNotApplicable && (
        <Alert severity="warning" sx={{ my: 1 }}>
          This month includes redemptions from folios with partial statements. P&L cannot be
          determined for these transactions.
        </Alert>
      )}
      <Box sx={{ overflowX: "auto" }}>
        <Table size="small" sx={{ ...flushTable, minWidth: 600 }}>
          <TableHead>
            <TableRow>
              <TableCell>Date</TableCell>
              <TableCell>Type</TableCell>
              <TableCell>Description</TableCell>
              <TableCell align="right">Units</TableCell>
              <TableCell align="right">NAV</TableCell>
              <TableCell align="right">Amount</TableCell>
              <TableCell align="right">P&L</TableCell>
              <TableCell>Folio Number</TableCell>
            </TableRow>
          </TableHead>
          <TableBody>
            {shown.map((transaction) => (
              <TransactionRow
                key={transaction.id}
                transaction={transaction}
                onViewFolio={onViewFolio}
              />
            ))}
          </TableBody>
        </Table>
      </Box>
      {pager}
    </Box>
  );
}

interface TransactionRowProps {
  transaction: RealizedTransaction;
  onViewFolio(folio: KnownFolio): void;
}

/**
 * Empty fields read "N/A", and since units and NAV are tested with ||, a zero there reads "N/A"
 * too. A missing amount is drawn as a zero sum instead. Without a folio number there is no link,
 * as the link needs a text to show.
 */
function TransactionRow({ transaction, onViewFolio }: TransactionRowProps) {
  const { isDataHidden } = usePrivacy();
  const { folio_id, folioNumber, units, nav, amount, description } = transaction;
  // Formats first and masks the finished text, so the amount and the gain follow the privacy
  // setting in the same way. The parameter hides the outer amount, which lets the function serve
  // both columns.
  const short = (amount: number) =>
    maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden);
  // Null means unknown and is compared strictly, so a gain of exactly 0 is still drawn as a sum
  // with its own colour and not as "N/A".
  const gain = gainOf(transaction);
  return (
    <TableRow>
      <TableCell sx={{ whiteSpace: "nowrap" }}>{transaction.date}</TableCell>
      <TableCell>{transaction.type || "N/A"}</TableCell>
      <TableCell>
        {description || "N/A"}
        {transaction.fromFolioWithOpeningBalance && <PartialSign />}
      </TableCell>
      <TableCell align="right">{units || "N/A"}</TableCell>
      <TableCell align="right">{nav || "N/A"}</TableCell>
      <TableCell align="right" sx={{ color: "info.dark" }}>
        {short(amount ?? 0)}
      </TableCell>
      <TableCell align="right" sx={{ color: gain === null ? "text.secondary" : gainColor(gain) }}>
        {gain === null ? (
          <Hint text="P&L cannot be determined - partial statement">N/A</Hint>
        ) : (
          short(gain)
        )}
      </TableCell>
      <TableCell>
        {folioNumber ? (
          <FolioLink
            folioNumber={folioNumber}
            onClick={() => onViewFolio({ id: folio_id, folioNumber })}
          />
        ) : (
          "N/A"
        )}
      </TableCell>
    </TableRow>
  );
}

/** A dividend is all gain, whatever the units cost. */
function gainOf(transaction: RealizedTransaction): number | null {
  // Must come before the test for partial statements: a payout needs no purchase cost, so it has a
  // known gain even in a folio with an opening balance. An amount of -250 gives 250, and a missing
  // amount gives 0.
  if (transaction.isCashPayout) return Math.abs(transaction.amount ?? 0);
  // The cost of the opening units is unknown here, so a realizedPAndL that came with the
  // transaction is ignored.
  if (transaction.fromFolioWithOpeningBalance) return null;
  // Turns undefined into null, so that callers have a single value to test for.
  return transaction.realizedPAndL ?? null;
}

function PartialSign() {
  // One text serves as both the tooltip and the accessible name, because the icon has no words of
  // its own.
  const text = "From folio with partial statement";
  return (
    <Hint text={text}>
      <Box
        component="span"
        role="img"
        aria-label={text}
        sx={{ display: "inline-flex", ml: 0.5, verticalAlign: "-2px", color: "warning.main" }}
      >
        <MinimalistIcon name="alert-triangle" size="sm-xs" />
      </Box>
    </Hint>
  );
}
