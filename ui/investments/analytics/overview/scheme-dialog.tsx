/** One scheme with the folios that hold it. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useState } from "react";
import type { SchemeHoldings } from "../../../../common/records/funds";
import { InlineSensitiveName } from "../../../shell/privacy/sensitive-data";
import { flushTable } from "../../../shell/tables/look";
import { trackFunds } from "../../fund-events";
import { codeLabelOf, formatFolioCountLabel, formatUnits } from "../../fund-texts";
import { FolioLink } from "../../funds/folio/folio-link";
import type { KnownFolio } from "../../funds/folio/use-folio-detail";
import { mutualFundsService } from "../../funds/funds-service";
import { WideDialog } from "../../wide-dialog";
import { dayIn } from "../days";
import { Figures, useFigures } from "../figures";
import type { TopScheme } from "./top-holdings";

/**
 * The caller has to render schemeDialog itself; without it openScheme changes state but shows
 * nothing.
 */
interface SchemeDetail {
  openScheme(scheme: TopScheme): void;
  schemeDialog: ReactNode;
}

/**
 * Keeps the chosen scheme and the open flag for a dialog that the caller places. Opening sets
 * both, closing only clears the flag, and a click on a folio goes back to the caller through
 * onFolioClick without closing the dialog here.
 */
export function useSchemeDetail(
  folioIds: readonly number[],
  onFolioClick: (folio: KnownFolio) => void,
): SchemeDetail {
  // Kept apart from the scheme, so that closing needn't clear the content.
  const [isOpen, setOpen] = useState(false);
  // Stays when the dialog closes: it fades with what it showed.
  const [scheme, setScheme] = useState<TopScheme | null>(null);
  // An effect compares its dependencies by identity. A new array with the same ids would close the
  // dialog, while the joined text "3,7" stays equal until the ids or their order change.
  const folios = folioIds.join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it shows belongs to these folios
  useEffect(() => setOpen(false), [folios]);
  // schemeDialog is null until a scheme is first opened. The view inside is keyed by isin, so
  // another scheme gets a fresh view and takes over no state from the one before.
  return {
    openScheme(scheme) {
      trackFunds("analytics_overview_scheme_clicked");
      // React applies this and the next update together, so the dialog doesn't open with the
      // former scheme.
      setScheme(scheme);
      setOpen(true);
    },
    schemeDialog: scheme && (
      <WideDialog
        open={isOpen}
        onClose={() => setOpen(false)}
        title={scheme.schemeName}
        width={600}
      >
        <SchemeHoldingsView key={scheme.isin} {...scheme} {...{ folioIds, onFolioClick }} />
      </WideDialog>
    ),
  };
}

/**
 * The isin arrives with the spread scheme; the folio ids narrow the holdings to the current
 * selection.
 */
interface SchemeHoldingsViewProps {
  isin: string;
  folioIds: readonly number[];
  onFolioClick(folio: KnownFolio): void;
}

/**
 * Loads when it is mounted inside the dialog, then shows either the folios or a notice that there
 * are none.
 */
function SchemeHoldingsView({ isin, folioIds, onFolioClick }: SchemeHoldingsViewProps) {
  // The answer is wrapped in an object so that a scheme without holdings still counts as a loaded
  // answer. Its empty holdings then lead to the notice below, not to the failure text.
  const answer = useFigures("Error loading scheme holdings:", isin, async () => ({
    holdings: await mutualFundsService.getSchemeHoldings({ isin, folioIds: [...folioIds] }),
  }));
  return (
    <Figures of={answer} failure="Failed to load scheme details.">
      {({ holdings }) =>
        holdings ? (
          <SchemeFolios {...holdings} onFolioClick={onFolioClick} />
        ) : (
          <Alert severity="info">No holdings found for this scheme in the current view.</Alert>
        )
      }
    </Figures>
  );
}

/**
 * Draws the loaded holdings, one row for each folio. The folio id is the row key, so a folio may
 * appear only once in the list. The fixed layout takes the column widths from the header cells:
 * 28, 44 and 28 percent.
 */
function SchemeFolios(props: SchemeHoldings & Pick<SchemeHoldingsViewProps, "onFolioClick">) {
  // The scheme's name is read here because the folio rows don't carry it, yet a click must hand it
  // on with the id and number. Without a navDate the date and its separator are both left out, and
  // a missing investor name reads as a dash.
  const { amcName, schemeName, isin, nav, navDate, folios, onFolioClick } = props;
  return (
    <>
      <Chip size="small" label={amcName} sx={{ maxWidth: 1, mb: 1 }} />
      <Typography variant="body2">
        {codeLabelOf(isin)} {isin} · NAV ₹{formatUnits(nav)}
        {navDate && ` · ${dayIn(navDate)}`}
      </Typography>
      <Typography variant="body2" sx={{ mb: 1.5 }}>
        {formatFolioCountLabel(folios.length)}
      </Typography>
      <Box sx={{ overflowX: "auto" }}>
        <Table size="small" sx={{ ...flushTable, tableLayout: "fixed", minWidth: 320 }}>
          <TableHead>
            <TableRow>
              <TableCell width="28%">Folio</TableCell>
              <TableCell width="44%">Investor name</TableCell>
              <TableCell width="28%" align="right">
                Units
              </TableCell>
            </TableRow>
          </TableHead>
          <TableBody>
            {folios.map(({ folioId: id, folioNumber, investorName, closingUnits }) => (
              <TableRow key={id}>
                <TableCell>
                  <FolioLink
                    folioNumber={folioNumber}
                    onClick={() => onFolioClick({ id, folioNumber, schemeName })}
                  />
                </TableCell>
                <TableCell>
                  <Typography noWrap sx={{ maxWidth: 200, font: "inherit" }}>
                    {investorName ? <InlineSensitiveName value={investorName} /> : "—"}
                  </Typography>
                </TableCell>
                <TableCell align="right">{formatUnits(closingUnits)}</TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      </Box>
    </>
  );
}
