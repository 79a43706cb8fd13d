/** How old a page's prices are, and the button that brings newer ones. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useFocusAfter } from "../../shell/focus-return";
import { formatTimeAgo } from "../../shell/formats/dates";
import { MinimalistIcon } from "../../shell/icons";

interface PriceStatusProps {
  /** Stands before the day: "NAV as of". */
  label: string;
  /** The day as it reads. Without one nothing is said of it. */
  day: string | undefined;
  updatedAt: string | null | undefined;
  /** Said when nobody knows when that was. */
  neverUpdated: string;
  /** What the button does. */
  refresh: string;
  isRefreshing: boolean;
  onRefresh(): void;
}

export function PriceStatus(props: PriceStatusProps) {
  const { label, day, updatedAt, neverUpdated, refresh, isRefreshing, onRefresh } = props;
  const button = useFocusAfter<HTMLButtonElement>(isRefreshing);
  const lastRefresh = updatedAt
    ? `Prices last refreshed: ${formatTimeAgo(updatedAt)}`
    : neverUpdated;
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 0.5 }}>
      {day && (
        <Tooltip title={lastRefresh} describeChild>
          <Typography variant="caption">
            {label} {isRefreshing ? "updating..." : day}
          </Typography>
        </Tooltip>
      )}
      <Tooltip title={refresh}>
        <span>
          <IconButton
            ref={button}
            size="small"
            aria-label={refresh}
            disabled={isRefreshing}
            onClick={onRefresh}
            sx={isRefreshing ? turning : undefined}
          >
            <MinimalistIcon name="refresh" size="sm" />
          </IconButton>
        </span>
      </Tooltip>
    </Box>
  );
}

const turning = {
  "@keyframes turn": { to: { transform: "rotate(360deg)" } },
  "& svg": { animation: "turn 1s linear infinite" },
};
