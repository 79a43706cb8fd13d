/** The holdings in four ways: by fund house, category, scheme, or member of the family. */

import { groupBy } from "../../../common/group-by";
import { DecimalMath, percentOf } from "../../../common/money";
import type {
  AccountGroup,
  DetailedViewGroup,
  FundBucket,
  FundViews,
  FundViewType,
  GroupFolio,
} from "../../../common/records/funds";
import { hasOpeningBalance } from "./gains";
import type { Holding } from "./holding";
import {
  type EvaluatedFolio,
  performanceOf,
  realizedBy,
  unrealizedBy,
  withAverageNavs,
} from "./performance";

const { add } = DecimalMath;

export interface HeldFolio extends EvaluatedFolio {
  holding: Holding;
}

type SharedView = Exclude<FundViewType, "Account">;
type Described<View extends SharedView> = Omit<FundViews[View], "marketValuePercentage">;

const VIEWS: {
  [View in SharedView]: {
    key(holding: Holding): string | number;
    group(folios: readonly HeldFolio[], holding: Holding): Described<View>;
  };
} = {
  AMC: {
    key: ({ amc_id }) => amc_id,
    group: (folios, { amc_id, amc_name }) => ({
      ...commonOf(folios),
      amcId: amc_id,
      amcName: amc_name || "Unknown AMC",
      schemeCategoryBreakdown: countCategories(folios),
    }),
  },
  Category: {
    key: categoryOf,
    group: (folios, holding) => ({
      ...commonOf(folios),
      category: categoryOf(holding),
      schemeCategory: holding.scheme_category || "N/A",
    }),
  },
  Scheme: {
    key: ({ isin }) => isin,
    group(folios, holding) {
      const common = commonOf(folios);
      const sum = (name: "totalRedeemedUnits" | "totalCurrentUnits") =>
        folios.reduce((total, { gains }) => add(total, gains.units[name]), 0);
      const units = {
        totalRedeemedUnits: sum("totalRedeemedUnits"),
        totalCurrentUnits: sum("totalCurrentUnits"),
      };
      return {
        ...common,
        ...withAverageNavs(common, units, holding.nav),
        isin: holding.isin,
        schemeName: holding.scheme_name,
        schemeCode: holding.scheme_code,
        schemeType: holding.scheme_type,
        schemeCategory: holding.scheme_category,
        fundCategory: holding.fund_category,
        assetClass: holding.asset_class,
        planType: holding.plan_type,
        planOption: holding.plan_option,
        planSubOption: holding.plan_sub_option,
        nav: holding.nav,
        navDate: holding.nav_date,
        navUpdatedAt: holding.nav_updated_at,
      };
    },
  },
};

/** The largest first. */
export function groupFolios(view: SharedView, folios: readonly HeldFolio[]): DetailedViewGroup[] {
  if (!Object.hasOwn(VIEWS, view)) throw new Error(`Invalid view type: ${view}`);
  const { key, group } = VIEWS[view];
  const groups = groupBy(folios, ({ holding }) => key(holding));
  return withShares([...groups.values()].map((held) => group(held, held[0]!.holding))).sort(
    (a, b) => b.unrealized.currentMarketValue - a.unrealized.currentMarketValue,
  );
}

/** As the accounts come. What they have realized is told as far as it is known. */
export function groupByAccount(
  accounts: readonly FundBucket[],
  folios: readonly HeldFolio[],
): AccountGroup[] {
  const groups = accounts.flatMap(({ identifier, name, type, metadata, folioIds }) => {
    const ids = new Set(folioIds);
    const held = folios.filter(({ holding }) => ids.has(holding.id));
    if (held.length === 0) return [];
    return {
      identifier,
      accountName: name,
      type,
      profileId: metadata?.profileId,
      pan: metadata?.pan ?? null,
      email: metadata?.email ?? null,
      realized: realizedBy(held),
      ...unrealizedBy(held),
      folios: held.map(entryOf),
    };
  });
  return withShares(groups);
}

function commonOf(folios: readonly HeldFolio[]) {
  return {
    ...performanceOf(folios),
    folioCount: folios.length,
    schemeCount: new Set(folios.map(({ holding }) => holding.isin)).size,
    folios: folios.map((folio) => ({
      ...entryOf(folio),
      isin: folio.holding.isin,
      hasOpeningBalance: hasOpeningBalance(folio.details),
    })),
  };
}

function entryOf({ holding, gains }: HeldFolio): GroupFolio {
  return {
    id: holding.id,
    folioNumber: holding.folio_number,
    schemeName: holding.scheme_name,
    investorName: holding.investor_name || holding.profile_name || "Unlinked",
    ...(holding.profile_id !== null && { profileId: holding.profile_id }),
    pan: holding.pan,
    email: holding.email,
    ...gains,
  };
}

function categoryOf({ fund_category }: Holding): string {
  return fund_category || "Unknown";
}

/** "Flexi Cap: 3, Liquid: 1" */
function countCategories(folios: readonly HeldFolio[]): string {
  return [...groupBy(folios, ({ holding }) => categoryOf(holding))]
    .sort(([, a], [, b]) => b.length - a.length)
    .map(([category, { length }]) => `${category}: ${length}`)
    .join(", ");
}

function withShares<Group extends Omit<DetailedViewGroup, "marketValuePercentage">>(
  groups: Group[],
) {
  const total = groups.reduce((sum, { unrealized }) => add(sum, unrealized.currentMarketValue), 0);
  return groups.map((group) => ({
    ...group,
    marketValuePercentage: percentOf(group.unrealized.currentMarketValue, total),
  }));
}
