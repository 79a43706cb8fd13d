/** How the household's assets divide into kinds: a bar of coloured shares with their names below. */
import Box from "@mui/material/Box";
import Skeleton from "@mui/material/Skeleton";
import { type Theme, useTheme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { NetWorthSnapshot } from "../../../common/records/net-worth";
import { formatShare, sharesOf } from "../../shell/charts/shares";
import { formatCurrencyShort } from "../../shell/formats/money";
import { maskTooltipContent } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { insuranceFormSectionTitleSx } from "../../shell/records/look";
import { getIdentifierColors } from "../../shell/theme/colours";
import { NET_WORTH_ASSET_ROWS } from "./rows";

/**
 * Turns the asset figures of a snapshot into shares and draws them twice, as segments of a bar and
 * as a list of names. Both read the one `shares` array, so order, colours and hints agree. A null
 * snapshot gives an empty list, while `isPending` puts placeholders in both places. The list lies
 * over an invisible copy that holds every asset name, so its room does not depend on the data.
 */
interface NetWorthAllocationBarProps {
  snapshot: NetWorthSnapshot | null;
  isPending: boolean;
}

export function NetWorthAllocationBar({ snapshot, isPending }: NetWorthAllocationBarProps) {
  const theme = useTheme();
  const { isDataHidden } = usePrivacy();
  // An empty list stands in for a missing snapshot, so nothing below needs a null check. Hint and
  // colour are added once here, for the bar and the list alike.
  const shares = sharesOf(
    snapshot
      ? NET_WORTH_ASSET_ROWS.map(({ rowKey, label, figure }) => ({
          id: rowKey,
          label,
          value: figure(snapshot.breakdown),
        }))
      : [],
  ).map((share) => ({
    ...share,
    hint: maskTooltipContent(`${share.label}: ${formatCurrencyShort(share.value)}`, isDataHidden),
    // By their key, vehicles would have the colour of mutual funds.
    colour: getIdentifierColors(share.id === "vehicles" ? share.label : share.id, theme).bright,
  }));
  // Names and percentages only, no amounts, so this text reads the same whether data is hidden or
  // not.
  const described = shares.map(
    ({ label, sharePercent }) => `${label} ${formatShare(sharePercent)}`,
  );
  // The segments have no text, so the bar counts as one image with a spoken label, and has neither
  // role nor label while it is empty. `minWidth` keeps a tiny share visible; the other segments
  // shrink to make room. Below, the grid area "1 / 1" stacks hidden copy, placeholders and list in
  // one cell. The copy's names come from `data-name` through CSS, so they are not in the document
  // as text a second time.
  return (
    <div>
      <Typography component="h2" sx={[insuranceFormSectionTitleSx, { mb: 1 }]}>
        Asset allocation
      </Typography>
      {isPending ? (
        <Skeleton variant="rounded" height={10} sx={{ borderRadius: 5 }} />
      ) : (
        <Box
          role={shares.length > 0 ? "img" : undefined}
          aria-label={shares.length > 0 ? `Asset allocation: ${described.join(", ")}` : undefined}
          sx={bar}
        >
          {shares.map(({ id, hint, colour, sharePercent }) => (
            <Tooltip key={id} title={hint} placement="top">
              <Box
                sx={{ flexBasis: `${sharePercent}%`, minWidth: "2px", backgroundColor: colour }}
              />
            </Tooltip>
          ))}
        </Box>
      )}
      <Box sx={{ display: "grid", mt: 1.5, "& > *": { gridArea: "1 / 1" } }}>
        {/* As many lines as all names take, so that the page below stays where it is. */}
        <Box aria-hidden sx={[legend, { visibility: "hidden" }]}>
          {NET_WORTH_ASSET_ROWS.map(({ rowKey, label }) => (
            <Box
              key={rowKey}
              data-name={label}
              sx={[entry, { "&::after": { content: "attr(data-name)" } }]}
            />
          ))}
        </Box>
        {isPending && (
          <Box sx={legend}>
            <Skeleton variant="rounded" width={112} height={18} />
            <Skeleton variant="rounded" width={96} height={18} />
          </Box>
        )}
        {shares.length > 0 && (
          <Box component="ul" aria-label="Asset allocation breakdown" sx={legend}>
            {shares.map(({ id, label, hint, colour }) => (
              <Tooltip key={id} title={hint} placement="top" describeChild>
                <Box component="li" sx={[entry, { "&::before": { backgroundColor: colour } }]}>
                  {label}
                </Box>
              </Tooltip>
            ))}
          </Box>
        )}
      </Box>
    </div>
  );
}

/**
 * `overflow` cuts the outer segments to the rounded ends. `forcedColorAdjust` is inherited, so the
 * segments keep their colours in high contrast modes too.
 */
const bar = ({ palette }: Theme) => ({
  display: "flex",
  height: 10,
  borderRadius: "5px",
  overflow: "hidden",
  backgroundColor: palette.action.hover,
  forcedColorAdjust: "none",
});

/**
 * Shared by the hidden copy, the placeholders and the list; they must wrap alike for the reserved
 * room to fit. Margin, padding and `listStyle` undo the browser's look of a `ul`.
 */
const legend = {
  display: "flex",
  flexWrap: "wrap",
  alignContent: "start",
  columnGap: 2,
  rowGap: 0.5,
  m: 0,
  p: 0,
  listStyle: "none",
};

/**
 * The dot needs its empty `content`, or it would not be drawn. In the hidden copy it has no colour
 * but still takes its 8px and the gap, so lines break where they do in the list.
 */
const entry = {
  display: "flex",
  alignItems: "center",
  gap: 0.75,
  fontSize: "0.75rem",
  lineHeight: "18px",
  color: "text.secondary",
  "&::before": {
    content: '""',
    width: 8,
    height: 8,
    borderRadius: "50%",
    forcedColorAdjust: "none",
  },
};
