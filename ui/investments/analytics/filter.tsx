/** What all analytics pages share: the selected family accounts, and the folios that these hold. */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { useLocation } from "react-router";
import type { FundBucket } from "../../../common/records/funds";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { useAccountSelection } from "../../shell/people/account-selection";
import { resolveAnalyticsFolioIds } from "../account-folios";
import { mutualFundsService } from "../funds/funds-service";

interface MutualFundsAnalyticsFilterContext {
  accounts: readonly FundBucket[];
  selectedAccounts: readonly string[];
  setSelectedAccounts(identifiers: readonly string[]): void;
  folioIds: readonly number[];
  hasSelection: boolean;
  loading: boolean;
  /** Nobody knows yet which accounts there are. */
  hasFailed: boolean;
  reloadAccounts(): void;
}

const FilterContext = createContext<MutualFundsAnalyticsFilterContext | null>(null);

export function useMutualFundsAnalyticsFilter(): MutualFundsAnalyticsFilterContext {
  const value = useContext(FilterContext);
  if (!value) {
    throw new Error(
      "useMutualFundsAnalyticsFilter must be used within MutualFundsAnalyticsFilterProvider",
    );
  }
  return value;
}

export function MutualFundsAnalyticsFilterProvider({ children }: { children: ReactNode }) {
  // The page that opens these ones hands its own selection over.
  const { state: opening } = useLocation();
  const selection = useAccountSelection<FundBucket>(opening?.selectedAccounts);
  const [progress, setProgress] = useState<"loading" | "known" | "failed">("loading");
  const latest = useLatestAnswer();
  const { accounts, selected, select, receive } = selection;

  const value = useMemo(
    () => ({
      accounts,
      selectedAccounts: selected,
      setSelectedAccounts: select,
      folioIds: resolveAnalyticsFolioIds(accounts, selected),
      hasSelection: accounts.length > 0 && selected.length > 0,
      loading: progress === "loading",
      hasFailed: progress === "failed",
      reloadAccounts() {
        setProgress("loading");
        latest.ask(
          mutualFundsService.getAccountsSummary(),
          (accounts) => {
            receive(accounts);
            setProgress("known");
          },
          (error) => {
            logger.error("Failed to fetch the accounts:", error);
            setProgress("failed");
          },
        );
      },
    }),
    [accounts, selected, select, receive, progress, latest],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the pages open
  useEffect(() => value.reloadAccounts(), []);
  return <FilterContext value={value}>{children}</FilterContext>;
}
