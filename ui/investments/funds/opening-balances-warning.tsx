/** Warns of folios that began before their first statement, so that some figures can't be whole. */
import Alert from "@mui/material/Alert";
import type { FolioXirrDetails } from "../../../common/records/funds";
import { buildXirrNATooltip } from "../performance-texts";

interface Texts {
  header: string;
  explanation: string;
  ctaText?: string;
}

export type FolioWithOpeningBalance = Pick<
  FolioXirrDetails,
  "folioId" | "folioNumber" | "schemeName" | "openingUnits"
>;

interface OpeningBalancesWarningProps {
  foliosWithOpeningBalances: readonly FolioWithOpeningBalance[] | null | undefined;
  onViewFolioDetail(folioId: number, folioNumber: string): void;
  /** Takes the place of the usual usage event. */
  onWarningToggled?(isExpanded: boolean): void;
  customMessage?: { single: Texts; multiple: Texts };
}

export function OpeningBalancesWarning(props: OpeningBalancesWarningProps) {
  if (!props.foliosWithOpeningBalances?.length) return null;
  const xirrMeta = { hasAnyFolioWithOpeningBalance: true };
  return <Alert severity="warning">{buildXirrNATooltip({ xirrMeta })}</Alert>;
}
