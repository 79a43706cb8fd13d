/** What is held, in groups: as a chart, or as a list of cards. */
import Box from "@mui/material/Box";
import Divider from "@mui/material/Divider";
import Typography from "@mui/material/Typography";
import { type ComponentType, memo, type ReactNode, useDeferredValue, useMemo } from "react";
import type { FundViews, FundViewType, GroupFolio } from "../../../common/records/funds";
import { logger } from "../../shell/bridge/logger";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { outdated } from "../../shell/page/loading";
import { useBriefly } from "../../shell/use-briefly";
import { ChartPlaceholder } from "../page/placeholders";
import {
  AccountChartView,
  AMCChartView,
  CategoryChartView,
  type ChartProps,
} from "./allocation/donut-charts";
import { SchemeChartView } from "./allocation/scheme-chart";
import {
  AccountDetailsCard,
  AMCDetailsCard,
  CategoryDetailsCard,
  SchemeDetailsCard,
} from "./cards/holdings-cards";
import { type DisplayMode, DisplayToggle, type SortBy, SortOptions, ViewOptions } from "./controls";
import { sortedGroups } from "./sorted-groups";
import type { ViewedGroups } from "./use-portfolio";

/** How long a card that a chart led to is told so. */
const TARGET_MS = 1500;

/** How the holdings are looked at. The page keeps it, whatever it shows in place of them meanwhile. */
export interface Look {
  /**
   * The one field that changes what is read; the page hands it to `usePortfolio`.
   */
  view: FundViewType;
  display: DisplayMode;
  /**
   * Orders the chart's groups too, though it can be changed only while the list is shown.
   */
  sortBy: SortBy;
}

export const FIRST_LOOK: Look = {
  view: "Account",
  display: "overview",
  sortBy: "marketValue_desc",
};

interface HoldingsPanelProps {
  look: Look;
  /**
   * Takes just the fields that change, so a control needn't know the rest of the look.
   */
  onLookChange(change: Partial<Look>): void;
  /** As they were last read, perhaps for another view or selection. */
  shown: ViewedGroups | null;
  isOutdated: boolean;
  /** Takes the place of groups that couldn't be read. */
  failure: ReactNode;
  onViewFolioDetail(folio: GroupFolio): void;
  /** Offered while some folios belong to nobody. */
  onLinkUnlinked?(): void;
}

/**
 * Memoized, so that opening a dialog on the page doesn't draw chart and cards again; this holds
 * only while the page passes stable callbacks. Groups go from `shown` through the sort into either
 * `Chart` or `Cards`, and the remaining props go on to the cards untouched.
 */
export const HoldingsPanel = memo((props: HoldingsPanelProps) => {
  const { look, onLookChange, shown, isOutdated, failure, ...cards } = props;
  const { view, display, sortBy } = look;
  const [target, setTarget] = useBriefly<string>(TARGET_MS);
  // The view stays together with its groups. While another view is being read, `look.view` is
  // already the new one and the groups are still the old, so everything below goes by
  // `sorted.view`. Null passes through and leads to the placeholder.
  const sorted = useMemo(
    () => shown && { ...shown, groups: sortedGroups(shown.groups, sortBy) },
    [shown, sortBy],
  );
  // Memoized so that the chart gets the same handler as long as the page's callback stays the
  // same.
  const toCard = useMemo(
    () => (part: { identifier: string }) => {
      // Display and target change together, so the list is mounted with its target known, and
      // `Cards` can include it among the first it draws. The identifier must equal the group's key
      // as text, or no card is found.
      onLookChange({ display: "list" });
      setTarget(part.identifier);
    },
    [onLookChange, setTarget],
  );
  // A failure goes first, then groups, then the placeholder. The note that no data was found waits
  // until the groups are up to date, as an outdated empty list says nothing about the new
  // selection.
  return (
    <Box component="section" aria-label="Holdings" sx={[getContentCardSxNoHover, { p: 2 }]}>
      <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 1.5 }}>
        <ViewOptions
          viewMode={view}
          onViewModeChange={(chosen) => {
            logger.debug("View mode changed to:", chosen);
            onLookChange({ view: chosen });
          }}
        />
        <DisplayToggle
          iconOnly
          displayMode={display}
          onDisplayModeChange={(chosen) => {
            logger.debug("Display mode changed to:", chosen);
            onLookChange({ display: chosen });
            // Whoever switches by hand isn't looking for one card, so a target left from a click
            // in the chart is forgotten.
            setTarget(null);
          }}
        />
      </Box>
      <Divider sx={{ my: 2 }} />
      {failure ??
        (sorted ? (
          <Box sx={isOutdated ? outdated : undefined}>
            <Box sx={heading}>
              <Typography variant="h5" component="h2">
                {VIEWS[sorted.view].title} ({sorted.groups.length})
              </Typography>
              {display === "list" && (
                <SortOptions
                  sortBy={sortBy}
                  onSortChange={(chosen) => onLookChange({ sortBy: chosen })}
                />
              )}
            </Box>
            {display === "overview" ? (
              <Chart {...sorted} onChartClick={toCard} />
            ) : (
              <Box sx={{ display: "grid", gap: 1.5 }}>
                <Cards key={sorted.view} {...sorted} {...cards} targetCardId={target} />
              </Box>
            )}
            {sorted.groups.length === 0 && !isOutdated && (
              <Typography variant="body2" sx={{ my: 2, textAlign: "center", fontStyle: "italic" }}>
                No {sorted.view.toLowerCase()} data found
              </Typography>
            )}
          </Box>
        ) : (
          <ChartPlaceholder />
        ))}
    </Box>
  );
});

interface CardSettings extends Pick<HoldingsPanelProps, "onViewFolioDetail" | "onLinkUnlinked"> {
  /** The card that a click in the chart asked for. */
  targetCardId: string | null;
}

/**
 * All that differs between the views. `Group` ties the four together: chart, key and card of a
 * view take the same kind of group.
 */
interface ViewTable<Group> {
  title: string;
  Chart: ComponentType<ChartProps<Group>>;
  keyOf(group: Group): string | number;
  Card: ComponentType<CardSettings & { group: Group }>;
}

/**
 * The mapped type demands an entry for every view, each with its own type of group, so a new view
 * doesn't compile until it has one. The cards are memoized here, once, since wrapping them during
 * a render would make a new component each time and mount every card again.
 */
const VIEWS: { [View in FundViewType]: ViewTable<FundViews[View]> } = {
  Account: {
    title: "Family Accounts",
    Chart: AccountChartView,
    keyOf: ({ identifier }) => identifier,
    Card: memo(({ group, onLinkUnlinked, ...settings }) => (
      <AccountDetailsCard
        {...settings}
        account={group}
        onLinkUnlinked={group.type === "NON_LINKED" ? onLinkUnlinked : undefined}
      />
    )),
  },
  Category: {
    title: "Mutual Fund Categories",
    Chart: CategoryChartView,
    keyOf: ({ category }) => category,
    Card: memo(({ group, ...settings }) => <CategoryDetailsCard {...settings} category={group} />),
  },
  Scheme: {
    title: "Mutual Fund Schemes",
    Chart: SchemeChartView,
    keyOf: ({ isin }) => isin,
    Card: memo(({ group, ...settings }) => <SchemeDetailsCard {...settings} scheme={group} />),
  },
  AMC: {
    title: "Asset Management Companies",
    Chart: AMCChartView,
    // Keys may be numbers as well as strings, which is why `Cards` turns them into text before it
    // compares.
    keyOf: ({ amcId }) => amcId,
    Card: memo(({ group, ...settings }) => <AMCDetailsCard {...settings} amc={group} />),
  },
};

/**
 * Being generic over the view lets the compiler see that groups and component belong together; a
 * plain union would lose that link.
 */
function Chart<View extends FundViewType>(
  props: ViewedGroups<View> & Pick<ChartProps<FundViews[View]>, "onChartClick">,
) {
  const { view, groups, onChartClick } = props;
  // Hides the function's own name from here on, so the element returned below is the table's chart
  // and not this function again.
  const { Chart }: ViewTable<FundViews[View]> = VIEWS[view];
  return <Chart data={groups} onChartClick={onChartClick} />;
}

/** More than fit a window. */
const FIRST_CARDS = 12;

/**
 * The panel gives this the view as its key, so another view mounts it anew and the short first
 * draw applies again.
 */
function Cards<View extends FundViewType>(props: ViewedGroups<View> & CardSettings) {
  const { view, groups, targetCardId, ...settings } = props;
  const { Card, keyOf }: ViewTable<FundViews[View]> = VIEWS[view];
  // A numeric key 42 matches the target "42". Without a target the comparison is with null, which
  // no text equals.
  const isTarget = (group: FundViews[View]) => String(keyOf(group)) === targetCardId;
  // Nobody has to wait for hundreds of others before the first ones, or the one that is meant and
  // those below it, can be seen.
  const atOnce = groups.findIndex(isTarget) + 1 + FIRST_CARDS;
  // The second argument counts only for the first render: it draws the short list, and a render in
  // the background then draws the rest. With the target at index 30 that is 30 + 1 + 12 = 43
  // cards; with none, `findIndex` gives -1 and 12 remain. When the groups change later, the
  // previous ones stay until the new ones are ready.
  const drawn = useDeferredValue(groups, groups.slice(0, atOnce));
  return drawn.map((group) => (
    <Card
      key={keyOf(group)}
      group={group}
      {...settings}
      // Only the card that is meant has to know.
      targetCardId={isTarget(group) ? targetCardId : null}
    />
  ));
}

/**
 * The minimum height keeps the row from shrinking when the sort options leave it in the overview.
 */
const heading = {
  display: "flex",
  alignItems: "center",
  justifyContent: "space-between",
  minHeight: 32,
  mb: 1.5,
};
