/** A folio with what tells it from the others; some dialogs add a button or a footer. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { FolioDeleteEntry } from "../../../../common/records/funds";
import { counted } from "../../../../common/text";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import {
  InlineSensitiveEmail,
  InlineSensitiveIdentifier,
  InlineSensitivePAN,
} from "../../../shell/privacy/sensitive-data";
import { borderedCard, cardTitle } from "../../bordered-card";
import { codeLabelOf } from "../../fund-texts";

interface FolioDetailCardProps {
  folio: FolioDeleteEntry;
  /** At the right. */
  action?: ReactNode;
  footer?: ReactNode;
}

export function FolioDetailCard({ folio, action, footer }: FolioDetailCardProps) {
  const { folioNumber, isin, schemeName, amcName, investorName, folioPan, folioEmail } = folio;
  return (
    <Box sx={borderedCard}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Chip size="small" label={amcName} sx={{ maxWidth: "100%", mb: 0.5 }} />
        <Typography sx={cardTitle}>{schemeName}</Typography>
        <Typography variant="body2">
          Folio <InlineSensitiveIdentifier value={folioNumber} /> · {codeLabelOf(isin)} {isin}
        </Typography>
        <Typography variant="body2">
          {investorName && `${investorName} · `}
          PAN: {folioPan ? <InlineSensitivePAN value={folioPan} /> : "Not available"} · Email:{" "}
          {folioEmail ? <InlineSensitiveEmail value={folioEmail} /> : "Not available"}
        </Typography>
        <Typography variant="body2">
          {counted(folio.transactionCount, "transaction")} · Market value{" "}
          <MarketValue amount={folio.marketValue} />
        </Typography>
        {footer}
      </Box>
      {action}
    </Box>
  );
}

/** Inside a line of text. */
export function MarketValue({ amount }: { amount: number }) {
  const { isDataHidden } = usePrivacy();
  return (
    <span style={{ whiteSpace: "nowrap" }}>
      {maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden)}
    </span>
  );
}
