/** The household's mutual funds: what they are worth, what has become of them, and how they split. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Skeleton from "@mui/material/Skeleton";
import { useCallback, useEffect, useMemo, useState } from "react";
import { useNavigate } from "react-router";
import type { MutualFundPortfolioSummary } from "../../../common/records/funds";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { InsightHeaderPillButton } from "../../shell/charts/header-pill";
import { MinimalistIcon } from "../../shell/icons";
import { MoreActions } from "../../shell/more-actions";
import { EmptyState } from "../../shell/page/empty-state";
import { outdated } from "../../shell/page/loading";
import { familyAccountOptions } from "../../shell/people/account-options";
import { resolveAnalyticsFolioIds } from "../account-folios";
import { trackFunds } from "../fund-events";
import { HoldingsPage } from "../page/holdings-page";
import { LoadFailure } from "../page/load-failure";
import { PagePlaceholder } from "../page/placeholders";
import { DeleteMutualFundsDataModal } from "./delete/delete-dialog";
import { LinkMutualFundFoliosModal } from "./folio/link-folios-modal";
import { useFolioDetail } from "./folio/use-folio-detail";
import { FIRST_LOOK, HoldingsPanel, type Look } from "./holdings-panel";
import { ImportStatementModal } from "./import/import-statement-dialog";
import { MetricGrid } from "./metrics";
import { MissingFolios } from "./missing-folios";
import { NavStatus } from "./nav-status";
import { PortfolioSummaryCard } from "./portfolio-summary-card";
import { RealizedPAndLModal } from "./realized/realized-modal";
import { usePortfolio } from "./use-portfolio";

/**
 * One value for all of these, so at most one of them is open. Both "link" kinds open the same
 * dialog and differ in what it has selected at first. The folio dialog isn't among them:
 * `useFolioDetail` keeps its state.
 */
type OpenDialog = "import" | "delete" | "link" | "link-unlinked" | "realized";

/**
 * The same identifier that marks the bucket of unlinked folios among the accounts. Out here it
 * stays the same array from render to render.
 */
const UNLINKED = ["NON_LINKED"];
const ANALYTICS = "/assets/mutual-funds/analytics/overview";

/**
 * Holds the look and the open dialog, while `usePortfolio` supplies accounts, summary and groups.
 * `body` decides from these what fills the page; header and dialogs are drawn around it whatever
 * it decides.
 */
export function MutualFundsPageV2() {
  const [look, setLook] = useState(FIRST_LOOK);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // Only the view goes in. Display and sort order concern what is already there and are applied in
  // the panel.
  const portfolio = usePortfolio(look.view);
  const { selection, accountsState, summary, groups, reload } = portfolio;
  const { accounts, selected } = selection;
  // Without a handler of its own, the page leaves a failed folio to the hook's snackbar.
  const { openFolio, closeFolio, folioDialog } = useFolioDetail();
  const navigate = useNavigate();
  // The empty list ties this to mounting, so changes of view or selection don't count as further
  // page views.
  useEffect(() => trackFunds("page_viewed"), []);

  // These ids decide whether “Analytics” and the realized gains are offered and how an empty
  // selection is explained, and they are what the dialog of realized gains is asked about.
  const folioIds = useMemo(
    () => resolveAnalyticsFolioIds(accounts, selected),
    [accounts, selected],
  );
  // False without a selection, even if a summary from before is still held. The NAV status is
  // shown by it too.
  const hasData = selected.length > 0 && summary.data !== null && !isEmpty(summary.data);
  // Looks at all accounts and not just the selected ones, so the offer to link doesn't depend on
  // the filter. A bucket without folios doesn't count.
  const hasUnlinkedFolios = accounts.some(
    ({ identifier, folioIds }) => identifier === "NON_LINKED" && folioIds.length > 0,
  );
  const closeDialog = () => setDialog(null);
  const openImport = () => setDialog("import");
  const openDelete = () => {
    trackFunds("delete_modal_opened", { source: "page_header" });
    setDialog("delete");
  };
  // From the header the dialog opens with nothing chosen beforehand. The filter and the card speak
  // of unlinked folios, so from there it opens with that bucket selected.
  const openLink = useCallback((source: "page_header" | "account_filter" | "account_card") => {
    trackFunds("link_modal_opened", { source });
    setDialog(source === "page_header" ? "link" : "link-unlinked");
  }, []);
  // Merges into the latest look, so two changes in one event both last and neither puts back the
  // other's field. It needs no dependencies that way and stays the same function, which the
  // memoized `HoldingsPanel` relies on.
  const changeLook = useCallback(
    (change: Partial<Look>) => setLook((last) => ({ ...last, ...change })),
    [],
  );
  // Kept stable for the same panel; an arrow written in its props would make it render each time
  // the page does.
  const linkFromCard = useCallback(() => openLink("account_card"), [openLink]);

  // The order of the checks matters. An empty account list means “nothing added yet” only once
  // loading is over and hasn't failed, and the summary is looked at only when something is
  // selected.
  const body = () => {
    // One element for three places: accounts, summary, and groups inside the panel. The arrow
    // calls `reload` without arguments, so nothing the button passes is taken for its options.
    const failure = <LoadFailure of="mutual funds" onRetry={() => reload()} />;
    if (accountsState === "failed") return failure;
    if (accountsState === "loading") return <Placeholder />;
    if (accounts.length === 0) {
      return (
        <EmptyState
          headline="You have not added any mutual funds yet."
          description="Import a statement to get started. You can add as many family accounts as you want."
          buttonText="Import Statement"
          onButtonClick={openImport}
        />
      );
    }
    if (selected.length === 0) {
      return (
        <EmptyState
          headline="No accounts selected"
          description="Please select at least one account to view mutual fund data."
        />
      );
    }
    // Comes before the check for data, so an error wins over figures that may still be held.
    if (summary.error) return failure;
    if (!summary.data) return <Placeholder />;
    // Something is selected and the summary is there by now, so this can only mean that `isEmpty`
    // said yes. Folio ids then tell units that were all sold from a selection that has no folios.
    if (!hasData) {
      return (
        <EmptyState
          headline="No mutual fund data found"
          description={
            folioIds.length > 0
              ? "All units in this selection have been sold. Their gains are under “Analytics”."
              : "Import a statement to get started."
          }
          buttonText="Import Statement"
          onButtonClick={openImport}
          sx={summary.isOutdated ? outdated : undefined}
        />
      );
    }
    // Figures that are outdated stay in place, styled as such, until newer ones arrive. A failure
    // of the groups replaces only the groups and leaves the summary card standing.
    return (
      <>
        <Box sx={[{ display: "grid", gap: 2 }, summary.isOutdated && outdated]}>
          <MissingFolios {...summary.data} />
          <PortfolioSummaryCard
            summaryData={summary.data}
            onViewFolioDetail={openFolio}
            onViewRealizedPAndL={() => {
              trackFunds("redemptions_history_opened", { source: "portfolio_summary" });
              setDialog("realized");
            }}
            showRealizedPAndLButton={folioIds.length > 0}
          />
        </Box>
        <HoldingsPanel
          look={look}
          onLookChange={changeLook}
          shown={groups.data}
          isOutdated={groups.isOutdated}
          failure={groups.error ? failure : null}
          onViewFolioDetail={openFolio}
          onLinkUnlinked={hasUnlinkedFolios ? linkFromCard : undefined}
        />
      </>
    );
  };

  // The dialogs stand beside the page and not inside `body`, so they stay mounted when a reload
  // puts a placeholder or an empty state there.
  return (
    <>
      <HoldingsPage
        title="Mutual Funds"
        status={
          <>
            <NavStatus {...portfolio} isShown={hasData} onRefreshed={reload} />
            {isDesktopShell() && accounts.length > 0 && (
              <MoreActions
                name="More mutual fund actions"
                actions={[
                  { text: "Family Accounts", icon: "edit", run: () => openLink("page_header") },
                  { text: "Delete folios", icon: "trash", run: openDelete, isDanger: true },
                ]}
              />
            )}
          </>
        }
        accounts={familyAccountOptions("mutualFunds", accounts)}
        selection={selection}
        isFilterShown={accountsState === "known"}
        linkUnlinkedLabel="Link folios →"
        onLinkUnlinked={hasUnlinkedFolios ? () => openLink("account_filter") : undefined}
        actions={
          <>
            {summary.data && folioIds.length > 0 && (
              <InsightHeaderPillButton
                label="Analytics"
                icon="analytics"
                tooltip="View portfolio analytics"
                onClick={() => {
                  trackFunds("analytics_opened");
                  // The selection travels as router state and not in the path, so the analytics
                  // page is handed the accounts chosen here.
                  navigate(ANALYTICS, { state: { selectedAccounts: selected } });
                }}
              />
            )}
            <Button
              variant="contained"
              size="small"
              startIcon={<MinimalistIcon name="upload" size="sm" />}
              onClick={openImport}
            >
              Import Statement
            </Button>
          </>
        }
      >
        {body()}
      </HoldingsPage>
      <ImportStatementModal
        open={dialog === "import"}
        onClose={closeDialog}
        onSuccess={() => reload({ selectAll: true })}
      />
      <DeleteMutualFundsDataModal
        open={dialog === "delete"}
        onClose={closeDialog}
        onDataChanged={() => {
          // The folio on display may be among those just deleted. Closing it first also drops an
          // answer still on its way, which would otherwise fill the dialog with what is gone.
          closeFolio();
          return reload({ selectAll: true });
        }}
      />
      <LinkMutualFundFoliosModal
        open={dialog === "link" || dialog === "link-unlinked"}
        onClose={closeDialog}
        onDataChanged={() => reload()}
        initialSelectedBuckets={dialog === "link-unlinked" ? UNLINKED : undefined}
      />
      <RealizedPAndLModal
        open={dialog === "realized"}
        onClose={closeDialog}
        folioIds={folioIds}
        context={{ kind: "portfolio_selection", accountCount: selected.length }}
      />
      {folioDialog}
    </>
  );
}

/**
 * The names serve as keys only; their number makes five blocks of three lines each.
 */
const FIGURES = ["value", "invested", "gain", "return", "xirr"];

function Placeholder() {
  return (
    <PagePlaceholder>
      <Skeleton width={140} sx={{ mb: 2 }} />
      <MetricGrid>
        {FIGURES.map((name) => (
          <Box key={name}>
            <Skeleton width="70%" sx={{ fontSize: "0.875rem" }} />
            <Skeleton width="50%" sx={{ fontSize: "1.25rem" }} />
            <Skeleton width="60%" sx={{ fontSize: "0.75rem" }} />
          </Box>
        ))}
      </MetricGrid>
    </PagePlaceholder>
  );
}

/** Folios that couldn't be worked out aren't nothing. */
function isEmpty({ unrealized, hasErrors }: MutualFundPortfolioSummary): boolean {
  // Both figures must be exactly zero. Worth 0 with 5,000 invested is a loss to be shown, not
  // emptiness. If `unrealized` is absent both are undefined, which isn't zero, so that doesn't
  // count as empty either.
  const { currentMarketValue, totalInvestedValue } = unrealized ?? {};
  return !hasErrors && currentMarketValue === 0 && totalInvestedValue === 0;
}
