/** What a set of folios has brought in through redemptions and dividends, month by month. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import ToggleButton from "@mui/material/ToggleButton";
import ToggleButtonGroup from "@mui/material/ToggleButtonGroup";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useId, useRef, useState } from "react";
import type { RealizedPAndLResult } from "../../../../common/records/funds";
import { logger } from "../../../shell/bridge/logger";
import { useLatestAnswer } from "../../../shell/latest-answer";
import { unlessQuick } from "../../../shell/page/loading";
import { trackFunds } from "../../fund-events";
import { formatUnits } from "../../fund-texts";
import { STILL_TO_COME } from "../../wide-dialog";
import { type KnownFolio, useFolioDetail } from "../folio/use-folio-detail";
import { mutualFundsService } from "../funds-service";
import { OpeningBalancesWarning, type OpeningBalanceTexts } from "../opening-balances-warning";
import type { RealizedView } from "./heat";
import { MonthTransactions } from "./month-transactions";
import { type RealizedPAndLContext, RealizedPAndLContextLine } from "./realized-context";
import { RealizedSummary } from "./realized-summary";
import { RealizedYears } from "./realized-years";

interface RealizedPAndLPanelProps {
  folioIds: readonly number[];
  /** Without one the line above the figures counts the folios. */
  context?: RealizedPAndLContext;
  /** On a page, whose own heading may say what it belongs to, or in a dialog. */
  variant?: "embedded" | "modal";
}

/**
 * One of three things is drawn: the spinner, an error with a retry button, or figures(). The folio
 * dialog is drawn beside whichever it is, so it doesn't depend on the figures staying on screen.
 */
export function RealizedPAndLPanel(props: RealizedPAndLPanelProps) {
  const { folioIds, context, variant = "embedded" } = props;
  const { result, problem, isLoading, isRetry, load, fail } = useRealized(folioIds);
  // A folio that can't be loaded reports through the same fail as the figures. Its message
  // therefore takes their place, and Retry there loads the realized figures again.
  const { openFolio, folioDialog } = useFolioDetail(() => fail("Failed to load folio details"));
  const [view, setView] = useState<RealizedView>("realizedPAndL");
  // Holds the month's key in an object and not as a bare string. Each click makes a new object,
  // which is how MonthTransactions notices that the same month was opened again.
  const [openMonth, setOpenMonth] = useState<{ month: string } | null>(null);
  const years = result?.financialYearBreakdown ?? [];
  // Looked up in the current result on each drawing, so after a reload the section shows the new
  // data for the same key. While the result is cleared there is no match and the section
  // disappears. A month without transactions never matches.
  const month = years
    .flatMap(({ monthlyBreakdown }) => monthlyBreakdown)
    .find((each) => each.month === openMonth?.month && each.transactions.length > 0);
  const opener = useRef<Element>(null);
  const id = useId();

  // Both ways to a folio, the warning and the transaction table, pass through here, so each is
  // tracked with its source before the dialog opens.
  const open = (folio: KnownFolio, source: "opening_balance_warning" | "transaction_table") => {
    trackFunds("redemptions_folio_clicked", { source });
    openFolio(folio);
  };

  // A function, so that nothing in it is built while loading or after a failure. It must cope with
  // a missing result: an empty folio list is neither loading nor a problem, and gets here with no
  // years and an undefined summary.
  const figures = () => (
    <>
      {(variant === "modal" || context) && (
        <RealizedPAndLContextLine context={context} folioCount={folioIds.length} />
      )}
      {result && hasNoActivity(result) && (
        <Alert severity="info">
          No redemptions or dividends yet. Realized P&L will appear here once you redeem units or
          receive dividends.
        </Alert>
      )}
      <OpeningBalancesWarning
        foliosWithOpeningBalances={result?.foliosWithOpeningBalances}
        customMessage={partialTexts(result?.foliosWithOpeningBalances[0]?.openingUnits)}
        onViewFolioDetail={(id, folioNumber) =>
          open({ id, folioNumber }, "opening_balance_warning")
        }
      />
      <RealizedSummary summary={result?.summary} />
      <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
        <Typography id={`${id}-history`} variant="h5" component="h3">
          Redemptions History
        </Typography>
        <ToggleButtonGroup
          exclusive
          size="small"
          aria-labelledby={`${id}-history`}
          value={view}
          onChange={(_, chosen: RealizedView | null) => {
            // An exclusive group reports null when the pressed button is pressed again. Ignoring
            // that keeps one view chosen at all times.
            if (!chosen) return;
            trackFunds("redemptions_view_toggled", {
              view: chosen === "realizedPAndL" ? "pnl" : "redemption",
            });
            setView(chosen);
          }}
        >
          <ToggleButton value="realizedPAndL">P&L</ToggleButton>
          <ToggleButton value="redemptionAmount">Amount</ToggleButton>
        </ToggleButtonGroup>
      </Box>
      <RealizedYears
        years={years}
        view={view}
        openMonth={month}
        onOpenMonth={(chosen) => {
          trackFunds("redemptions_month_clicked");
          // Remembered before the section appears, so that closing it can give keyboard focus back
          // to the element it was on.
          opener.current = document.activeElement;
          setOpenMonth({ month: chosen.month });
        }}
      />
      {month && (
        <MonthTransactions
          month={month}
          opening={openMonth}
          onViewFolio={(folio) => open(folio, "transaction_table")}
          onClose={() => {
            setOpenMonth(null);
            // The close button vanishes together with the section. Without this step the keyboard
            // position would be lost with it.
            (opener.current as HTMLElement | null)?.focus();
          }}
        />
      )}
    </>
  );

  return (
    <Box sx={[panel, variant === "embedded" && { maxWidth: 900 }]}>
      {isLoading ? (
        // Who tries again keeps the dialog in sight.
        <Box className={isRetry ? undefined : STILL_TO_COME} sx={[unlessQuick, waiting]}>
          <CircularProgress size={32} />
          <Typography variant="body2" sx={{ mt: 1.5 }}>
            Loading realized P&L data...
          </Typography>
        </Box>
      ) : problem ? (
        <Alert
          severity="error"
          action={
            <Button variant="text" size="small" color="inherit" onClick={load}>
              Retry
            </Button>
          }
        >
          {problem}
        </Alert>
      ) : (
        figures()
      )}
      {folioDialog}
    </Box>
  );
}

/**
 * The text that JSON.stringify gives for an empty list. It is compared with wanted, so both must
 * keep the same form.
 */
const NO_FOLIOS = "[]";

/**
 * Loads the figures whenever the content of the list changes. It also hands out fail, so the panel
 * can show other errors in the same place, and load for the retry button.
 */
function useRealized(folioIds: readonly number[]) {
  const [result, setResult] = useState<RealizedPAndLResult>();
  const [problem, fail] = useState("");
  // The same folios may come as another list each time.
  const wanted = JSON.stringify(folioIds);
  // Starts as true when there are folios, because the effect runs only after the first drawing.
  // Otherwise empty figures would show for a moment.
  const [isLoading, setLoading] = useState(wanted !== NO_FOLIOS);
  // Turns true at the first failure and stays so. Later loads then draw the spinner without the
  // STILL_TO_COME class.
  const [isRetry, setRetry] = useState(false);
  const latest = useLatestAnswer();

  const load = useCallback(() => {
    // The old result and message go first, so figures of the former folios are never shown under a
    // new selection.
    setResult(undefined);
    fail("");
    setLoading(wanted !== NO_FOLIOS);
    // An empty list sends no request. Dropping here matters because a question about earlier
    // folios may still be under way.
    if (wanted === NO_FOLIOS) return latest.drop();
    // The ids are read back from the text, which leaves wanted as the callback's only dependency
    // on the list. Using folioIds directly would tie it to the array's identity again.
    latest.ask(
      mutualFundsService.getRealizedPAndL(JSON.parse(wanted)),
      (answer) => {
        setLoading(false);
        setResult(answer);
      },
      (error) => {
        logger.error("Error fetching realized P&L data:", error);
        trackFunds("redemptions_load_failed");
        setLoading(false);
        setRetry(true);
        fail("Failed to load realized P&L data. Please try again.");
      },
    );
  }, [wanted, latest]);
  // Runs at the start and each time load changes, that is, when the text of the ids does.
  useEffect(load, [load]);
  return { result, problem, isLoading, isRetry, load, fail };
}

/**
 * True only when both totals are exactly 0 and nothing hints at partial data. With redemptions of
 * 0 and dividends of 120 it is false, and so it is with two zeros and one folio that has an
 * opening balance.
 */
function hasNoActivity({ summary, foliosWithOpeningBalances }: RealizedPAndLResult): boolean {
  const { totalRedemptionValue, totalDividendReceived, isNotApplicable } = summary;
  const nothing = totalRedemptionValue === 0 && totalDividendReceived === 0;
  return nothing && !isNotApplicable && foliosWithOpeningBalances.length === 0;
}

/**
 * Takes the units of the first folio in the list, which matter only in the text for a single
 * folio. The text for several names no number.
 */
function partialTexts(openingUnits: number | undefined): OpeningBalanceTexts {
  const header =
    "Partial statement detected - Import complete transaction history for accurate P&L";
  // Tested against undefined and not for truth, so 0 opening units are formatted as a number.
  const units = openingUnits === undefined ? "N/A" : formatUnits(openingUnits);
  return {
    single: {
      header,
      explanation: `This folio has opening balance of ${units} units and do not cover full investment history.`,
    },
    multiple: {
      header,
      explanation:
        "Some folios have opening balances and do not cover full investment history. See affected folios below.",
      ctaText:
        "Please import statements with complete investment history to get accurate P&L. Zelvanti automatically handles duplicate transactions.",
    },
  };
}

const waiting = {
  display: "grid",
  placeContent: "center",
  justifyItems: "center",
  height: 200,
};

const panel = {
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  gap: 2,
};
