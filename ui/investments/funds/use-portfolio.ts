/** Everything that the page has read: the family accounts, and the figures of those selected. */
import { useEffect, useRef, useState } from "react";
import type { FundBucket, FundViews, FundViewType } from "../../../common/records/funds";
import type { MessageResult } from "../../../common/records/results";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { useAccountSelection } from "../../shell/people/account-selection";
import { mutualFundsService } from "./funds-service";
import { useReading } from "./use-reading";

/** The groups together with how they are grouped. */
export interface ViewedGroups<View extends FundViewType = FundViewType> {
  view: View;
  groups: readonly FundViews[View][];
}

interface ReloadOptions {
  /** After an import or a deletion, which no earlier choice of accounts may hide. */
  selectAll?: boolean;
}

export function usePortfolio(view: FundViewType) {
  const selection = useAccountSelection<FundBucket>();
  const [accountsState, setAccountsState] = useState<"loading" | "known" | "failed">("loading");
  const [prices, setPrices] = useState<{ navDate?: string | null; updatedAt?: string | null }>({});
  const [occasion, setOccasion] = useState(0);
  const selectsAll = useRef(false);
  const latestAccounts = useLatestAnswer();
  const latestPrices = useLatestAnswer();

  const { selected } = selection;
  const question = selected.length > 0 ? selected.join() : null;
  const summary = useReading("Failed to fetch portfolio summary:", question, occasion, async () =>
    dataOf(await mutualFundsService.getPortfolioSummary([...selected])),
  );
  const groups = useReading(
    `Failed to fetch ${view} view:`,
    question && `${view}:${question}`,
    occasion,
    async () => {
      const query = { selectedAccounts: [...selected], viewType: view };
      const groups = dataOf(await mutualFundsService.getDetailedView(query));
      return { view, groups };
    },
  );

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

  const reload = async ({ selectAll = false }: ReloadOptions = {}) => {
    selectsAll.current ||= selectAll;
    setAccountsState((last) => (last === "failed" ? "loading" : last));
    await latestAccounts.ask(
      mutualFundsService.getAccountsSummary(),
      (accounts) => {
        selection.receive(accounts, { selectAll: selectsAll.current });
        selectsAll.current = false;
        setAccountsState("known");
        setOccasion((last) => last + 1);
      },
      (error) => {
        logger.error("Failed to fetch the accounts:", error);
        // What is known of them stays.
        setAccountsState((last) => (last === "known" ? last : "failed"));
        setOccasion((last) => last + 1);
      },
    );
    await readPrices();
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    reload();
    const events = desktopBridge()?.events;
    const ends = [
      events?.background?.onNavUpdateComplete((update) => {
        logger.debug("Background NAV update completed:", update);
        if (update.success) reload();
      }),
      // Also of an import that was begun before this page was opened, or loaded anew.
      events?.file?.onMutualFundStatementProgress(({ message }) => {
        if (message === "Done") reload({ selectAll: true });
      }),
    ];
    return () => {
      for (const end of ends) end?.();
    };
  }, []);

  return { selection, accountsState, summary, groups, ...prices, reload };
}

function dataOf<Data>(answer: MessageResult<{ data: Data }>): Data {
  if (answer.success) return answer.data;
  throw new Error(answer.message);
}
