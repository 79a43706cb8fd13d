/** What the first run shows of the funds imported so far: all of them, then each family account. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import type { FundBucket, MutualFundPortfolioSummary } from "../../../../common/records/funds";
import { counted } from "../../../../common/text";
import { logger } from "../../../shell/bridge/logger";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { MinimalistIcon } from "../../../shell/icons";
import { useLatestAnswer } from "../../../shell/latest-answer";
import { getContentCardSxNoHover } from "../../../shell/page/content-card";
import { SensitiveCurrency } from "../../../shell/privacy/sensitive-data";
import { knownXirr } from "../../performance-texts";
import { mutualFundsService } from "../funds-service";
import { PortfolioSummaryCard } from "../portfolio-summary-card";

/**
 * The summary covers all accounts together. An account's own summary is optional, because a failed
 * read of one mustn't hide the others.
 */
interface Portfolio {
  summary: MutualFundPortfolioSummary;
  accounts: { account: FundBucket; summary?: MutualFundPortfolioSummary }[];
}

/** There is none before the first import. */
export function useImportedPortfolio() {
  // Null covers three cases: not read yet, nothing imported, or a first read that failed. The step
  // then shows its introduction as soon as loading ends.
  const [portfolio, setPortfolio] = useState<Portfolio | null>(null);
  // Starts as true because the first read begins in an effect, after the first render; otherwise
  // the introduction would flash up before it.
  const [isLoading, setLoading] = useState(true);
  const latest = useLatestAnswer();
  // React calls the outer function once and keeps the inner one as the state. So load stays the
  // same function for the component's whole life, and the effect below runs it at mount and not
  // after each render.
  const [load] = useState(() => () => {
    setLoading(true);
    latest.ask(
      readPortfolio(),
      (found) => {
        // An empty answer leaves earlier figures standing, and so does a failure, which is only
        // logged. Loading ends either way, or the buttons would stay disabled.
        if (found) setPortfolio(found);
        setLoading(false);
      },
      (error) => {
        logger.error("Failed to load portfolio data:", error);
        setLoading(false);
      },
    );
  });
  // Load returns nothing, so React gets no cleanup from it. Later calls come from the import
  // dialog's onSuccess.
  useEffect(load, [load]);
  return { portfolio, isLoading, load };
}

/**
 * Reads in two stages, since the accounts' identifiers are needed to ask for the figures. The
 * total is asked for with all identifiers at once, not added up from the accounts.
 */
async function readPortfolio(): Promise<Portfolio | null> {
  const accounts = await mutualFundsService.getAccountsSummary();
  // Without accounts there is nothing to ask for, and null tells the caller so without counting as
  // a failure.
  if (accounts.length === 0) return null;
  const all = await mutualFundsService.getPortfolioSummary(
    accounts.map(({ identifier }) => identifier),
  );
  // A refused total fails the whole read, unlike a refused single account: the rejection ends up
  // in load's error handler.
  if (!all.success) throw new Error(all.message);
  return {
    summary: all.data,
    accounts: await Promise.all(
      accounts.map(async (account) => ({ account, summary: await readAccount(account) })),
    ),
  };
}

async function readAccount({
  identifier,
}: FundBucket): Promise<MutualFundPortfolioSummary | undefined> {
  // Errors are caught here because one rejection would fail the Promise.all of the caller, and
  // with it the total that was already read.
  try {
    const answer = await mutualFundsService.getPortfolioSummary([identifier]);
    // A refusal gives undefined without a log entry; a thrown error is logged below and ends in
    // undefined too.
    return answer.success ? answer.data : undefined;
  } catch (error) {
    logger.error("Failed to load per-account portfolio summary:", error);
  }
}

/**
 * The inner summary in the list shadows the outer one: the card gets the total, each row its own
 * account's figures or undefined.
 */
export function ImportedPortfolio({ summary, accounts }: Portfolio) {
  return (
    <Box sx={{ display: "grid", gap: 1.5 }}>
      <PortfolioSummaryCard
        summaryData={summary}
        showStatementPeriod={false}
        showOpeningBalancesWarning={false}
        showRealizedPAndLButton={false}
        showTitle={false}
        density="onboarding"
        labelOverrides={{ totalInvested: "Invested", absoluteReturn: "Return" }}
      />
      {accounts.map(({ account, summary }) => (
        <AccountRow key={account.identifier} account={account} summary={summary} />
      ))}
    </Box>
  );
}

function AccountRow({ account, summary }: Portfolio["accounts"][number]) {
  const { name, metadata, folioIds } = account;
  // Without a summary an empty object is passed on. A null result shows a dash in the default
  // colour. Otherwise one decimal is kept, so 12.34 reads "12.3% XIRR", and only values below zero
  // are red; zero itself is green.
  const xirr = knownXirr(summary ?? {});
  return (
    <Box sx={[getContentCardSxNoHover, row]}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography noWrap sx={{ fontWeight: 600 }}>
          {name}
        </Typography>
        <Typography noWrap variant="body2">
          {[metadata?.pan || metadata?.email, counted(folioIds.length, "folio")]
            .filter(Boolean)
            .join(" • ")}
        </Typography>
      </Box>
      <Box sx={{ textAlign: "right" }}>
        <SensitiveCurrency
          value={formatCurrencyShort(summary?.unrealized.currentMarketValue ?? 0)}
          sx={{ fontWeight: 600 }}
        />
        <Typography
          sx={[
            { fontSize: "body2.fontSize", fontVariantNumeric: "tabular-nums" },
            xirr !== null && { color: xirr < 0 ? "error.dark" : "success.dark" },
          ]}
        >
          {xirr === null ? "—" : `${xirr.toFixed(1)}% XIRR`}
        </Typography>
      </Box>
      <Box sx={{ display: "flex", color: "success.main" }}>
        <MinimalistIcon name="circle-check" size="md" />
      </Box>
    </Box>
  );
}

/**
 * Comes after the shared card style in the sx array, so these values win wherever both set the
 * same property.
 */
const row = { display: "flex", alignItems: "center", gap: 2, px: 2, py: 1.25 };
