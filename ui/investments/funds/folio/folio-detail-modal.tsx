/** Everything that the vault knows about one folio. */
import Dialog from "@mui/material/Dialog";
import type { FolioTransactionsSummary } from "../../../../common/records/funds";
import type { KnownFolio } from "./use-folio-detail";

interface FolioDetailModalProps {
  open: boolean;
  onClose(): void;
  initialFolio: KnownFolio | null;
  /** Null when there is no such folio, and undefined until that is known. */
  folioData: FolioTransactionsSummary | null | undefined;
}

export function FolioDetailModal(props: FolioDetailModalProps) {
  const { open, onClose, initialFolio, folioData } = props;
  return (
    <Dialog open={open} onClose={onClose}>
      {folioData?.folio.scheme_name ?? initialFolio?.schemeName}
    </Dialog>
  );
}
