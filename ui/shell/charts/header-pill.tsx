/** The link beside a page's heading that leads to what its figures mean. */
import Button from "@mui/material/Button";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { type IconName, MinimalistIcon } from "../icons";

interface InsightHeaderPillButtonProps {
  label: string;
  icon: IconName;
  tooltip: string;
  /**
   * Going anywhere is up to the caller: this is a button without an address of its own.
   */
  onClick(): void;
}

/**
 * With `describeChild` the tooltip becomes the button's description, and the visible label remains
 * its accessible name.
 */
export function InsightHeaderPillButton(props: InsightHeaderPillButtonProps) {
  const { label, icon, tooltip, onClick } = props;
  return (
    <Tooltip title={tooltip} describeChild>
      <Button
        variant="outlined"
        color="info"
        size="small"
        onClick={onClick}
        startIcon={<MinimalistIcon name={icon} size="sm-xs" />}
        endIcon={<MinimalistIcon name="chevron-right" size="sm-xs" style={{ opacity: 0.7 }} />}
        sx={pill}
      >
        {label}
      </Button>
    </Tooltip>
  );
}

/**
 * Every tint is the theme's info colour at some opacity, stronger in dark mode: the border takes
 * 0.45 there and 0.35 in light mode. The radius is a string because `sx` would multiply a number
 * by the theme's own radius. Automatic height above a minimum of 28 lets the pill grow with its
 * label.
 */
const pill = ({ palette, custom, typography }: Theme) => {
  const tint = (share: number) => alpha(palette.info.main, share);
  const isDark = palette.mode === "dark";
  return {
    minHeight: 28,
    height: "auto",
    py: 0.25,
    borderRadius: "999px",
    fontSize: typography.caption.fontSize,
    fontWeight: custom.config.typography.weights.semibold,
    borderColor: tint(isDark ? 0.45 : 0.35),
    backgroundColor: tint(isDark ? 0.14 : 0.08),
    boxShadow: "none",
    "&:hover": {
      borderColor: tint(0.5),
      backgroundColor: tint(isDark ? 0.2 : 0.12),
      boxShadow: "none",
    },
  };
};
