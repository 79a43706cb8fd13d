/** What all analytics pages share: the selected family accounts, and the folios that these hold. */
import { createContext, type ReactNode, useContext, useEffect, useMemo } from "react";
import { useLocation } from "react-router";
import type { FundBucket } from "../../../common/records/funds";
import { logger } from "../../shell/bridge/logger";
import { resolveAnalyticsFolioIds } from "../account-folios";
import { mutualFundsService } from "../funds/funds-service";
import { useFamilyAccounts } from "../page/use-family-accounts";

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
  const { selection, state, reload } = useFamilyAccounts<FundBucket>(
    mutualFundsService.getAccountsSummary,
    (error) => logger.error("Failed to fetch the accounts:", error),
    opening?.selectedAccounts,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the pages open
  useEffect(() => void reload(), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reload` does the same each time
  const value = useMemo(() => {
    const { accounts, selected, select } = selection;
    return {
      accounts,
      selectedAccounts: selected,
      setSelectedAccounts: select,
      folioIds: resolveAnalyticsFolioIds(accounts, selected),
      hasSelection: accounts.length > 0 && selected.length > 0,
      loading: state === "loading",
      hasFailed: state === "failed",
      reloadAccounts: () => void reload(),
    };
  }, [selection, state]);
  return <FilterContext value={value}>{children}</FilterContext>;
}
