/** How the money went into the funds and out of them. */
import Box from "@mui/material/Box";
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { useEffect, useState } from "react";
import type { InvestmentHistory } from "../../../../common/records/funds";
import { EmptyState } from "../../../shell/page/empty-state";
import { pageTab } from "../../../shell/page/tabbed-page-layout";
import { trackFunds } from "../../fund-events";
import { useFolioDetail } from "../../funds/folio/use-folio-detail";
import { mutualFundsService } from "../../funds/funds-service";
import { OpeningBalancesWarning } from "../../funds/opening-balances-warning";
import { AnalyticsPage } from "../analytics-page";
import { dayIn, periodOf } from "../days";
import { Figures, useFigures } from "../figures";
import { InvestmentHistoryLastTwelveMonthsSection } from "./last-twelve-months";
import { InvestmentHistoryTransactionsModal, type Period } from "./period-transactions";
import { InvestmentHistoryTimelineChart } from "./timeline";

type HistoryTab = "recent" | "lifetime";

/**
 * The chosen tab is held here, above the render function that AnalyticsPage calls with the folio
 * ids, and passed down as a controlled value. The panel below can therefore be unmounted and
 * mounted again without falling back to "recent".
 */
export function InvestmentHistoryPage() {
  // Outlasts a moment without any account.
  const [tab, setTab] = useState<HistoryTab>("recent");
  return (
    <AnalyticsPage title="Investment History" content="investment history">
      {(folioIds) => (
        <InvestmentHistoryPanel
          folioIds={folioIds}
          tab={tab}
          onTabChange={(chosen) => {
            // MUI Tabs calls onChange only for a tab that is not already selected, so this event
            // counts switches, not clicks on the open tab.
            trackFunds("investment_history_tab_selected", { tab: chosen });
            setTab(chosen);
          }}
        />
      )}
    </AnalyticsPage>
  );
}

interface InvestmentHistoryPanelProps {
  folioIds: readonly number[];
  tab: HistoryTab;
  onTabChange(tab: HistoryTab): void;
}

/**
 * The rest object "tabs" holds tab and onTabChange, which this component passes on to the tabbed
 * content without reading them.
 */
function InvestmentHistoryPanel({ folioIds, ...tabs }: InvestmentHistoryPanelProps) {
  // The joined ids are the key of the request: [3, 7] gives "3,7", and the same ids in another
  // order give a different key. An empty selection joins to an empty string, which || turns into
  // null. The ids are spread into a new array because the prop is readonly.
  const history = useFigures("Error loading investment history:", folioIds.join() || null, () =>
    mutualFundsService.getInvestmentHistory({ folioIds: [...folioIds] }),
  );
  const { error } = history;
  // Tracking sits in an effect that depends on the error, so rendering again with the same error
  // value adds no second event. Done during render, it would count every render.
  useEffect(() => {
    if (error) trackFunds("investment_history_load_failed");
  }, [error]);
  // openFolio is called from the warning inside the loaded content, while folioDialog is rendered
  // beside Figures. An open dialog therefore does not hang on what Figures currently shows.
  const { openFolio, folioDialog } = useFolioDetail();

  // Figures gets this function as its child and supplies the data. A successful answer with
  // hasData false leads to the empty state, which is separate from the failure text below.
  const content = (data: InvestmentHistory) =>
    data.hasData ? (
      <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
        <OpeningBalancesWarning
          foliosWithOpeningBalances={data.foliosWithOpeningBalances}
          customMessage={PARTIAL_STATEMENT}
          onViewFolioDetail={(id, folioNumber) => openFolio({ id, folioNumber })}
          onWarningToggled={(expanded) =>
            trackFunds("investment_history_warning_toggled", { expanded })
          }
        />
        <InvestmentHistoryTabbedContent folioIds={folioIds} data={data} {...tabs} />
      </Box>
    ) : (
      <EmptyState
        headline="No investment history yet"
        description="Import mutual fund statements for the selected family accounts to see activity and net investment over time."
      />
    );

  return (
    <>
      <Figures of={history} failure="Failed to load investment history.">
        {content}
      </Figures>
      {folioDialog}
    </>
  );
}

interface TabbedContentProps extends InvestmentHistoryPanelProps {
  data: InvestmentHistory;
}

/**
 * Both tabs feed one period state and one dialog. Each click handler turns its own record, a month
 * or a financial year, into the common Period shape, so the dialog need not know where it was
 * opened from. A timeline can be null, and then the lifetime tab draws no chart.
 */
function InvestmentHistoryTabbedContent(props: TabbedContentProps) {
  const { folioIds, data, tab, onTabChange } = props;
  const [period, setPeriod] = useState<Period | null>(null);
  // kind goes only into the tracked event, and the dialog works from chosen alone. A month
  // starting on 1 April 2024 gets the title "April 2024" and needs no subtitle, while a financial
  // year shows its label as title and its exact dates as subtitle.
  const open = (kind: "month" | "fy", chosen: Period) => {
    trackFunds("investment_history_period_clicked", { period: kind });
    setPeriod(chosen);
  };
  return (
    <>
      <Tabs
        value={tab}
        onChange={(_, chosen: HistoryTab) => onTabChange(chosen)}
        sx={{ minHeight: 40, borderBottom: 1, borderColor: "divider" }}
      >
        <Tab value="recent" label="Last 12 months" sx={pageTab} />
        <Tab value="lifetime" label="Lifetime" sx={pageTab} />
      </Tabs>
      {tab === "recent" && (
        <InvestmentHistoryLastTwelveMonthsSection
          data={data.lastTwelveMonths}
          onMonthClick={({ monthStart, monthEnd }) =>
            open("month", {
              title: dayIn(monthStart, "MMMM yyyy"),
              dateFrom: monthStart,
              dateTo: monthEnd,
            })
          }
        />
      )}
      {tab === "lifetime" && data.netInvestmentTimeline && (
        <InvestmentHistoryTimelineChart
          timeline={data.netInvestmentTimeline}
          onFyClick={({ fyLabel, fyStartDate, fyEndDate }) =>
            open("fy", {
              title: fyLabel,
              subtitle: periodOf(fyStartDate, fyEndDate, "d MMM yyyy"),
              dateFrom: fyStartDate,
              dateTo: fyEndDate,
            })
          }
        />
      )}
      <InvestmentHistoryTransactionsModal
        period={period}
        onClose={() => setPeriod(null)}
        folioIds={folioIds}
      />
    </>
  );
}

const HEADER = "Partial statement detected — import complete history for an accurate timeline";
const SIMULATED = "Net investment over time is simulated from available transactions only.";
const WHAT_TO_DO =
  "Import statements with complete investment history for the most accurate view. Zelvanti automatically handles duplicate transactions.";

/**
 * The warning takes one set of texts for a single folio and one for several. Only the first
 * sentence of the explanation differs, so the shared parts are constants. They stand below the
 * components that use them, which works because they are read during render, after the module has
 * been evaluated.
 */
const PARTIAL_STATEMENT = {
  single: {
    header: HEADER,
    explanation: `This folio has an opening balance and does not cover the full investment period. ${SIMULATED}`,
    ctaText: WHAT_TO_DO,
  },
  multiple: {
    header: HEADER,
    explanation: `Some folios have opening balances and do not cover the full investment period. ${SIMULATED}`,
    ctaText: WHAT_TO_DO,
  },
};
