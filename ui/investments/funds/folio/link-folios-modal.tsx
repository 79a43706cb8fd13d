/** Decides folio by folio which family member it belongs to. */
import type { ReactNode } from "react";
import type { FundBucket, LinkableFolio } from "../../../../common/records/funds";
import { familyAccountOptions } from "../../../shell/people/account-options";
import { trackFunds } from "../../fund-events";
import { LinkDialog } from "../../linking/link-dialog";
import type { LinkKind } from "../../linking/link-kind";
import { FolioDetailCard } from "../delete/folio-detail-card";
import { mutualFundsService } from "../funds-service";

const folios: LinkKind<LinkableFolio, FundBucket> = {
  called: "folios",
  introduction:
    "Assign or change family member for each folio. Manually assigned links are preserved during re-import.",
  search: {
    label: "Search folio number or scheme name",
    placeholder: "Search folio number or scheme name…",
  },
  searched: ({ folioNumber, schemeName, investorName }) => [folioNumber, schemeName, investorName],
  Card: FolioCard,
  getAccounts: mutualFundsService.getAccountsSummary,
  options: (accounts) => familyAccountOptions("mutualFunds", accounts),
  list: mutualFundsService.getFoliosForLink,
  setProfile: mutualFundsService.setFolioProfile,
  unlink: mutualFundsService.unlinkFolio,
  track: (event) => trackFunds(`folio_${event}`),
};

function FolioCard({ row, footer }: { row: LinkableFolio; footer: ReactNode }) {
  return <FolioDetailCard folio={row} footer={footer} />;
}

interface LinkMutualFundFoliosModalProps {
  open: boolean;
  onClose(): void;
  /** After each saved change. */
  onDataChanged(): unknown;
  /** The family accounts whose folios are listed at first; without them, all. */
  initialSelectedBuckets?: readonly string[];
}

export function LinkMutualFundFoliosModal(props: LinkMutualFundFoliosModalProps) {
  return <LinkDialog kind={folios} {...props} />;
}
