/** One page of transactions; every column sorts the whole list. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { memo } from "react";
import type { RecentTransaction, TransactionQuery } from "../../../../common/records/funds";
import { formatCurrencyLong, formatCurrencyShort } from "../../../shell/formats/money";
import {
  getDisplayValue,
  maskCurrencyForDisplay,
  maskTooltipContent,
} from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { Hint } from "../../../shell/records/amount";
import { type SortDirection, SortHeader } from "../../../shell/tables/sort-header";
import { formatUnits, isCharge, isMoneyOnly } from "../../fund-texts";
import { FolioLink } from "../../funds/folio/folio-link";
import type { KnownFolio } from "../../funds/folio/use-folio-detail";
import { dayIn } from "../days";
import { tableFrame } from "../look";
import { formatTransactionTypeLabel } from "./transaction-types";

/**
 * The query may leave its sort field out, but a column must have one.
 */
export type SortField = NonNullable<TransactionQuery["sortBy"]>;

interface Column {
  label: string;
  /**
   * Also the React key of the header cell, so each field may head only one column.
   */
  field: SortField;
  /** Pixels. */
  width: number;
  align?: "right";
}

/**
 * TransactionRow writes its cells by hand in this same order, so a column added or moved here must
 * be added or moved there too. The widths sum to 1068; the exported table width starts from 2 for
 * the frame and comes to 1070.
 */
const COLUMNS: readonly Column[] = [
  { label: "Date", field: "date", width: 92 },
  { label: "Transaction", field: "type", width: 116 },
  { label: "Amount", field: "amount", width: 96, align: "right" },
  { label: "Folio", field: "folioNumber", width: 96 },
  { label: "Scheme", field: "schemeName", width: 220 },
  { label: "NAV", field: "nav", width: 80, align: "right" },
  { label: "Units", field: "units", width: 80, align: "right" },
  { label: "Description", field: "description", width: 168 },
  { label: "Family account", field: "profileName", width: 120 },
];

/** With its frame. */
export const TRANSACTIONS_TABLE_WIDTH = COLUMNS.reduce((sum, { width }) => sum + width, 2);

/**
 * The rows are one page, already sorted; sortBy and sortDir only tell the headers what to mark.
 */
interface TransactionsTableProps {
  rows: readonly RecentTransaction[];
  /**
   * Shows the spinner only when there are no rows. Otherwise the present rows stay, so the table
   * doesn't collapse while the next page loads.
   */
  isLoading: boolean;
  sortBy: SortField;
  sortDir: SortDirection;
  onSort(field: SortField): void;
  onFolioClick(folio: KnownFolio): void;
}

/**
 * Does no sorting itself: a header click passes its field to onSort, and the owner decides the
 * direction and supplies new rows. The spinner's cell spans as many columns as the list above has.
 */
export function TransactionsTable(props: TransactionsTableProps) {
  const { rows, isLoading, sortBy, sortDir, onSort, onFolioClick } = props;
  return (
    <Box sx={tableFrame}>
      <Table size="small" sx={table}>
        <TableHead>
          <TableRow>
            {COLUMNS.map((column) => (
              <SortHeader
                key={column.field}
                {...column}
                activeField={sortBy}
                sortDir={sortDir}
                onSort={onSort}
              />
            ))}
          </TableRow>
        </TableHead>
        <TableBody>
          {rows.length === 0 && isLoading && (
            <TableRow>
              <TableCell colSpan={COLUMNS.length} align="center">
                <CircularProgress size={20} aria-label="Loading" />
              </TableCell>
            </TableRow>
          )}
          {rows.map((row) => (
            <TransactionRow key={row.id} row={row} onFolioClick={onFolioClick} />
          ))}
        </TableBody>
      </Table>
    </Box>
  );
}

interface TransactionRowProps {
  row: RecentTransaction;
  onFolioClick(folio: KnownFolio): void;
}

/**
 * With memo a row is drawn again only if its record or the click handler is a different object, so
 * a handler made anew on each render would undo the saving. The privacy state is read inside the
 * row, where memo doesn't hold back a change of it.
 */
const TransactionRow = memo(({ row, onFolioClick }: TransactionRowProps) => {
  const { isDataHidden } = usePrivacy();
  // The dashes follow two separate tests: NAV is dropped when the row counts as money only, units
  // when its type is a charge. A missing description is a dash too, and a transaction without a
  // profile name reads "Unlinked". The click hands on the scheme's name along with the folio's id
  // and number.
  const { date, type, amount, folioId, folioNumber, schemeName, description, profileName } = row;
  return (
    <TableRow hover>
      <TableCell>{dayIn(date)}</TableCell>
      <TableCell>
        <TruncatedText value={formatTransactionTypeLabel(type)} />
      </TableCell>
      <TableCell align="right">
        <Hint text={formatCurrencyLong(amount)}>
          {maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden)}
        </Hint>
      </TableCell>
      <TableCell>
        <FolioLink
          folioNumber={folioNumber}
          onClick={() => onFolioClick({ id: folioId, folioNumber, schemeName })}
        />
      </TableCell>
      <TableCell>
        <TruncatedText value={schemeName} />
      </TableCell>
      <TableCell align="right">{isMoneyOnly(row) ? "—" : formatUnits(row.nav)}</TableCell>
      <TableCell align="right">{isCharge(type) ? "—" : formatUnits(row.units)}</TableCell>
      <TableCell>{description ? <TruncatedText value={description} /> : "—"}</TableCell>
      <TableCell>
        {profileName ? (
          <TruncatedText value={getDisplayValue(profileName, "name", isDataHidden)} />
        ) : (
          "Unlinked"
        )}
      </TableCell>
    </TableRow>
  );
});

/** As much as its column has room for, and all of it under the pointer. */
function TruncatedText({ value }: { value: string }) {
  // Masks the tooltip only. The visible text is drawn as given, so a caller with a private value
  // masks it beforehand, as the row does with the profile name.
  const { isDataHidden } = usePrivacy();
  return (
    <Tooltip title={<span>{maskTooltipContent(value, isDataHidden)}</span>} placement="top">
      <Typography component="span" noWrap sx={{ display: "block", font: "inherit" }}>
        {value}
      </Typography>
    </Tooltip>
  );
}

/**
 * The fixed layout takes the widths from the header cells and not from the content, which lets
 * long texts end in an ellipsis. The least width keeps the columns from being squeezed in a narrow
 * window. Digits of equal width line up from row to row. The outer cells get more padding than the
 * rest, set after the general rule.
 */
const table = {
  tableLayout: "fixed",
  minWidth: 1020,
  fontVariantNumeric: "tabular-nums",
  "& th, & td": { px: 0.75, fontSize: "0.75rem" },
  // Leaves room for a million units.
  "& .MuiTableCell-alignRight": { pl: 0, pr: 1 },
  "& tr > :first-of-type": { pl: 1.5 },
  "& tr > :last-child": { pr: 1.5 },
};
