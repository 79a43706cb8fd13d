/** One analytics page about the folios of the selected family accounts. */
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { EmptyState } from "../../shell/page/empty-state";
import { AnalyticsFolioCountLine } from "../fund-texts";
import { LoadFailure } from "../page/load-failure";
import { useMutualFundsAnalyticsFilter } from "./filter";

interface AnalyticsPageProps {
  title: string;
  /** What it shows, for the sentence that asks for a selection. */
  content: string;
  children(folioIds: readonly number[]): ReactNode;
}

export function AnalyticsPage({ title, content, children }: AnalyticsPageProps) {
  const { folioIds, hasSelection, hasFailed, reloadAccounts } = useMutualFundsAnalyticsFilter();
  if (hasFailed) return <LoadFailure of="mutual funds" onRetry={reloadAccounts} />;
  if (!hasSelection) {
    return (
      <EmptyState
        headline="No family accounts selected"
        description={`Please select at least one family account to view ${content}.`}
      />
    );
  }
  return (
    <>
      <AnalyticsPageHeader title={title} folioCount={folioIds.length} />
      {children(folioIds)}
    </>
  );
}

function AnalyticsPageHeader({ title, folioCount }: { title: string; folioCount: number }) {
  return (
    <header style={{ marginBottom: 24 }}>
      <Typography variant="h4" component="h2">
        {title}
      </Typography>
      <AnalyticsFolioCountLine folioCount={folioCount} />
    </header>
  );
}
