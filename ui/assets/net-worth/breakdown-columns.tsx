/** Every kind of record with what it comes to; each row leads to its page. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useId } from "react";
import { Link } from "react-router";
import type { NetWorthSnapshot } from "../../../common/records/net-worth";
import { track } from "../../shell/analytics";
import { formatCurrencyLong, formatCurrencyShort } from "../../shell/formats/money";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { unlessQuick } from "../../shell/page/loading";
import { maskTooltipContent } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { SensitiveCurrency } from "../../shell/privacy/sensitive-data";
import { insuranceFormSectionTitleSx, insuranceListMetricTextSx } from "../../shell/records/look";
import {
  type BreakdownRow,
  NET_WORTH_ASSET_ROWS,
  NET_WORTH_INSURANCE_ROWS,
  NET_WORTH_LIABILITY_ROWS,
  NET_WORTH_VAULT_ROWS,
} from "./rows";

/**
 * Lays out one card for each entry of `COLUMNS`, with a link for each of its rows. Snapshot and
 * pending state pass unchanged from the page through the column to the link, and there the row's
 * own `figure` function takes its number out of the breakdown. Money is shown short, with the long
 * form in a hint; counts are shown as they are, without a hint.
 */
interface Figures {
  /** Every figure reads "—" without it. */
  snapshot: NetWorthSnapshot | null;
  /**
   * Changes only the style of the dash. A row without a snapshot shows the dash either way.
   */
  isPending: boolean;
}

/**
 * The order matters to the layout: the grid styles below pick the first two cards and the last one
 * by position. `section` is both the React key and the column's name in usage events.
 */
const COLUMNS = [
  { title: "Assets", section: "assets", rows: NET_WORTH_ASSET_ROWS },
  { title: "Liabilities", section: "liabilities", rows: NET_WORTH_LIABILITY_ROWS },
  { title: "Insurance", section: "insurance", rows: NET_WORTH_INSURANCE_ROWS },
  { title: "Vault", section: "vault", rows: NET_WORTH_VAULT_ROWS },
];

/**
 * Two boxes are needed, because a container query can style only what is inside the container,
 * never the container itself.
 */
export function NetWorthBreakdownColumns(figures: Figures) {
  return (
    <Box sx={{ containerType: "inline-size" }}>
      <Box sx={columns}>
        {COLUMNS.map((column) => (
          <BreakdownColumn key={column.section} {...column} {...figures} />
        ))}
      </Box>
    </Box>
  );
}

interface BreakdownColumnProps extends Figures {
  title: string;
  section: string;
  rows: readonly BreakdownRow[];
}

function BreakdownColumn({ title, section, rows, ...figures }: BreakdownColumnProps) {
  // Several columns stand on one page, so each needs an id of its own to be labelled by its own
  // heading.
  const titleId = useId();
  return (
    <Box component="section" aria-labelledby={titleId} sx={[getContentCardSxNoHover, card]}>
      <Typography
        id={titleId}
        component="h2"
        sx={[insuranceFormSectionTitleSx, { px: 2, py: 1.5 }]}
      >
        {title}
      </Typography>
      {rows.map((row) => (
        <NetWorthBreakdownLink key={row.label} {...{ row, section }} {...figures} />
      ))}
    </Box>
  );
}

interface NetWorthBreakdownLinkProps extends Figures {
  row: BreakdownRow;
  section: string;
}

function NetWorthBreakdownLink(props: NetWorthBreakdownLinkProps) {
  const { row, section, snapshot, isPending } = props;
  const { label, path, kind, destination } = row;
  const { isDataHidden } = usePrivacy();
  // Null only without a snapshot. A figure of 0 is still a figure, so the checks below compare
  // with null and do not test for truth.
  const figure = snapshot && row.figure(snapshot.breakdown);
  const isMoney = kind === "currency";
  // An empty title keeps the tooltip from opening, which is the case for counts and for missing
  // figures.
  const hint =
    figure !== null && isMoney
      ? maskTooltipContent(`${label}: ${formatCurrencyLong(figure)}`, isDataHidden)
      : "";
  // `describeChild` makes the hint a description, so the link keeps its visible text as its name.
  // Figures of zero or less are dimmed, but no colour is set while data is hidden: a dimmed mask
  // would give away that there is nothing behind it.
  return (
    <Tooltip title={hint} placement="top" describeChild>
      <Box
        component={Link}
        to={path}
        onClick={() => track("networth_breakdown_clicked", { section, destination })}
        sx={link}
      >
        <span>{label}</span>
        {figure === null ? (
          <Typography sx={[amount, { color: "text.secondary" }, isPending && unlessQuick]}>
            —
          </Typography>
        ) : (
          <SensitiveCurrency
            value={isMoney ? formatCurrencyShort(figure) : figure}
            sx={[amount, !isDataHidden && { color: figure > 0 ? "text.primary" : "text.disabled" }]}
          />
        )}
      </Box>
    </Tooltip>
  );
}

/**
 * Three columns of 285px and two gaps of 16px, at a spacing of 8px, make the 887px from which the
 * special layout holds. The first two cards then span both rows, the third falls into column 3,
 * and the last is held in column 3 below it. The second row takes the spare height, so the last
 * card follows directly under the third. `min(285px, 100%)` keeps a column from growing wider than
 * a narrow container.
 */
const columns = {
  display: "grid",
  gridTemplateColumns: "repeat(auto-fill, min(285px, 100%))",
  alignItems: "start",
  gap: 2,
  // Where three are side by side, the shortest two stand one above the other.
  "@container (min-width: 887px)": {
    gridTemplateRows: "auto 1fr",
    "& > :nth-of-type(-n + 2)": { gridRow: "span 2" },
    "& > :last-of-type": { gridColumn: 3 },
  },
};

/**
 * Keeps the hover background of the rows within the card's outline.
 */
const card = { overflow: "hidden" };

/**
 * The focus outline is drawn inwards by its own width, since the card cuts off whatever reaches
 * beyond its edge.
 */
const link = ({ palette, typography, custom }: Theme) => ({
  display: "flex",
  alignItems: "center",
  justifyContent: "space-between",
  gap: 2,
  px: 2,
  py: 1.25,
  borderTop: `1px solid ${palette.divider}`,
  fontSize: typography.body2.fontSize,
  lineHeight: 1.4,
  color: palette.text.primary,
  textDecoration: "none",
  "&:hover": { backgroundColor: palette.surface.hover },
  "&:focus-visible": {
    outline: `2px solid ${custom.config.colors.border.focus}`,
    outlineOffset: -2,
  },
});

/**
 * A function, because the shared metric style has to be worked out from the theme before it can be
 * spread.
 */
const amount = (theme: Theme) => ({
  ...insuranceListMetricTextSx(theme),
  whiteSpace: "nowrap",
});
