/** What the selected family accounts own in mutual funds, and what it has become. */
import Box from "@mui/material/Box";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { MutualFundPortfolioSummary } from "../../../common/records/funds";
import { formatDay } from "../../shell/formats/dates";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { insuranceFormSectionTitleSx } from "../../shell/records/look";
import type { KnownFolio } from "./folio/use-folio-detail";
import { HoldingsMetrics, type MetricLabels } from "./metrics";
import { OpeningBalancesWarning } from "./opening-balances-warning";

interface PortfolioSummaryCardProps {
  /** Nothing is drawn without it. */
  summaryData: MutualFundPortfolioSummary | null | undefined;
  onViewFolioDetail?(folio: KnownFolio): void;
  /**
   * The button for it needs both this handler and showRealizedPAndLButton; if either is missing,
   * no button is drawn.
   */
  onViewRealizedPAndL?(): void;
  showStatementPeriod?: boolean;
  showOpeningBalancesWarning?: boolean;
  showRealizedPAndLButton?: boolean;
  showTitle?: boolean;
  /**
   * "onboarding" tightens the padding from 2 to 1.5 and draws the figures in their compact size.
   */
  density?: "default" | "onboarding";
  /**
   * Names that aren't given keep their usual text.
   */
  labelOverrides?: MetricLabels;
}

/**
 * The warning reports a folio as two arguments, which are joined here into the one object that
 * onViewFolioDetail takes. Without that handler the folio links stay visible but do nothing. When
 * the title is hidden and the period is shown, an empty span takes the title's place, because
 * space-between would otherwise move the period to the left.
 */
export function PortfolioSummaryCard(props: PortfolioSummaryCardProps) {
  const { summaryData, onViewFolioDetail, onViewRealizedPAndL, labelOverrides } = props;
  // These parts are shown unless the caller passes false; leaving a prop out turns nothing off.
  const { showStatementPeriod = true, showOpeningBalancesWarning = true } = props;
  const { showRealizedPAndLButton = true, showTitle = true, density = "default" } = props;
  if (!summaryData) return null;
  const isCompact = density === "onboarding";
  return (
    <Box sx={[getContentCardSxNoHover, { display: "grid", gap: 2, p: isCompact ? 1.5 : 2 }]}>
      {(showTitle || showStatementPeriod) && (
        <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 1 }}>
          {showTitle ? (
            <Typography component="h2" sx={insuranceFormSectionTitleSx}>
              Portfolio Summary
            </Typography>
          ) : (
            <span />
          )}
          {showStatementPeriod && <StatementPeriod {...summaryData} />}
        </Box>
      )}
      {showOpeningBalancesWarning && (
        <OpeningBalancesWarning
          foliosWithOpeningBalances={summaryData.foliosWithOpeningBalances}
          onViewFolioDetail={(id, folioNumber) => onViewFolioDetail?.({ id, folioNumber })}
        />
      )}
      <HoldingsMetrics
        figures={summaryData}
        size={isCompact ? "compact" : "large"}
        labels={labelOverrides}
        onViewRealized={showRealizedPAndLButton ? onViewRealizedPAndL : undefined}
      />
    </Box>
  );
}

type StatementDates = Pick<
  MutualFundPortfolioSummary,
  "earliestStatementDate" | "latestStatementDate"
>;

/**
 * Gets the whole summary spread into it, but reads only these two dates.
 */
function StatementPeriod({ earliestStatementDate, latestStatementDate }: StatementDates) {
  // A period needs both ends: with only one of the dates known, it says "No statement data" and
  // shows no half-open range.
  const period =
    earliestStatementDate && latestStatementDate
      ? `${formatDay(earliestStatementDate)} - ${formatDay(latestStatementDate)}`
      : "No statement data";
  return (
    <Tooltip title="Upload latest statements to keep data current" enterDelay={0}>
      <Typography variant="caption">Statement Period: {period}</Typography>
    </Tooltip>
  );
}
