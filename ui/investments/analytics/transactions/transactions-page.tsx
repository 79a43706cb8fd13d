/*
 * Hands the folio ids chosen on the shared analytics page to the panel of transactions.
 */
import { AnalyticsPage } from "../analytics-page";
import { RecentTransactionsPanel } from "./transactions-panel";

export function RecentTransactionsPage() {
  return (
    <AnalyticsPage title="Recent Transactions" content="transactions">
      {(folioIds) => <RecentTransactionsPanel folioIds={folioIds} />}
    </AnalyticsPage>
  );
}
