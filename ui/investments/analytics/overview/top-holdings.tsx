/** The schemes that weigh most. */
import Box from "@mui/material/Box";
import Link from "@mui/material/Link";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import type { AnalyticsOverview } from "../../../../common/records/funds";
import { formatShare } from "../../../shell/charts/shares";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { EmptyState } from "../../../shell/page/empty-state";
import { SensitiveCurrency } from "../../../shell/privacy/sensitive-data";
import { dayIn } from "../days";
import { tableFrame } from "../look";

/**
 * Taken from the overview record, so a change there shows up here as a type error.
 */
type TopHoldings = AnalyticsOverview["topHoldings"];

/**
 * The least a scheme's dialog needs: the isin to load the holdings by, and the name for its title
 * before they have arrived.
 */
export type TopScheme = Pick<TopHoldings["items"][number], "isin" | "schemeName">;

/**
 * Items and navAsOf are spread in from the loaded overview; only the click handler is added by the
 * page.
 */
interface OverviewTopHoldingsSectionProps extends Pick<TopHoldings, "items" | "navAsOf"> {
  onSchemeClick(scheme: TopScheme): void;
}

/**
 * Shows the items as they come. It neither sorts nor cuts them, so the order and the ten of the
 * heading are up to whoever supplies the list. The isin is the row key and must be unique among
 * the items.
 */
export function OverviewTopHoldingsSection(props: OverviewTopHoldingsSectionProps) {
  // Without navAsOf the line on values ends after "NAV", with no separator left hanging. An empty
  // list gives the hint to import a statement in place of a table with no rows.
  const { items, navAsOf, onSchemeClick } = props;
  return (
    <section>
      <Typography variant="h5" component="h3">
        Top 10 holdings by market value
      </Typography>
      <Typography variant="body2" sx={{ mb: 1.5 }}>
        Values based on latest available NAV{navAsOf && ` · ${dayIn(navAsOf)}`}
      </Typography>
      {items.length === 0 ? (
        <EmptyState headline="No holdings to show yet. Import a statement to get started." />
      ) : (
        <Box sx={tableFrame}>
          <Table sx={{ tableLayout: "fixed", minWidth: 520 }}>
            <TableHead>
              <TableRow>
                <TableCell width="44%">Scheme</TableCell>
                <TableCell width="22%" align="right">
                  Value
                </TableCell>
                <TableCell width="34%" align="right">
                  % of portfolio
                </TableCell>
              </TableRow>
            </TableHead>
            <TableBody>
              {items.map(({ isin, schemeName, currentMarketValue, portfolioPercent }) => (
                <TableRow key={isin}>
                  <TableCell>
                    <Link
                      component="button"
                      type="button"
                      noWrap
                      title={schemeName}
                      onClick={() => onSchemeClick({ isin, schemeName })}
                      sx={schemeLink}
                    >
                      {schemeName}
                    </Link>
                  </TableCell>
                  <TableCell align="right">
                    <SensitiveCurrency
                      value={formatCurrencyShort(currentMarketValue)}
                      sx={{ fontSize: "inherit" }}
                    />
                  </TableCell>
                  <TableCell align="right">
                    <Share percent={portfolioPercent} />
                  </TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        </Box>
      )}
    </section>
  );
}

/**
 * Draws the percentage as a bar and as text. Only the bar is capped: 104 fills the track to 100%,
 * while the text is still formatted from 104. The text's least width and its equal-width digits
 * keep the bars of all rows in line.
 */
function Share({ percent }: { percent: number }) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", justifyContent: "flex-end", gap: 1 }}>
      <Box sx={track}>
        <Box sx={{ height: 1, width: `${Math.min(percent, 100)}%`, bgcolor: "primary.main" }} />
      </Box>
      <Box component="span" sx={{ minWidth: 48, fontVariantNumeric: "tabular-nums" }}>
        {formatShare(percent)}
      </Box>
    </Box>
  );
}

/**
 * The link is a button, which centres its text by itself, hence the alignment. As a block no wider
 * than its cell it can cut a long name with an ellipsis; the title attribute holds the full name.
 */
const schemeLink = {
  display: "block",
  maxWidth: 1,
  font: "inherit",
  textAlign: "start",
};

/**
 * The fixed width makes the bars comparable between rows: 25% fills 14 of the 56 pixels. Hidden
 * overflow clips the fill to the round ends. In forced-colours mode browsers replace backgrounds,
 * which would wipe out the bar, so the adjustment is turned off.
 */
const track = {
  width: 56,
  height: 6,
  overflow: "hidden",
  borderRadius: 3,
  bgcolor: "action.hover",
  forcedColorAdjust: "none",
};
