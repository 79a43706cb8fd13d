/** Everything that the page has read: the family accounts, and the figures of those selected. */
import { useEffect, useState } from "react";
import type { FundBucket, FundViews, FundViewType } from "../../../common/records/funds";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { type ReloadOptions, useFamilyAccounts } from "../page/use-family-accounts";
import { dataOf, useReading } from "../page/use-reading";
import { mutualFundsService } from "./funds-service";

/** The groups together with how they are grouped. */
export interface ViewedGroups<View extends FundViewType = FundViewType> {
  view: View;
  groups: readonly FundViews[View][];
}

/**
 * Reads in two stages: the family accounts give a selection, and the selection decides what is
 * asked for the summary and the groups. The dates of the prices are read apart from both.
 */
export function usePortfolio(view: FundViewType) {
  const family = useFamilyAccounts<FundBucket>(mutualFundsService.getAccountsSummary, (error) =>
    logger.error("Failed to fetch the accounts:", error),
  );
  const { selection, occasion } = family;
  const [prices, setPrices] = useState<{ navDate?: string | null; updatedAt?: string | null }>({});
  const latestPrices = useLatestAnswer();

  const { selected } = selection;
  // The selected accounts as one text, such as "4,9", so that equal selections make equal
  // questions. Null stands for nothing selected, and the groups' question passes that null on.
  const question = selected.length > 0 ? selected.join() : null;
  const summary = useReading("Failed to fetch portfolio summary:", question, occasion, async () =>
    dataOf(await mutualFundsService.getPortfolioSummary([...selected])),
  );
  // The view is part of the question, so a change of view asks for the groups again but leaves the
  // summary as it is.
  const groups = useReading(
    `Failed to fetch ${view} view:`,
    question && `${view}:${question}`,
    occasion,
    async () => {
      const query = { selectedAccounts: [...selected], viewType: view };
      // Returned together with the view it was asked for. Drawing code can then read the groups by
      // their own view, even if another has been chosen since.
      const groups = dataOf(await mutualFundsService.getDetailedView(query));
      return { view, groups };
    },
  );

  // The two dates succeed or fail separately: one that answers without success keeps its last
  // value. If either call rejects, both stay as they were and the error is logged.
  const readPrices = () =>
    latestPrices.ask(
      Promise.all([
        mutualFundsService.getLatestNavDate(),
        mutualFundsService.getLatestUpdateTime(),
      ]),
      ([nav, update]) =>
        setPrices((last) => ({
          navDate: nav.success ? nav.date : last.navDate,
          updatedAt: update.success ? update.date : last.updatedAt,
        })),
      (error) => logger.error("Failed to fetch the dates of the NAVs:", error),
    );

  const reload = async (options?: ReloadOptions) => {
    // The accounts come first, and the price dates are read only once they have finished.
    await family.reload(options);
    await readPrices();
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    reload();
    // Whatever the subscription returns becomes the effect's cleanup. Without a desktop bridge it
    // is undefined, and there is nothing to undo.
    return desktopBridge()?.events.background?.onNavUpdateComplete((update) => {
      logger.debug("Background NAV update completed:", update);
      // A failed background update is logged but reads nothing again.
      if (update.success) reload();
    });
  }, []);

  return { selection, accountsState: family.state, summary, groups, ...prices, reload };
}
