/** The household's net worth, large, and the totals behind it. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Skeleton from "@mui/material/Skeleton";
import Typography from "@mui/material/Typography";
import type { NetWorthBucket, NetWorthSnapshot } from "../../../common/records/net-worth";
import { DayChangeLine } from "../../shell/charts/day-change";
import { formatTimeAgo } from "../../shell/formats/dates";
import { WHEN_ENLARGED } from "../../shell/frame/layout";
import { Meanwhile, outdated } from "../../shell/page/loading";
import { PageHeading } from "../../shell/page/page-heading";
import { FamilyAccountFilter } from "../../shell/people/account-filter";
import { maskTooltipContent } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { Amount } from "../../shell/records/amount";
import { insuranceSummaryMetricValueSx } from "../../shell/records/look";
import { SummaryTile, SummaryTiles } from "../../shell/records/summary-tile";
import { NetWorthPortfolioHealthHeaderLink } from "./portfolio-health";

/**
 * Draws the account filter, the net worth in large type and a tile for each of these totals.
 * Amounts come from `snapshot.totals`: placeholders replace them while `isPending`, and they stay
 * under one common style while `isOutdated`. Nothing about the selection is kept here; a change in
 * the filter goes up through `select` and comes back as new props. The second word of each pair
 * must be a key of the totals, which `as const` lets TypeScript check.
 */
const TOTALS = [
  ["Total assets", "totalAssets"],
  ["Total liabilities", "totalLiabilities"],
  ["Total life cover", "totalLifeCover"],
] as const;

interface NetWorthTopSectionProps {
  /** Every figure reads "—" without it. */
  snapshot: NetWorthSnapshot | null;
  /** Placeholders stand for the figures, which have never been read. */
  isPending: boolean;
  /**
   * Marks the figures only. The heading and the account filter lie outside the styled box.
   */
  isOutdated: boolean;
  /** Of the prices. Missing while nobody knows. */
  lastUpdated: string | null | undefined;
  /**
   * While empty, the filter is invisible and cannot be used, but its room stays taken.
   */
  accounts: readonly NetWorthBucket[];
  selected: readonly string[];
  select(identifiers: string[]): void;
}

export function NetWorthTopSection(props: NetWorthTopSectionProps) {
  const { snapshot, isPending, isOutdated, lastUpdated, accounts, selected, select } = props;
  const { isDataHidden } = usePrivacy();
  // Undefined without a snapshot. The amounts then get undefined, and neither the day's change nor
  // the advice to add assets is rendered.
  const totals = snapshot?.totals;
  // Fixed heights keep the page still: the placeholder is as tall as the amount, and the line for
  // the day's change has its 24px even when empty. The account labels are masked here before they
  // reach the filter. For the date, undefined means not known yet and gives a dash, whereas null
  // is passed on to `formatTimeAgo`. The advice needs totals, so it does not flash up during the
  // first reading, when there is no number to compare with 0.
  return (
    <div>
      <PageHeading title="Net Worth" subtitle="Your family's complete financial picture">
        <Box sx={tools}>
          {/* Keeps its room while there is no account to choose. */}
          <FamilyAccountFilter
            align="right"
            accounts={accounts.map((account) => ({
              ...account,
              secondaryLabel: maskTooltipContent(account.secondaryLabel, isDataHidden),
            }))}
            selectedAccounts={selected}
            onAccountsChange={select}
            sx={{ visibility: accounts.length > 0 ? "visible" : "hidden" }}
          />
          <NetWorthPortfolioHealthHeaderLink />
        </Box>
      </PageHeading>
      <Box sx={isOutdated ? outdated : undefined}>
        <Box sx={hero}>
          <div>
            <Box id="zelvanti-net-worth-hero" sx={figure}>
              {isPending ? (
                <Skeleton variant="rounded" width={280} height={56} />
              ) : (
                <Amount label="Net worth" value={totals?.netWorth} sx={heroAmount} />
              )}
            </Box>
            <Box sx={{ display: "flow-root", height: 24, mt: 1 }}>
              {totals && <DayChangeLine dayChange={totals.marketDayChange} />}
            </Box>
            <Typography variant="caption" component="div">
              Last updated ·{" "}
              {lastUpdated === undefined ? <Meanwhile>—</Meanwhile> : formatTimeAgo(lastUpdated)}
            </Typography>
          </div>
          {totals && totals.netWorth <= 0 && (
            <Alert severity="info">
              Start by adding your investments and assets. Your net worth will appear here.
            </Alert>
          )}
        </Box>
        <SummaryTiles>
          {TOTALS.map(([label, total]) => (
            <SummaryMetricCard
              key={label}
              label={label}
              amount={totals?.[total]}
              isPending={isPending}
            />
          ))}
        </SummaryTiles>
      </Box>
    </div>
  );
}

interface SummaryMetricCardProps {
  label: string;
  /**
   * Undefined while there is no snapshot; 0 is a real total.
   */
  amount: number | undefined;
  isPending: boolean;
}

/**
 * Draws its own placeholder in the place of the value, so the tile is told that it is not loading.
 * The placeholder has the text style of the amount, which gives it the same line height.
 */
function SummaryMetricCard({ label, amount, isPending }: SummaryMetricCardProps) {
  return (
    <SummaryTile
      label={label}
      value={
        isPending ? (
          <Skeleton width="60%" sx={insuranceSummaryMetricValueSx} />
        ) : (
          <Amount label={label} value={amount} sx={insuranceSummaryMetricValueSx} />
        )
      }
      isLoading={false}
    />
  );
}

const tools = {
  display: "flex",
  flexWrap: "wrap",
  alignItems: "center",
  gap: 1.5,
};

/**
 * The advice gets at most 380px beside the amount and may shrink, as its lower limit is 0. Under
 * `WHEN_ENLARGED` there is one column, so the advice moves below the amount.
 */
const hero = {
  display: "grid",
  gridTemplateColumns: "auto minmax(0, 380px)",
  justifyContent: "space-between",
  alignItems: "center",
  gap: 3,
  mb: 3,
  [WHEN_ENLARGED]: { gridTemplateColumns: "minmax(0, 1fr)" },
};

/** The welcome tour has a frame around it, and a card below. */
const figure = { width: "fit-content", height: 56, scrollMarginBottom: 220 };

/**
 * The line height equals the fixed 56px of the box around it and of the placeholder. The amount
 * must stay on one line, since a second would run out of that box into the day's change.
 */
const heroAmount = {
  fontSize: "3rem",
  fontWeight: 500,
  lineHeight: "56px",
  letterSpacing: "-0.02em",
  whiteSpace: "nowrap",
};
