/** Everything that the vault knows about one folio. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import Typography from "@mui/material/Typography";
import { type ReactNode, useId, useState } from "react";
import type { FolioTransactionsSummary } from "../../../../common/records/funds";
import { logger } from "../../../shell/bridge/logger";
import { trackFunds } from "../../fund-events";
import { joined, UNKNOWN_SCHEME } from "../../fund-texts";
import { SECTION_HEADERS } from "../../performance-texts";
import { STILL_TO_COME, WideDialog } from "../../wide-dialog";
import { HoldingsMetrics } from "../metrics";
import { NavLine } from "../nav-line";
import { OpeningBalancesWarning } from "../opening-balances-warning";
import { RealizedPAndLModal } from "../realized/realized-modal";
import { FolioFacts } from "./folio-facts";
import { TransactionHistory, useTransactionHistory } from "./transaction-history";
import type { KnownFolio } from "./use-folio-detail";

interface FolioDetailModalProps {
  open: boolean;
  onClose(): void;
  /** What its opener knew already. */
  initialFolio: KnownFolio | null;
  /** Null when there is no such folio, and undefined until that is known. */
  folioData: FolioTransactionsSummary | null | undefined;
}

export function FolioDetailModal(props: FolioDetailModalProps) {
  const { open, onClose, initialFolio, folioData } = props;
  const folio = folioData?.folio;
  const schemeName = folio?.scheme_name || initialFolio?.schemeName;
  const [hasMoreFacts, setMoreFacts] = useState(false);
  const history = useTransactionHistory(folioData?.actualTransactions);
  const [isRealizedOpen, setRealizedOpen] = useState(false);
  const viewRealized = () => {
    trackFunds("redemptions_history_opened", { source: "folio_detail" });
    setRealizedOpen(true);
  };

  return (
    <WideDialog
      open={open}
      onClose={onClose}
      width={800}
      subtitle={folio && schemeLine(folioData.schemeInfo)}
      title={schemeName || (folio ? UNKNOWN_SCHEME : "Folio Details")}
    >
      {folioData === undefined && (
        <Box className={STILL_TO_COME} sx={{ display: "grid", placeItems: "center", height: 400 }}>
          <CircularProgress aria-label="Loading" />
        </Box>
      )}
      {folioData !== undefined && !folio && <Alert severity="error">Folio data not found.</Alert>}
      {folioData && folio && (
        <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 3 }}>
          <Section title="Folio Details">
            <FolioFacts data={folioData} hasMore={hasMoreFacts} onMoreChange={setMoreFacts} />
          </Section>
          <Section title={SECTION_HEADERS.currentHoldings}>
            <NavLine {...folioData.performance.unrealized} navDate={folioData.schemeInfo.navDate} />
            {folioData.performance.xirrMeta?.hasAnyFolioWithOpeningBalance && (
              <OpeningBalancesWarning
                foliosWithOpeningBalances={[
                  {
                    folioId: folio.id,
                    folioNumber: folio.folio_number,
                    openingUnits: folio.opening_units ?? 0,
                    schemeName: folio.scheme_name,
                  },
                ]}
                onViewFolioDetail={() =>
                  logger.debug("FolioDetailModal: the folio is open already")
                }
              />
            )}
            <HoldingsMetrics
              figures={folioData.performance}
              size="small"
              inFull
              isZeroXirrNeutral
              onViewRealized={viewRealized}
            />
          </Section>
          <Section title="Transaction History">
            <TransactionHistory folio={folio} {...history} />
          </Section>
        </Box>
      )}
      {/* Each of the two dialogs opens the other, so neither exists before it is asked for. */}
      {isRealizedOpen && (
        <RealizedPAndLModal
          open
          onClose={() => setRealizedOpen(false)}
          folioIds={folio ? [folio.id] : []}
          context={{
            kind: "folio",
            folioNumber: folio?.folio_number ?? initialFolio?.folioNumber ?? "",
            schemeName: schemeName || UNKNOWN_SCHEME,
          }}
        />
      )}
    </WideDialog>
  );
}

function schemeLine(schemeInfo: FolioTransactionsSummary["schemeInfo"]): string {
  const { amcName, fundCategory, planType, planOption, planSubOption } = schemeInfo;
  const plan = joined([planOption, planSubOption], " - ");
  return joined([amcName || "Unknown AMC", fundCategory, planType, plan], " • ");
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  const titleId = useId();
  return (
    <Box
      component="section"
      aria-labelledby={titleId}
      sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 1.5 }}
    >
      <Typography id={titleId} variant="h5" component="h3">
        {title}
      </Typography>
      {children}
    </Box>
  );
}
