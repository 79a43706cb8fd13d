/** What a total is made of: a bar of coloured shares with their names below. */
import Box from "@mui/material/Box";
import { alpha, type SxProps, type Theme, useTheme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { formatCurrencyLong } from "../formats/money";
import { maskCurrencyForDisplay } from "../privacy/masking";
import { usePrivacy } from "../privacy/privacy-provider";
import { assignDistinctCategoryChartColors, getCategoryChartColor } from "../theme/colours";
import { panelLook } from "./panel";
import { type BarSegment, type DrawnSegment, formatShare, sharesOf } from "./shares";

const DEFAULT_BAR_HEIGHT_PX = 16;

/**
 * What the callbacks of the bar receive: the segment with its share already worked out and the
 * very colour it is drawn in.
 */
interface ColouredSegment extends DrawnSegment {
  color: string;
}

interface CategoryStackedBarProps {
  /**
   * Ids have to differ, since they serve as React keys and to look up the colours. Segments of
   * zero or less are left out of both the bar and the names below.
   */
  segments: readonly BarSegment[];
  /** The whole that the segments are parts of, when they aren't all of it. */
  totalValue?: number;
  /**
   * Pixels, but MUI reads a height above 0 and up to 1 in `sx` as a fraction of the parent.
   */
  barHeight?: number;
  /**
   * Stands below the bare track when nothing is drawn; false leaves the track alone, while
   * undefined brings the default text.
   */
  emptyMessage?: string | false;
  showLegend?: boolean;
  /**
   * Its presence also decides what a segment is: a real button that the keyboard can reach, or
   * else a plain box with the role of an image.
   */
  onSegmentClick?(segment: ColouredSegment): void;
  /**
   * Anything falsy it returns, such as null, gives way to the default tooltip. The tooltip around
   * it has no padding or background.
   */
  renderSegmentTooltip?(segment: ColouredSegment): ReactNode;
  sx?: SxProps<Theme>;
}

export function CategoryStackedBar(props: CategoryStackedBarProps) {
  const { segments, totalValue, barHeight = DEFAULT_BAR_HEIGHT_PX, showLegend = true, sx } = props;
  const { emptyMessage = "Add current values to see breakdown", onSegmentClick } = props;
  const theme = useTheme();
  // Shares are taken of `totalValue` when given: 300 and 100 out of 800 become 37.5% and 12.5%,
  // and the other half of the track stays bare. A total of zero or less leaves nothing to draw,
  // even if segments have values, and so leads to the empty message.
  const drawn = sharesOf(segments, totalValue);
  const ids = drawn.map(({ id }) => id);
  // Colours are handed out for all drawn ids together, so segments that were left out don't take
  // part. An id without an entry in the result falls back to its own category colour below.
  const colours = assignDistinctCategoryChartColors(ids, theme);
  const coloured = drawn.map((segment) => ({
    ...segment,
    color: colours.get(segment.id) ?? getCategoryChartColor(segment.id, theme),
  }));
  return (
    <Box sx={sx}>
      <Box sx={[track, { height: barHeight }]}>
        {coloured.map((segment) => (
          <Tooltip
            key={segment.id}
            title={props.renderSegmentTooltip?.(segment) || <DefaultTooltip {...segment} />}
            placement="top"
            arrow
            describeChild
            disableFocusListener={false}
            slotProps={{ tooltip: { sx: bareTooltip } }}
          >
            <Box
              component={onSegmentClick ? "button" : "div"}
              type={onSegmentClick && "button"}
              role={onSegmentClick ? undefined : "img"}
              aria-label={`${segment.label}, ${formatShare(segment.sharePercent)}`}
              onClick={onSegmentClick && (() => onSegmentClick(segment))}
              sx={[
                share,
                {
                  flexBasis: coloured.length === 1 ? "100%" : `${segment.sharePercent}%`,
                  backgroundColor: segment.color,
                },
              ]}
            />
          </Tooltip>
        ))}
      </Box>
      {coloured.length === 0 && emptyMessage && (
        <Typography sx={[words, { mt: 1 }]}>{emptyMessage}</Typography>
      )}
      {coloured.length > 0 && showLegend && (
        <Box sx={{ display: "flex", flexWrap: "wrap", columnGap: 2, rowGap: 0.5, mt: 1 }}>
          {coloured.map(({ id, label, color }) => (
            <Typography key={id} sx={[words, { display: "flex", alignItems: "center", gap: 0.75 }]}>
              <Box component="span" sx={[dot, { backgroundColor: color }]} />
              {label}
            </Typography>
          ))}
        </Box>
      )}
    </Box>
  );
}

/**
 * A component of its own, so that the privacy setting is read here and the exported content can
 * take it as a plain prop.
 */
function DefaultTooltip(segment: DrawnSegment) {
  const { isDataHidden } = usePrivacy();
  return <DefaultSegmentTooltipContent {...segment} isDataHidden={isDataHidden} />;
}

interface TooltipContentProps extends Omit<DrawnSegment, "id"> {
  isDataHidden: boolean;
  /** What it is a share of, where that has to be said. */
  whole?: string;
}

/**
 * The amount is formatted first and then masked when data is hidden; the share is written out
 * either way. With a share of 37.5 and a whole of "assets", the last line reads "37.5% of assets".
 */
export function DefaultSegmentTooltipContent(props: TooltipContentProps) {
  const { label, value, sharePercent, isDataHidden, whole } = props;
  const line = { fontSize: "0.8125rem", color: "text.secondary" };
  return (
    <Box sx={panelLook}>
      <Typography sx={{ fontSize: "body2.fontSize", fontWeight: 600 }}>{label}</Typography>
      <Typography sx={line}>
        Value: {maskCurrencyForDisplay(formatCurrencyLong(value), isDataHidden)}
      </Typography>
      <Typography sx={line}>
        {formatShare(sharePercent)}
        {whole && ` of ${whole}`}
      </Typography>
    </Box>
  );
}

/**
 * Hiding the overflow is what rounds the outer ends of the first and last segments. Without
 * `forcedColorAdjust` a high contrast mode would replace the background colours, which carry the
 * meaning here.
 */
const track = ({ palette, custom }: Theme) => ({
  display: "flex",
  width: "100%",
  overflow: "hidden",
  borderRadius: custom.borderRadius.md,
  backgroundColor: alpha(palette.grey[500], palette.mode === "dark" ? 0.35 : 0.2),
  forcedColorAdjust: "none",
});

/**
 * Padding and border are reset because a segment may be a button with browser defaults. The focus
 * outline is drawn inwards, as the track would cut off one that lies outside.
 */
const share = ({ palette }: Theme) => ({
  // The smallest share can still be seen and met.
  minWidth: 6,
  p: 0,
  border: "none",
  transition: "filter 0.15s",
  "&:hover": { filter: "brightness(1.06)" },
  "&:focus-visible": { outline: `2px solid ${palette.text.primary}`, outlineOffset: -2 },
});

/**
 * Must not shrink, or a long name beside it would squeeze the circle into an oval.
 */
const dot = {
  width: 8,
  height: 8,
  borderRadius: "50%",
  flexShrink: 0,
  forcedColorAdjust: "none",
};

/**
 * Lets a long name without spaces break anywhere in place of widening the page.
 */
const words = {
  fontSize: "0.75rem",
  lineHeight: 1.3,
  color: "text.secondary",
  overflowWrap: "anywhere",
};

/** The content brings its own box. */
const bareTooltip = {
  p: 0,
  maxWidth: "none",
  backgroundColor: "transparent",
  "& .MuiTooltip-arrow": { color: "background.paper" },
};
