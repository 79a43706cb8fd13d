/** All transactions of a folio, as its statements told them. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import { type ReactNode, useMemo, useState } from "react";
import type { FolioDetails, FundTransaction } from "../../../../common/records/funds";
import { formatDay } from "../../../shell/formats/dates";
import { formatCurrencyLong } from "../../../shell/formats/money";
import { flushTable } from "../../../shell/tables/look";
import { usePages } from "../../../shell/tables/pages";
import { type SortDirection, SortHeader } from "../../../shell/tables/sort-header";
import { formatUnits, isMoneyOnly } from "../../fund-texts";

const NOT_AVAILABLE = "Not Available";
/**
 * One shared array as the default: a `[]` written in the parameter list would be a new one on each
 * render, so the memo below would sort again and `anewWith` would see other transactions every
 * time.
 */
const NO_TRANSACTIONS: readonly FundTransaction[] = [];

/**
 * The hook returns this and the table takes it as props, so whoever draws the table calls the hook
 * and spreads its result.
 */
interface History {
  shown: readonly FundTransaction[];
  pager: ReactNode;
  sortDir: SortDirection;
  /**
   * Only the date can be sorted by, so a click on its header has nothing to choose and just turns
   * the direction round.
   */
  flip(): void;
}

/** What is chosen here outlasts the table, which goes whenever its dialog closes. */
export function useTransactionHistory(transactions = NO_TRANSACTIONS): History {
  const [sortDir, setSortDir] = useState<SortDirection>("desc");
  // Sorts the whole history before it is cut into pages. Sorting only what is shown would order
  // each page by itself.
  const sorted = useMemo(() => {
    // With "desc", a of 2024-03-01 and b of 2024-01-15 give -1 * (1 - 0) = -1, so the later one
    // comes first. Equal dates give zero, and since the sort is stable they keep the order they
    // came in, whichever the direction.
    const sign = sortDir === "asc" ? 1 : -1;
    // The copy is needed because `sort` works in place and would reorder the caller's array.
    return [...transactions].sort(
      (a, b) => sign * (Number(a.date > b.date) - Number(a.date < b.date)),
    );
  }, [transactions, sortDir]);
  // `anewWith` names the transactions as they were given, not `sorted`, which is also a new array
  // after each change of direction.
  const pages = usePages(sorted, { sizes: [10, 25, 50, 100], anewWith: [transactions] });
  return { ...pages, sortDir, flip: () => setSortDir(sortDir === "asc" ? "desc" : "asc") };
}

/**
 * The balances come from the folio and not from the transactions, so they are drawn even when the
 * list is empty.
 */
export function TransactionHistory({ folio, ...history }: { folio: FolioDetails } & History) {
  const { shown, pager, sortDir, flip } = history;
  return (
    <>
      <Box sx={{ display: "flex", flexWrap: "wrap", columnGap: 4, rowGap: 0.5 }}>
        <Balance name="Opening" units={folio.opening_units} date={folio.opening_units_date} />
        <Balance name="Closing" units={folio.closing_units} date={folio.closing_units_date} />
      </Box>
      {shown.length === 0 ? (
        <Alert severity="info">No transaction data found for this folio.</Alert>
      ) : (
        <div>
          <Box sx={{ overflowX: "auto" }}>
            <Table size="small" sx={flushTable}>
              <TableHead>
                <TableRow>
                  <SortHeader
                    label="Date"
                    field="date"
                    activeField="date"
                    sortDir={sortDir}
                    onSort={flip}
                  />
                  <TableCell>Type</TableCell>
                  <TableCell>Description</TableCell>
                  {["Amount", "NAV", "Units", "Balance"].map((label) => (
                    <TableCell key={label} align="right">
                      {label}
                    </TableCell>
                  ))}
                </TableRow>
              </TableHead>
              <TableBody>
                {shown.map((transaction) => (
                  <TransactionRow key={transaction.id} {...transaction} />
                ))}
              </TableBody>
            </Table>
          </Box>
          {pager}
        </div>
      )}
    </>
  );
}

/**
 * Amount and Units are shown for every kind of transaction. NAV and Balance go through `pricedOf`,
 * which has a dash for those that moved money only.
 */
function TransactionRow(transaction: FundTransaction) {
  const { date, type, description, amount, nav, units, balance } = transaction;
  // A dash says that the figure doesn't apply, "Not Available" that it is absent. The parameter
  // hides the row's own `units`: it stands for the NAV or the balance, whichever is passed.
  const pricedOf = (units: number | null) => (isMoneyOnly(transaction) ? "-" : unitsOf(units));
  return (
    <TableRow>
      <TableCell sx={{ whiteSpace: "nowrap" }}>{formatDay(date) || NOT_AVAILABLE}</TableCell>
      <TableCell>{type}</TableCell>
      <TableCell>{description}</TableCell>
      <TableCell align="right">
        {amount === null ? NOT_AVAILABLE : formatCurrencyLong(amount)}
      </TableCell>
      <TableCell align="right">{pricedOf(nav)}</TableCell>
      <TableCell align="right">{unitsOf(units)}</TableCell>
      <TableCell align="right">{pricedOf(balance)}</TableCell>
    </TableRow>
  );
}

/**
 * Only null counts as absent; a zero is a real figure and gets formatted.
 */
const unitsOf = (units: number | null) => (units === null ? NOT_AVAILABLE : formatUnits(units));

interface BalanceProps {
  name: "Opening" | "Closing";
  units: number | null;
  date: string | null;
}

function Balance({ name, units, date }: BalanceProps) {
  return (
    <Typography variant="body2">
      {name} Balance:{" "}
      <Box component="strong" sx={{ color: "text.primary" }}>
        {formatUnits(units)}
      </Box>{" "}
      units (as on {formatDay(date) || NOT_AVAILABLE})
    </Typography>
  );
}
