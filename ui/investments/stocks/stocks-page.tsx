/** The household's shares: what they are worth today, how they divide, and where they are held. */
import Box from "@mui/material/Box";
import Divider from "@mui/material/Divider";
import Skeleton from "@mui/material/Skeleton";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useState } from "react";
import type {
  DematAccountView,
  StockHoldingView,
  StockViews,
} from "../../../common/records/stocks";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { formatDay } from "../../shell/formats/dates";
import { MoreActions } from "../../shell/more-actions";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { EmptyState } from "../../shell/page/empty-state";
import { outdated } from "../../shell/page/loading";
import { familyAccountOptions } from "../../shell/people/account-options";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { cardId, useFocusAfterDelete } from "../../shell/records/record-cards";
import type { Item } from "../../shell/records/record-page";
import { useSnackbar } from "../../shell/snackbar";
import { HoldingsPage } from "../page/holdings-page";
import { LoadFailure } from "../page/load-failure";
import { ChartPlaceholder, PagePlaceholder } from "../page/placeholders";
import { PriceStatus } from "../page/price-status";
import { StockTreemapView } from "./allocation-chart";
import { type DematCardActions, DpAccountDetailsCard } from "./demat-card";
import { DpHoldingsModal } from "./holdings-dialog";
import { FirstLink, LinkMenu } from "./link-buttons";
import { LinkDematAccountsModal } from "./link-demat-modal";
import { StockBreakdownModal, StockOthersModal } from "./stock-dialogs";
import { type LinkSource, trackStocks } from "./stock-events";
import { stocksService } from "./stocks-service";
import { StocksPortfolioSummaryCard, StocksViewOptions } from "./summary";
import { useCaptures } from "./use-captures";
import { useShown } from "./use-shown";
import { type StockViewType, useStocks, type ViewedRows } from "./use-stocks";

/**
 * Kept outside the component so that the link dialog gets the same array in each render.
 */
const UNLINKED = ["NON_LINKED"];

/**
 * Ties the screen together: `useStocks` supplies the accounts, the selection and the rows for the
 * chosen view, `body` decides what of it can be shown, and clicks in the chart or on the cards set
 * the state that opens a dialog. Changes to the data end in `reload`, which brings the summary and
 * the rows up to date.
 */
export function StocksPage() {
  const [view, setView] = useState<StockViewType>("Stock");
  const stocks = useStocks(view);
  const { selection, accountsState, summary, holdings, reload } = stocks;
  const { accounts, selected } = selection;
  // A saved capture reloads with `selectAll`, as a deletion does; a retry and the link dialog
  // reload without it.
  const { visited, link, sync } = useCaptures(() => reload({ selectAll: true }));
  const { showSnackbar } = useSnackbar();
  // Each of these three gives a `show` for the click, the props of the dialog, and the record to
  // show in it.
  const breakdown = useShown<StockHoldingView>();
  const others = useShown<readonly StockHoldingView[]>();
  const account = useShown<DematAccountView>();
  // The account whose deletion is being confirmed. The dialog is mounted only while this is set,
  // so each deletion starts with a fresh one.
  const [leaving, setLeaving] = useState<DematAccountView | null>(null);
  // Null keeps the link dialog closed; the other two differ in whether the unlinked bucket is
  // chosen at the start.
  const [linking, setLinking] = useState<"all" | "unlinked" | null>(null);
  const goOnAfter = useFocusAfterDelete<StockViews>();
  // The empty list reports the view when the page mounts, and not again when the filter or the
  // view changes.
  useEffect(() => trackStocks("page_viewed"), []);

  const hasUnlinked = accounts.some(({ identifier }) => identifier === "NON_LINKED");
  // The place of the click decides both what is tracked and how the dialog starts, so the callers
  // pass just the source.
  const openLink = useCallback((source: LinkSource) => {
    trackStocks("link_modal_opened", { source });
    setLinking(source === "page_header" ? "all" : "unlinked");
  }, []);
  // Fixes the source, so a card needs no argument, and keeps its identity between renders as
  // `openLink` does.
  const linkFromCard = useCallback(() => openLink("card_footer"), [openLink]);
  // The price status needs something to price. The selection is checked too, since data can be
  // there while no account is chosen.
  const hasRows = selected.length > 0 && Boolean(summary.data && holdings.data?.rows.length);

  // The order of the checks matters. An empty list of accounts means that there are none only once
  // loading has ended well, and missing rows say something only when an account is selected. The
  // summary comes next, and the rows last, because they can fail or load on their own inside the
  // page.
  const body = () => {
    // Wrapped in a function so that the click event does not reach `reload` as its options.
    const failure = <LoadFailure of="stocks" onRetry={() => reload()} />;
    if (accountsState === "failed") return failure;
    if (accountsState === "loading") return <Placeholder />;
    if (accounts.length === 0) {
      return (
        <EmptyState
          headline="No demat accounts yet"
          description="Link a CDSL or NSDL demat account to view your stock and ETF holdings."
          action={<FirstLink visited={visited} onLink={link} />}
        />
      );
    }
    if (selected.length === 0) {
      return (
        <EmptyState
          headline="No family accounts selected"
          description="Please select at least one family account to view holdings."
        />
      );
    }
    // The error is checked ahead of the data, or a summary that failed to load would show the
    // placeholder for good.
    if (summary.error) return failure;
    if (!summary.data) return <Placeholder />;
    // True for rows that have arrived and are empty; while they load the left side is undefined
    // and the page goes on to its own placeholder. The button leads to the view by demat account.
    if (holdings.data?.rows.length === 0) {
      return (
        <EmptyState
          headline="No holdings found"
          description="No stock holdings are available for the selected accounts."
          buttonText="Show demat accounts"
          onButtonClick={() => setView("DPAccount")}
          sx={holdings.isOutdated ? outdated : undefined}
        />
      );
    }
    // The summary and the rows are marked as outdated separately, since each has its own state.
    // Rows that are there win over an error, so the failure appears just when there is nothing to
    // show. Cards are offered linking only if some account is unlinked.
    return (
      <>
        <Box sx={summary.isOutdated ? outdated : undefined}>
          <StocksPortfolioSummaryCard summary={summary.data} />
        </Box>
        <Box component="section" aria-label="Holdings" sx={[getContentCardSxNoHover, { p: 2 }]}>
          <StocksViewOptions viewMode={view} onViewModeChange={setView} />
          <Divider sx={{ my: 2 }} />
          {holdings.data ? (
            <Box sx={holdings.isOutdated ? outdated : undefined}>
              <Holdings
                {...holdings.data}
                onStockClick={breakdown.show}
                onOthersClick={others.show}
                onCardClick={account.show}
                onSyncClick={sync}
                onDeleteClick={setLeaving}
                onLinkClick={hasUnlinked ? linkFromCard : undefined}
              />
            </Box>
          ) : holdings.error ? (
            failure
          ) : (
            <ChartPlaceholder />
          )}
        </Box>
      </>
    );
  };

  // The dialogs stand beside the page and not inside `body`, so they stay mounted when a reload
  // puts a placeholder or an empty state in its place.
  return (
    <>
      <HoldingsPage
        title="Stocks & ETFs"
        status={
          <>
            {hasRows && isDesktopShell() && (
              <PriceStatus
                label="Price as of"
                day={formatDay(summary.data?.latestCloseDate)}
                updatedAt={summary.data?.latestPriceUpdatedAt}
                neverUpdated="No update information"
                refresh="Refresh Close Prices"
                isRefreshing={stocks.isRefreshing}
                onRefresh={stocks.refreshPrices}
              />
            )}
            {accounts.length > 0 && (
              <MoreActions
                name="More stocks actions"
                actions={[
                  { text: "Family Accounts", icon: "edit", run: () => openLink("page_header") },
                ]}
              />
            )}
          </>
        }
        accounts={familyAccountOptions("demat", accounts)}
        selection={selection}
        isFilterShown={accountsState === "known"}
        linkUnlinkedLabel="Link accounts →"
        onLinkUnlinked={hasUnlinked ? () => openLink("account_filter") : undefined}
        actions={<LinkMenu visited={visited} onLink={link} />}
      >
        {body()}
      </HoldingsPage>
      <StockBreakdownModal {...breakdown.dialog} item={breakdown.shown} />
      <StockOthersModal {...others.dialog} items={others.shown} />
      <DpHoldingsModal {...account.dialog} item={account.shown} />
      <LinkDematAccountsModal
        open={linking !== null}
        onClose={() => setLinking(null)}
        onDataChanged={() => reload()}
        initialSelectedBuckets={linking === "unlinked" ? UNLINKED : undefined}
      />
      {leaving && (
        <ConfirmDialog
          title="Delete Demat account?"
          confirm="Delete"
          confirming="Deleting…"
          failure="Failed to delete account"
          run={() => stocksService.deleteDpAccount(leaving.id)}
          onFailed={() => trackStocks("demat_delete_failed")}
          onClose={() => setLeaving(null)}
          onDone={() => {
            trackStocks("demat_account_deleted");
            // The view is read from the loaded rows and not from the state, as the two can differ
            // while new rows load. In the view by holdings there are no cards, so the list is
            // empty.
            const items = holdings.data?.view === "DPAccount" ? holdings.data.rows.map(cardOf) : [];
            // This has to come before the reload, while the list still holds the deleted account
            // and its neighbours. The entry is looked up in `items` because `cardOf` makes a new
            // object each time; the fresh one serves when the account is not among the rows.
            goOnAfter([{ items }], items.find(({ id }) => id === leaving.id) ?? cardOf(leaving));
            showSnackbar("Demat account deleted", "success");
            reload({ selectAll: true });
          }}
        >
          This will permanently delete{" "}
          <strong>
            {leaving.holderDisplayName ? (
              <InlineSensitiveName value={leaving.holderDisplayName} />
            ) : (
              leaving.dpName || "this account"
            )}
          </strong>{" "}
          and all its stock holdings. This cannot be undone.
          {leaving.credentialId !== null && (
            <Box sx={{ mt: 1 }}>
              Its login under Passwords is deleted too, unless another account uses it.
            </Box>
          )}
        </ConfirmDialog>
      )}
    </>
  );
}

/**
 * `ViewedRows` pairs each view with its kind of row, which lets the component choose by `view`
 * without a cast.
 */
type HoldingsProps = ViewedRows &
  DematCardActions & {
    onStockClick(holding: StockHoldingView): void;
    onOthersClick(holdings: readonly StockHoldingView[]): void;
  };

function Holdings({ onStockClick, onOthersClick, ...props }: HoldingsProps) {
  // Both are taken from `props` in one statement so that TypeScript narrows `rows` when `view` is
  // tested. What remains goes to the cards as their actions.
  const { view, rows, ...actions } = props;
  return (
    <>
      <Typography variant="h5" component="h2" sx={{ mb: 1.5 }}>
        {view === "Stock" ? "Holdings" : "Demat Accounts"} ({rows.length})
      </Typography>
      {view === "Stock" ? (
        <StockTreemapView data={rows} onStockClick={onStockClick} onOthersClick={onOthersClick} />
      ) : (
        <Box sx={cards}>
          {rows.map((item) => (
            <Box key={item.id} id={cardId(cardOf(item))}>
              <DpAccountDetailsCard item={item} {...actions} />
            </Box>
          ))}
        </Box>
      )}
    </>
  );
}

/**
 * The one way from an account to its card. The element ids in `Holdings` and the step after a
 * deletion both use it, so they agree on the card they mean.
 */
const cardOf = (row: DematAccountView): Item<StockViews> => ({
  list: "DPAccount",
  row,
  id: row.id,
  name: row.boid,
});

/**
 * The four bars follow the summary card: its label, the total in the same 1.75rem, the day change
 * and the time of the last sync. The fixed height keeps the block from depending on the font.
 */
function Placeholder() {
  return (
    <PagePlaceholder>
      <Box sx={{ height: 93 }}>
        <Skeleton width={140} sx={{ fontSize: "0.6875rem" }} />
        <Skeleton width={160} sx={{ fontSize: "1.75rem" }} />
        <Skeleton width={120} sx={{ fontSize: "0.75rem" }} />
        <Skeleton width={150} sx={{ fontSize: "0.75rem" }} />
      </Box>
    </PagePlaceholder>
  );
}

/**
 * As many columns as fit at 280 pixels or more: 900 pixels take three, since four would need 1120
 * before any gap. The last rule stretches both the wrapper and the card in it, so cards in one row
 * end at the same height.
 */
const cards = {
  display: "grid",
  gap: 1.5,
  gridTemplateColumns: "repeat(auto-fill, minmax(280px, 1fr))",
  "& > div, & > div > *": { height: "100%" },
};
