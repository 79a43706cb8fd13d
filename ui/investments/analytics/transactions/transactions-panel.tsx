/** The transactions of some folios. The core sorts and pages them; the window has one page at a time. */
import Box from "@mui/material/Box";
import MenuItem from "@mui/material/MenuItem";
import TextField from "@mui/material/TextField";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type {
  RecentTransactionsResult,
  TransactionQuery,
  TransactionType,
} from "../../../../common/records/funds";
import { EmptyState } from "../../../shell/page/empty-state";
import { Pager } from "../../../shell/tables/pages";
import { useFolioDetail } from "../../funds/folio/use-folio-detail";
import { mutualFundsService } from "../../funds/funds-service";
import { Figures, useFigures } from "../figures";
import { formatTransactionTypeLabel, orderTransactionTypesForDropdown } from "./transaction-types";
import { type SortField, TransactionsTable } from "./transactions-table";

/**
 * Fixed types or a date limit also change which count is shown above the table.
 */
interface RecentTransactionsPanelProps {
  folioIds: readonly number[];
  /** Both inclusive. */
  dateFrom?: string;
  dateTo?: string;
  /** Only these, in place of a choice. */
  fixedTypes?: readonly TransactionType[];
  showTypeFilter?: boolean;
  /** For when there is nothing at all. */
  emptyHeadline?: string;
  emptyDescription?: string;
}

/**
 * What starts afresh when the folios, dates or fixed types change. The page size is kept elsewhere
 * and so outlives such a change.
 */
interface View {
  /**
   * "all" exists only in the view; the query says the same with an empty list.
   */
  type: TransactionType | "all";
  sortBy: SortField;
  sortDir: "asc" | "desc";
  page: number;
}

/**
 * Pages count from zero.
 */
const FIRST_VIEW: View = { type: "all", sortBy: "date", sortDir: "desc", page: 0 };
const PAGE_SIZES = [10, 25, 50, 100];
const NO_FOLIOS = {
  headline: "No folios in selected accounts",
  description: "The selected family accounts do not contain any folios.",
};
/** Of these, people look for the latest or largest first. */
const DESCENDING: readonly SortField[] = ["date", "amount", "nav", "units"];

/**
 * Turns the view into a query, loads one page for it and draws the answer. The filter, the column
 * headers and the pager only change the view; the new query that follows from it brings the new
 * rows.
 */
export function RecentTransactionsPanel(props: RecentTransactionsPanelProps) {
  const { folioIds, dateFrom, dateTo, fixedTypes = [], showTypeFilter = true } = props;
  const {
    emptyHeadline = "No transactions yet",
    emptyDescription = "Import a CAS statement to see purchases, redemptions, and other activity here.",
  } = props;
  // The arrays may be new on each render, so they are compared by content. Folios 3 and 7 without
  // dates or fixed types give [[3,7],null,null,[]].
  const scope = JSON.stringify([folioIds, dateFrom, dateTo, fixedTypes]);
  const [view, setView] = useState({ ...FIRST_VIEW, scope });
  // Set during rendering, so React drops this pass and renders again before any effect runs; an
  // old page number is never asked for with new folios. Storing the scope in the view makes the
  // condition false next time, which ends the loop.
  if (view.scope !== scope) setView({ ...FIRST_VIEW, scope });
  const [pageSize, setPageSize] = useState(25);
  // The order of the spreads matters: a part without a page goes back to page 0, while change({
  // page: 3 }) keeps its 3.
  const change = (part: Partial<View>) => setView((last) => ({ ...last, page: 0, ...part }));
  const { openFolio, folioDialog } = useFolioDetail();

  const { type, sortBy, sortDir, page } = view;
  const chosenTypes = type === "all" ? [] : [type];
  // Fixed types win over the view's choice.
  const query: TransactionQuery = {
    folioIds: [...folioIds],
    types: fixedTypes.length > 0 ? [...fixedTypes] : chosenTypes,
    dateFrom,
    dateTo,
    sortBy,
    sortDir,
    page,
    pageSize,
  };
  // The whole query serves as key, so a change of sort, type, page or size is a new request. With
  // no folios the key is null.
  const transactions = useFigures(
    "Error loading recent transactions:",
    folioIds.length > 0 ? JSON.stringify(query) : null,
    () => mutualFundsService.getRecentTransactions(query),
  );

  // A type picked in the filter does not count as narrowing. With types counting 40 and 10, the
  // line above the table reads 50 whichever type is chosen; with dates or fixed types it reads
  // totalCount.
  const isNarrowed = Boolean(dateFrom || dateTo || fixedTypes.length > 0);
  const content = ({ rows, totalCount, availableTypes }: RecentTransactionsResult) => {
    const countOfAll = availableTypes.reduce((sum, { count }) => sum + count, 0);
    // While the figures are outdated, an empty answer is not taken as final; the table with its
    // loading sign stands in for both empty states.
    if (countOfAll === 0 && !transactions.isOutdated)
      return <EmptyState headline={emptyHeadline} description={emptyDescription} />;
    const count = isNarrowed ? totalCount : countOfAll;
    return (
      <>
        <Box sx={controls}>
          <Typography variant="body2">
            {count.toLocaleString()} {count === 1 ? "transaction" : "transactions"}
          </Typography>
          {showTypeFilter && fixedTypes.length === 0 && availableTypes.length > 0 && (
            <TypeFilter value={type} types={availableTypes} onChange={(type) => change({ type })} />
          )}
        </Box>
        {totalCount === 0 && !transactions.isOutdated ? (
          <EmptyState
            headline="No matching transactions"
            description="Try selecting a different transaction."
          />
        ) : (
          <>
            <TransactionsTable
              rows={rows}
              isLoading={transactions.isOutdated}
              sortBy={sortBy}
              sortDir={sortDir}
              onSort={(field) => {
                // A newly chosen column starts in its own direction, the active one flips. From
                // date descending, a click on amount gives descending, a second one ascending;
                // schemeName would start ascending.
                const first = DESCENDING.includes(field) ? "desc" : "asc";
                const flipped = sortDir === "asc" ? "desc" : "asc";
                change({ sortBy: field, sortDir: field === sortBy ? flipped : first });
              }}
              onFolioClick={openFolio}
            />
            <Pager
              count={totalCount}
              page={page}
              size={pageSize}
              sizes={PAGE_SIZES}
              onTurn={(page) => change({ page })}
              onResize={(size) => {
                // Both updates land in one render, so the new size is never asked for with the old
                // page. Of 180 rows, page 7 at size 25 starts at row 175, but at size 100 it would
                // lie past the end.
                setPageSize(size);
                change({ page: 0 });
              }}
            />
          </>
        )}
      </>
    );
  };

  return (
    <>
      <Figures of={transactions} failure="Failed to load transactions." noFolios={NO_FOLIOS}>
        {content}
      </Figures>
      {folioDialog}
    </>
  );
}

interface TypeFilterProps {
  value: View["type"];
  types: RecentTransactionsResult["availableTypes"];
  onChange(type: View["type"]): void;
}

/**
 * The sum for "All" comes from the same counts as the entries, so the numbers in the list add up.
 */
function TypeFilter({ value, types, onChange }: TypeFilterProps) {
  const total = types.reduce((sum, { count }) => sum + count, 0);
  return (
    <TextField
      select
      size="small"
      label="Transaction"
      value={value}
      onChange={({ target }) => onChange(target.value as View["type"])}
      sx={{ minWidth: 200, maxWidth: 320 }}
    >
      <MenuItem value="all">All ({total.toLocaleString()})</MenuItem>
      {orderTransactionTypesForDropdown(types).map(({ type, count }) => (
        <MenuItem key={type} value={type}>
          {formatTransactionTypeLabel(type)} ({count.toLocaleString()})
        </MenuItem>
      ))}
    </TextField>
  );
}

const controls = {
  display: "flex",
  flexWrap: "wrap",
  alignItems: "center",
  justifyContent: "space-between",
  gap: 1,
  // The filter's label stands on its upper edge.
  pt: 1,
  mb: 1.5,
};
