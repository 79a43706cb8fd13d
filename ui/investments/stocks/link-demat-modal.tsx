/** Decides account by account which family member a demat account belongs to. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { DematBucket, DpLinkDetail } from "../../../common/records/stocks";
import { counted } from "../../../common/text";
import { familyAccountOptions } from "../../shell/people/account-options";
import { InlineSensitiveIdentifier, InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { borderedCard, cardTitle } from "../bordered-card";
import { LinkDialog } from "../linking/link-dialog";
import type { LinkKind } from "../linking/link-kind";
import { trackStocks } from "./stock-events";
import { stocksService } from "./stocks-service";

/**
 * All that the shared LinkDialog needs to know about demat accounts. The service's methods are
 * handed over as bare functions, so inside them `this` isn't `stocksService`. The card can be
 * named here before its declaration because function declarations are hoisted.
 */
const dematAccounts: LinkKind<DpLinkDetail, DematBucket> = {
  called: "demat accounts",
  introduction: "Assign or change the family member for each demat account.",
  search: {
    label: "Search demat accounts",
    placeholder: "Search holder name, DP name, or BOID…",
  },
  // The same three fields that the placeholder promises; change both together.
  searched: ({ boid, dpName, holderDisplayName }) => [boid, dpName, holderDisplayName],
  Card: DpLinkDetailCard,
  getAccounts: stocksService.getAccountsSummary,
  options: (accounts) => familyAccountOptions("demat", accounts),
  list: stocksService.getDpsForLink,
  setProfile: stocksService.setDpProfile,
  unlink: stocksService.unlinkDp,
  // Puts "dp_" before the dialog's event name, so "opened" would be tracked as "dp_opened".
  track: (event) => trackStocks(`dp_${event}`),
};

/**
 * The card supplies only the description; what stands in `footer` is made by the caller and placed
 * below it. A missing or empty holder or DP name gets a general wording, so that no line is left
 * blank.
 */
function DpLinkDetailCard({ row, footer }: { row: DpLinkDetail; footer: ReactNode }) {
  const { holderDisplayName, dpName, boid, holdingsCount } = row;
  return (
    <Box sx={borderedCard}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography sx={cardTitle}>
          {holderDisplayName ? <InlineSensitiveName value={holderDisplayName} /> : "Unnamed holder"}
        </Typography>
        <Typography variant="body2">
          {dpName || "Demat account"} · BOID <InlineSensitiveIdentifier value={boid} />
        </Typography>
        <Typography variant="body2">{counted(holdingsCount, "holding")}</Typography>
        {footer}
      </Box>
    </Box>
  );
}

/**
 * Passed on whole to LinkDialog, so a name changed here must match the dialog's own.
 */
interface LinkDematAccountsModalProps {
  open: boolean;
  onClose(): void;
  /** After each saved change. */
  onDataChanged(): unknown;
  /** The family accounts whose demat accounts are listed at first; without them, all. */
  initialSelectedBuckets?: readonly string[];
}

/**
 * `dematAccounts` lives outside the component, so the dialog gets the same object on each render
 * and can use it as a dependency without starting over.
 */
export function LinkDematAccountsModal(props: LinkDematAccountsModalProps) {
  return <LinkDialog kind={dematAccounts} {...props} />;
}
