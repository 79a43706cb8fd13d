/** What of the selected folios needs attention, and where most of the money lies. */
import { useEffect } from "react";
import { trackFunds } from "../../fund-events";
import { type KnownFolio, useFolioDetail } from "../../funds/folio/use-folio-detail";
import { mutualFundsService } from "../../funds/funds-service";
import { AnalyticsPage } from "../analytics-page";
import { Figures, useFigures } from "../figures";
import { OverviewAttentionSection } from "./attention";
import { useSchemeDetail } from "./scheme-dialog";
import { OverviewTopHoldingsSection } from "./top-holdings";

/**
 * The selected folio ids come from AnalyticsPage through its child function, so the panel holds no
 * selection of its own.
 */
export function OverviewPage() {
  return (
    <AnalyticsPage title="Overview" content="portfolio insights">
      {(folioIds) => <OverviewPanel folioIds={folioIds} />}
    </AnalyticsPage>
  );
}

/**
 * Loads the overview for the given folios and owns both dialogs. They stand beside Figures, not
 * inside it, so they don't depend on what Figures draws.
 */
function OverviewPanel({ folioIds }: { folioIds: readonly number[] }) {
  // Ids 3 and 7 give the key "3,7". An empty list joins to an empty string, which is turned into
  // null.
  const overview = useFigures("Error loading analytics overview:", folioIds.join() || null, () =>
    mutualFundsService.getAnalyticsOverview({ folioIds: [...folioIds] }),
  );
  const { error } = overview;
  // Runs when the error changes, not on every render, so one failure is reported once.
  useEffect(() => {
    if (error) trackFunds("analytics_overview_load_failed");
  }, [error]);

  const { openFolio, folioDialog } = useFolioDetail();
  // Both ways to a folio pass through here, so that the event tells which one was taken.
  const open = (folio: KnownFolio, source: "attention" | "scheme_detail") => {
    trackFunds("analytics_overview_folio_clicked", { source });
    openFolio(folio);
  };
  const { openScheme, schemeDialog } = useSchemeDetail(folioIds, (folio) =>
    open(folio, "scheme_detail"),
  );

  return (
    <>
      <Figures of={overview} failure="Failed to load overview.">
        {({ attention, allClear, topHoldings }) => (
          <>
            <OverviewAttentionSection
              allClear={allClear}
              {...attention}
              onFolioClick={(folio) => open(folio, "attention")}
            />
            <OverviewTopHoldingsSection {...topHoldings} onSchemeClick={openScheme} />
          </>
        )}
      </Figures>
      {schemeDialog}
      {folioDialog}
    </>
  );
}
