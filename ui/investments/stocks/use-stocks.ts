/** Everything that the page has read: the family accounts, and what those selected hold. */
import { useEffect, useMemo, useState } from "react";
import type { DematBucket, StockViews } from "../../../common/records/stocks";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { messageOf } from "../../shell/message-of";
import { useSnackbar } from "../../shell/snackbar";
import { useFamilyAccounts } from "../page/use-family-accounts";
import { dataOf, useReading } from "../page/use-reading";
import { resolveDpIdsForBuckets } from "./stock-values";
import { stocksService } from "./stocks-service";

export type StockViewType = keyof StockViews;

/** The rows together with what they are. */
export type ViewedRows = {
  [View in StockViewType]: { view: View; rows: readonly StockViews[View][] };
}[StockViewType];

export function useStocks(view: StockViewType) {
  const { showSnackbar } = useSnackbar();
  const [isRefreshing, setRefreshing] = useState(false);
  const family = useFamilyAccounts<DematBucket>(stocksService.getAccountsSummary, (error) => {
    logger.error("StocksPage: loadAccountsSummary failed", error);
    const reason = messageOf(error);
    showSnackbar(reason || "Failed to load family accounts", "error");
  });
  const { selection, occasion, readFigures, reload } = family;
  const { accounts, selected } = selection;
  const dpIds = useMemo(() => resolveDpIdsForBuckets(accounts, selected), [accounts, selected]);

  // The same demat accounts are the same question, whoever they belong to.
  const question = dpIds.length > 0 ? [...dpIds].sort().join() : null;
  const summary = useReading("StocksPage: loadSummary failed", question, occasion, async () =>
    dataOf(await stocksService.getStockPortfolioSummary(dpIds)),
  );
  const holdings = useReading(
    "StocksPage: loadDetailedView failed",
    question && `${view}:${question}`,
    occasion,
    async () => {
      const rows = dataOf(await stocksService.getStockDetailedView({ dpIds, viewType: view }));
      return { view, rows } as ViewedRows;
    },
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    reload();
    // After a refresh from any screen, and after the daily one.
    return desktopBridge()?.events.background.onStockPriceUpdateComplete((update) => {
      setRefreshing(false);
      showSnackbar(update.message, update.success ? "success" : "error");
      if (update.success) readFigures();
    });
  }, []);

  return {
    selection,
    accountsState: family.state,
    summary,
    holdings,
    reload,
    isRefreshing,
    /** What came of it is told to everybody, here too. */
    async refreshPrices() {
      setRefreshing(true);
      await stocksService.updateEquityPrices();
      setRefreshing(false);
    },
  };
}
