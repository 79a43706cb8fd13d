/** What the family has for its old age, over all three schemes. */
import Box from "@mui/material/Box";
import { useEffect } from "react";
import { useNavigate } from "react-router";
import { epfValue, npsTotalValue, ppfValue } from "../../../common/retirement-values";
import { track } from "../../shell/analytics";
import { formatTimeAgo } from "../../shell/formats/dates";
import { formatCurrencyLong } from "../../shell/formats/money";
import { EmptyState } from "../../shell/page/empty-state";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { FamilyAccountFilter } from "../../shell/people/account-filter";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { FixedIncomeAddMenu } from "./adding-accounts";
import { BalanceCard, lastSynced } from "./balance-card";
import { type Accounts, type SchemeName, shownEntries, useFreshAccounts } from "./section";

const SCHEMES: { name: SchemeName; value(account: never): number }[] = [
  { name: "epf", value: epfValue },
  { name: "ppf", value: ppfValue },
  { name: "nps", value: npsTotalValue },
];

export function FixedIncomeOverview() {
  const section = useFreshAccounts();
  const { lists, unread, isLoading, selection, reload } = section;
  const navigate = useNavigate();
  useEffect(() => track("retirement_overview_viewed"), []);

  const schemes = SCHEMES.map(({ name, value }) => {
    const entries = section.areOwnersKnown(name) ? shownEntries(section, name) : undefined;
    const accounts = entries?.map(({ account }) => account as Accounts[SchemeName]);
    const sum = accounts?.reduce((total, account) => total + value(account as never), 0);
    return { name, accounts: accounts ?? [], sum };
  });
  const isComplete = schemes.every(({ sum }) => sum !== undefined);
  const total = schemes.reduce((all, { sum = 0 }) => all + sum, 0);
  const hasAccounts = SCHEMES.some(({ name }) => lists[name]?.length);
  const isEmpty = isComplete && !hasAccounts;
  const showsNothing = isComplete && hasAccounts && selection.selected.length > 0 && total === 0;
  const synced = (accounts: readonly Accounts[SchemeName][]) => formatTimeAgo(lastSynced(accounts));

  return (
    <PageContainer>
      <PageHeading title="Retirement accounts" subtitle="Summary of EPF, PPF and NPS accounts" />
      <Box sx={{ display: "grid", gap: 3 }}>
        <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 1 }}>
          <FamilyAccountFilter
            accounts={selection.accounts.map(({ option }) => option)}
            selectedAccounts={selection.selected}
            onAccountsChange={selection.select}
          />
          <FixedIncomeAddMenu />
        </Box>
        <UnreadNotice
          problems={isComplete ? [...new Set(Object.values(unread))] : section.problems}
          isLoading={isLoading}
          onRetry={() => reload()}
        />
        <BalanceCard
          isLoading={Object.keys(lists).length === 0}
          total={isComplete ? total : undefined}
          caption={
            isComplete
              ? `Last updated: ${synced(schemes.flatMap(({ accounts }) => accounts))}`
              : undefined
          }
          shares={
            isEmpty || showsNothing
              ? undefined
              : schemes.map(({ name, accounts, sum = 0 }) => ({
                  id: name,
                  label: name.toUpperCase(),
                  value: sum,
                  amounts: [["Total balance", formatCurrencyLong(sum)]],
                  note: `Last updated: ${synced(accounts)}`,
                }))
          }
          whole="retirement balance"
          emptyMessage="No balance to display"
          onShareClick={(name) => navigate(`/assets/fixed-income/${name}`)}
        />
        {isEmpty && Object.keys(unread).length === 0 && (
          <EmptyState
            headline="No retirement accounts yet"
            description="Link EPF from the EPFO portal, or add EPF, PPF, and NPS accounts."
            action={<FixedIncomeAddMenu />}
          />
        )}
        {showsNothing && (
          <EmptyState
            headline="No retirement balance for selected family accounts"
            description="Try selecting different family accounts in the filter above."
          />
        )}
      </Box>
    </PageContainer>
  );
}
