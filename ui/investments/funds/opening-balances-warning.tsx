/** Warns of folios that began before their first statement, so that some figures can't be whole. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Collapse from "@mui/material/Collapse";
import type { Theme } from "@mui/material/styles";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import { useId, useState } from "react";
import type { FolioXirrDetails } from "../../../common/records/funds";
import { MinimalistIcon } from "../../shell/icons";
import { flushTable } from "../../shell/tables/look";
import { trackFunds } from "../fund-events";
import { formatUnits } from "../fund-texts";
import { buildXirrNATooltip } from "../performance-texts";
import { FolioLink } from "./folio/folio-link";

interface Texts {
  header: string;
  explanation: string;
  /** What to do about it. */
  ctaText?: string;
}

/**
 * The wording for exactly one folio, and for two or more.
 */
export interface OpeningBalanceTexts {
  single: Texts;
  multiple: Texts;
}

type FolioWithOpeningBalance = Pick<
  FolioXirrDetails,
  "folioId" | "folioNumber" | "schemeName" | "openingUnits"
>;

interface OpeningBalancesWarningProps {
  foliosWithOpeningBalances: readonly FolioWithOpeningBalance[] | null | undefined;
  onViewFolioDetail(folioId: number, folioNumber: string): void;
  /** Takes the place of the usual usage event. */
  onWarningToggled?(isExpanded: boolean): void;
  /**
   * Replaces both wordings at once; the usual ones aren't mixed in.
   */
  customMessage?: OpeningBalanceTexts;
}

export function OpeningBalancesWarning(props: OpeningBalancesWarningProps) {
  // The default covers only undefined. A null list passes through it, which is why the lines below
  // still guard against null.
  const { foliosWithOpeningBalances: folios = [], onViewFolioDetail, onWarningToggled } = props;
  const [isExpanded, setExpanded] = useState(false);
  // Ties the button's aria-controls to the id of the collapsible part, and stays unique if several
  // warnings are on one page.
  const bodyId = useId();
  const [first] = folios ?? [];
  // Null, undefined and an empty list all draw nothing. The check has to follow the hooks above,
  // and lets the code below rely on a first folio.
  if (!folios || !first) return null;

  // The opening units of the first folio appear only in the single wording, which is picked when
  // that folio is the only one. With three folios, its units aren't named in the explanation.
  const { single, multiple } = props.customMessage ?? xirrTexts(first.openingUnits);
  const { header, explanation } = folios.length === 1 ? single : multiple;
  // isExpanded keeps the value of this render even after setExpanded, so !isExpanded is the new
  // state in each use: the first click on a closed warning reports true. The usage event is sent
  // only when no onWarningToggled was given.
  const toggle = () => {
    setExpanded(!isExpanded);
    if (onWarningToggled) onWarningToggled(!isExpanded);
    else trackFunds("redemptions_warning_toggled", { expanded: !isExpanded });
  };
  return (
    <Alert severity="warning" icon={false} sx={panel}>
      <ButtonBase
        disableRipple
        aria-expanded={isExpanded}
        aria-controls={bodyId}
        onClick={toggle}
        sx={headerRow}
      >
        <MinimalistIcon name="alert-triangle" size="sm" />
        <Box component="span" sx={{ flex: 1 }}>
          {header}
        </Box>
        <MinimalistIcon name={isExpanded ? "chevron-up" : "chevron-down"} size="sm" />
      </ButtonBase>
      <Collapse in={isExpanded} id={bodyId} unmountOnExit>
        <Box sx={{ px: 1.5, pb: 1.5, overflowX: "auto" }}>
          <Typography variant="body2">{explanation}</Typography>
          <Typography variant="body2" sx={{ mb: 1 }}>
            {single.ctaText ?? multiple.ctaText}
          </Typography>
          <Table size="small" sx={flushTable}>
            <TableHead>
              <TableRow>
                <TableCell>Folio Number</TableCell>
                <TableCell>Scheme Name</TableCell>
                <TableCell align="right">Opening Units</TableCell>
              </TableRow>
            </TableHead>
            <TableBody>
              {folios.map(({ folioId, folioNumber, schemeName, openingUnits }) => (
                <TableRow key={folioId}>
                  <TableCell>
                    <FolioLink
                      folioNumber={folioNumber}
                      onClick={() => onViewFolioDetail(folioId, folioNumber)}
                    />
                  </TableCell>
                  <TableCell>{schemeName}</TableCell>
                  <TableCell align="right">{formatUnits(openingUnits)}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        </Box>
      </Collapse>
    </Alert>
  );
}

function xirrTexts(openingUnits: number): OpeningBalanceTexts {
  // The header is the text buildXirrNATooltip gives when some folio has an opening balance, so a
  // change to that builder changes this header too.
  const header = buildXirrNATooltip({ xirrMeta: { hasAnyFolioWithOpeningBalance: true } });
  const period = "XIRR is calculated only for the available transaction period.";
  return {
    single: {
      header,
      explanation: `This folio has opening balance of ${formatUnits(openingUnits)} units and do not cover full investment history. ${period}`,
    },
    multiple: {
      header,
      explanation: `Some folios have opening balances and do not cover full investment history. ${period} See affected folios below.`,
      ctaText:
        "Please import statements with complete investment history to get accurate XIRR. Zelvanti automatically handles duplicate transactions.",
    },
  };
}

/**
 * Without padding on the alert and its message, the button fills the whole panel and can be
 * clicked up to the edge; the body sets its own padding. The zero minWidth lets the message shrink
 * below the width of the table, so that the table scrolls inside its box and doesn't stretch the
 * panel.
 */
const panel = {
  p: 0,
  "& .MuiAlert-message": { flex: 1, minWidth: 0, p: 0 },
};

/**
 * A button doesn't take over the font of its surroundings by itself, and centres its text.
 * fontWeight has to come after font, because that shorthand resets the weight.
 */
const headerRow = ({ custom }: Theme) => ({
  width: "100%",
  gap: 1,
  px: 1.5,
  py: 1,
  font: "inherit",
  fontWeight: custom.config.typography.weights.medium,
  textAlign: "start",
  borderRadius: custom.borderRadius.lg,
});
