/** What needs the user's attention among the folios, and the schemes that weigh most. */

import { groupBy } from "../../../common/group-by";
import { percentOf } from "../../../common/money";
import type { AnalyticsOverview } from "../../../common/records/funds";
import { parseNominees } from "../store/folios";
import { detailsOf, type Holding } from "./holding";
import { latestNavDate } from "./performance";
import { combineWorth, folioWorth } from "./worth";

const TOP_HOLDINGS = 10;

export function analyticsOverview(holdings: readonly Holding[]): AnalyticsOverview {
  const folios = holdings.map((holding) => {
    const details = detailsOf(holding);
    return { holding, details, ...folioWorth(details) };
  });
  const valued = folios
    .filter(({ currentMarketValue }) => currentMarketValue > 0)
    .map(({ holding }) => holding);
  const regularPlans = attentionList(
    valued.filter(({ plan_type }) => isRegularPlan(plan_type)),
    (holding) => ({ ...itemOf(holding), planType: holding.plan_type?.trim() ?? "" }),
  );
  const missingNominees = attentionList(
    valued.filter(({ nominees }) => isNomineesMissing(nominees)),
    itemOf,
  );
  const totalMarketValue = combineWorth(folios).currentMarketValue;
  const schemes = [...groupBy(folios, ({ holding }) => holding.isin)].map(([isin, held]) => {
    const { currentMarketValue } = combineWorth(held);
    return {
      isin,
      schemeName: held[0]!.holding.scheme_name,
      currentMarketValue,
      portfolioPercent: percentOf(currentMarketValue, totalMarketValue),
      folioCount: held.length,
    };
  });
  return {
    attention: { regularPlans, missingNominees },
    allClear: !regularPlans && !missingNominees,
    topHoldings: {
      totalMarketValue,
      navAsOf: latestNavDate(folios),
      items: schemes
        .sort((a, b) => b.currentMarketValue - a.currentMarketValue)
        .slice(0, TOP_HOLDINGS),
    },
  };
}

function attentionList<Item>(holdings: readonly Holding[], item: (holding: Holding) => Item) {
  if (holdings.length === 0) return null;
  return {
    folioCount: holdings.length,
    schemeCount: new Set(holdings.map(({ isin }) => isin)).size,
    items: holdings.map(item),
  };
}

function itemOf({ id, folio_number, scheme_name, profile_name }: Holding) {
  return {
    folioId: id,
    folioNumber: folio_number,
    schemeName: scheme_name,
    profileName: profile_name,
  };
}

function isRegularPlan(planType: string | null): boolean {
  return /regular/i.test(planType ?? "");
}

/** Statements print the numbers of three nominees also where there is none. */
function isNomineesMissing(nominees: string | null): boolean {
  return !parseNominees(nominees).some((name) => name.trim());
}
