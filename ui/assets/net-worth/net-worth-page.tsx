/** The first page after every sign-in: one figure, and what it is made of. */
import Box from "@mui/material/Box";
import { useEffect } from "react";
import { track } from "../../shell/analytics";
import { EmptyState } from "../../shell/page/empty-state";
import { outdated } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { NetWorthAllocationBar } from "./allocation-bar";
import { NetWorthBreakdownColumns } from "./breakdown-columns";
import { NetWorthPinnedNoteTeaser } from "./pinned-note";
import { NetWorthTopSection } from "./top-section";
import { useNetWorth } from "./use-net-worth";
import { useNetWorthWelcomeTour } from "./welcome-tour";

/**
 * Reads the household's balance once through `useNetWorth` and hands it to every section. Two
 * snapshots are in play: `netWorth.figures` feeds the amounts, the bar and the columns, while
 * `snapshot` gives the date of the prices and the pinned note. A problem adds a notice with a
 * retry above the rest but does not replace it.
 */
export function NetWorthPage() {
  const netWorth = useNetWorth();
  const { snapshot, isLoading, isNobodySelected, problem } = netWorth;
  // The empty list ties the event to the mounting of the page, so new figures or another selection
  // do not count as a view.
  useEffect(() => track("networth_page_viewed"), []);
  useNetWorthWelcomeTour();

  // At most one of the two flags is true: `isPending` needs the figures to be missing,
  // `isOutdated` needs them to be there. With nobody selected there is nothing to wait for, so no
  // placeholders appear.
  const figures = {
    snapshot: netWorth.figures,
    isPending: isLoading && !netWorth.figures && !isNobodySelected,
    isOutdated: isLoading && netWorth.figures !== null,
  };
  // `figures` must be spread after `netWorth`, as both have a `snapshot` and the later one wins.
  // The empty state takes the place of bar and columns only; heading, account filter and note
  // stay, so that accounts can be selected again.
  return (
    <PageContainer>
      <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 3 }}>
        {problem && (
          <UnreadNotice
            severity="warning"
            problems={[`${problem.message} Amounts below may be incomplete.`]}
            isLoading={false}
            onRetry={problem.retry}
          />
        )}
        <NetWorthTopSection {...netWorth} {...figures} lastUpdated={snapshot?.meta.lastUpdated} />
        {isNobodySelected ? (
          <EmptyState
            headline="No family accounts selected"
            description="Please select at least one family account to view net worth."
          />
        ) : (
          <Box sx={[{ display: "grid", gap: 3 }, figures.isOutdated && outdated]}>
            <NetWorthAllocationBar {...figures} />
            <NetWorthBreakdownColumns {...figures} />
          </Box>
        )}
        <NetWorthPinnedNoteTeaser snapshot={snapshot} isLoading={isLoading} />
      </Box>
    </PageContainer>
  );
}
