/*
 * Hands the folio ids chosen on the shared analytics page to the panel of realized figures.
 */
import { RealizedPAndLPanel } from "../funds/realized/realized-panel";
import { AnalyticsPage } from "./analytics-page";

export function RealizedGainsPage() {
  return (
    <AnalyticsPage title="Realized Gains" content="realized gains">
      {(folioIds) => <RealizedPAndLPanel folioIds={folioIds} />}
    </AnalyticsPage>
  );
}
