/**
 * The pages of EPF, PPF and NPS and their overview. They share what has been read and one choice of
 * family accounts, which lasts for as long as somebody stays in the section.
 */
import { createContext, type ReactNode, useContext, useEffect } from "react";
import type { AccountSummaryBucket } from "../../../common/records/household";
import type {
  EpfAccount,
  NpsAccount,
  PpfAccount,
  RetirementBucket,
  RetirementEntry,
} from "../../../common/records/retirement";
import { failure } from "../../shell/bridge/facade";
import { type RouteTab, TabbedPageLayout } from "../../shell/page/tabbed-page-layout";
import {
  type FamilyAccountOption,
  familyAccountOptions,
  mergeRetirementBucketsForOverview,
} from "../../shell/people/account-options";
import { shownRecords } from "../../shell/people/account-selection";
import { type RecordLists, useRecordLists } from "../../shell/records/record-lists";
import type { RecordSource, RecordSources } from "../../shell/records/record-page";
import { usePortalOutcome } from "./epf/epf-portal";
import { epfService, npsService, ppfService } from "./retirement-services";

export interface Accounts {
  epf: EpfAccount;
  ppf: PpfAccount;
  nps: NpsAccount;
}

export type SchemeName = keyof Accounts;
export type Rows = { [Name in SchemeName]: RetirementEntry<Accounts[Name]> };

/** A family account, with the ids of what it holds in each scheme. */
interface FamilyAccount extends AccountSummaryBucket {
  option: FamilyAccountOption;
  ids: { [Name in SchemeName]: readonly number[] };
}

const TAB_ROUTES: RouteTab[] = [
  { label: "Overview", path: "/assets/fixed-income/overview" },
  { label: "EPF", path: "/assets/fixed-income/epf" },
  { label: "PPF", path: "/assets/fixed-income/ppf" },
  { label: "NPS", path: "/assets/fixed-income/nps" },
];

const source = <Name extends SchemeName>(
  name: Name,
  load: RecordSource<Rows, Name, FamilyAccount>["load"],
): RecordSource<Rows, Name, FamilyAccount> => ({
  load,
  entries: "accounts",
  unloaded: `Failed to load ${name.toUpperCase()} accounts`,
  record: ({ account }) => account,
  idsOf: ({ ids }) => ids[name],
});

const sources: RecordSources<Rows, FamilyAccount> = {
  title: "Retirement",
  failure: "Something went wrong loading retirement accounts.",
  accounts: {
    summaries: {
      epf: epfService.getAccountsSummary,
      ppf: ppfService.getAccountsSummary,
      nps: npsService.getAccountsSummary,
    },
    join: ({ epf, ppf, nps }: { [Name in SchemeName]: RetirementBucket[] }) =>
      mergeRetirementBucketsForOverview(epf, ppf, nps).map((option) => {
        const idsIn = (buckets: readonly RetirementBucket[]) =>
          buckets.find(({ identifier }) => identifier === option.identifier)?.accountIds ?? [];
        return { ...option, option, ids: { epf: idsIn(epf), ppf: idsIn(ppf), nps: idsIn(nps) } };
      }),
  },
  lists: {
    epf: source("epf", () =>
      epfService
        .listAccounts()
        .then(
          (accounts) => ({ success: true, accounts }) as const,
          failure("Failed to load EPF accounts"),
        ),
    ),
    ppf: source("ppf", ppfService.listAccounts),
    nps: source("nps", npsService.listAccounts),
  },
};

type Section = RecordLists<Rows, FamilyAccount>;

const RetirementFilterContext = createContext<Section | null>(null);

function RetirementFilterProvider({ children }: { children: ReactNode }) {
  const section = useRecordLists(sources);
  // People look at any of the pages while the portal's window still reads.
  usePortalOutcome(() => section.reload({ selectAll: true }));
  return <RetirementFilterContext value={section}>{children}</RetirementFilterContext>;
}

export function FixedIncomeLayout() {
  return (
    <RetirementFilterProvider>
      <TabbedPageLayout tabs={TAB_ROUTES} />
    </RetirementFilterProvider>
  );
}

export function useRetirementFilter(): Section {
  const section = useContext(RetirementFilterContext);
  if (!section) throw new Error("useRetirementFilter must be used within RetirementFilterProvider");
  return section;
}

/** For the pages: whichever is opened has everything read again. */
export function useFreshAccounts(): Section {
  const section = useRetirementFilter();
  const { isLoading, reload } = section;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    if (!isLoading) reload();
  }, []);
  return section;
}

/** What of a scheme the chosen family accounts hold; nothing while it couldn't be read yet. */
export function shownEntries<Name extends SchemeName>(
  { lists, selection }: Section,
  name: Name,
): readonly Rows[Name][] | undefined {
  const isShown = shownRecords(
    { accounts: holdersOf(selection.accounts, name), selected: selection.selected },
    ({ ids }) => ids[name],
  );
  return lists[name]?.filter(({ account }) => isShown(account.id));
}

function holdersOf(accounts: readonly FamilyAccount[], name: SchemeName): FamilyAccount[] {
  return accounts.filter(({ ids }) => ids[name].length > 0);
}

/** A scheme's own page offers only who has accounts there, and leaves the choice of the others alone. */
export function useProductRetirementFilter({ selection }: Section, name: SchemeName) {
  const holders = holdersOf(selection.accounts, name);
  const isHolder = (identifier: string) =>
    holders.some((account) => account.identifier === identifier);
  return {
    options: familyAccountOptions(
      "retirement",
      holders.map(({ option, ids }) => ({
        ...option,
        accountIds: [...ids[name]],
        accountCount: ids[name].length,
      })),
    ),
    selectedForProduct: selection.selected.filter(isHolder),
    setSelectedForProduct: (identifiers: readonly string[]) =>
      selection.select([
        ...selection.selected.filter((identifier) => !isHolder(identifier)),
        ...identifiers,
      ]),
    /** The first account that belongs to nobody. */
    unlinkedId: holders.find(({ type }) => type === "NON_LINKED")?.ids[name][0],
  };
}
