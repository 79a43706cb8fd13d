/** The one way in which any place opens everything that is known about a folio. */
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import type { FolioTransactionsSummary } from "../../../../common/records/funds";
import { logger } from "../../../shell/bridge/logger";
import { useLatestAnswer } from "../../../shell/latest-answer";
import { messageOf } from "../../../shell/message-of";
import { useSnackbar } from "../../../shell/snackbar";
import { mutualFundsService } from "../funds-service";
import { FolioDetailModal } from "./folio-detail-modal";

/** What the place that opens it knows already. */
export interface KnownFolio {
  id: number;
  folioNumber: string;
  schemeName?: string;
}

interface FolioDetail {
  openFolio(folio: KnownFolio): void;
  closeFolio(): void;
  /** Belongs into what the place draws, whatever else it shows. */
  folioDialog: ReactNode;
}

const FAILURE = "Failed to load folio details";

/** A failure passes by at the foot of the window, unless the place shows it itself. */
export function useFolioDetail(onFailed?: (error: unknown) => void): FolioDetail {
  const { showSnackbar } = useSnackbar();
  const [isOpen, setOpen] = useState(false);
  // Both stay when it closes: it fades with what it showed.
  const [folio, setFolio] = useState<KnownFolio | null>(null);
  const [data, setData] = useState<FolioTransactionsSummary | null>();
  const latest = useLatestAnswer();

  const closeFolio = () => {
    latest.drop();
    setOpen(false);
  };
  const fail = (error: unknown) => {
    logger.error("Error loading folio details:", error);
    closeFolio();
    if (onFailed) onFailed(error);
    else showSnackbar(messageOf(error) || FAILURE, "error");
  };
  const onFailure = useRef(fail);
  useEffect(() => {
    onFailure.current = fail;
  });
  // Always the same one, so that hundreds of cards stay as they are while the place changes.
  const openFolio = useCallback(
    (folio: KnownFolio) => {
      setOpen(true);
      setFolio(folio);
      setData(undefined);
      latest.ask(mutualFundsService.getFolioTransactionsSummary(folio.id), setData, (error) =>
        onFailure.current(error),
      );
    },
    [latest],
  );
  return {
    openFolio,
    closeFolio,
    folioDialog: (
      <FolioDetailModal open={isOpen} onClose={closeFolio} initialFolio={folio} folioData={data} />
    ),
  };
}
