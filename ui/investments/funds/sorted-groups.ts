/** The order in which groups of holdings are drawn and listed. */
import type { DetailedViewGroup } from "../../../common/records/funds";
import { byExactLetters } from "../../../common/text";
import { knownXirr } from "../performance-texts";
import type { SortBy } from "./controls";

type Group = Pick<DetailedViewGroup, "unrealized" | "xirr" | "xirrMeta"> & {
  accountName?: string;
  schemeName?: string;
  category?: string;
  amcName?: string;
};

const FIGURES = {
  marketValue_desc: ({ unrealized }: Group) => unrealized?.currentMarketValue ?? 0,
  absoluteReturn_desc: ({ unrealized }: Group) => unrealized?.totalGainLossPercentage ?? 0,
  // No yearly return is less than any loss.
  xirr_desc: (group: Group) => knownXirr(group) ?? Number.NEGATIVE_INFINITY,
};

/** Equal ones stay as the core sent them. */
export function sortedGroups<Item extends Group>(groups: readonly Item[], sortBy: SortBy): Item[] {
  if (sortBy === "name_asc")
    return groups.toSorted((a, b) => byExactLetters.compare(nameOf(a), nameOf(b)));
  const figure = FIGURES[sortBy];
  return groups.toSorted((a, b) => {
    const [first, second] = [figure(a), figure(b)];
    return first === second ? 0 : second - first;
  });
}

function nameOf({ accountName, schemeName, category, amcName }: Group): string {
  return accountName ?? schemeName ?? category ?? amcName ?? "";
}
