/** How old the prices are, and what else can be done with the folios. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { formatDay, formatTimeAgo } from "../../shell/formats/dates";
import { MinimalistIcon } from "../../shell/icons";
import { useSnackbar } from "../../shell/snackbar";
import { mutualFundsService } from "./funds-service";

interface NavStatusProps {
  navDate?: string | null;
  updatedAt?: string | null;
  /** Reads everything anew after the NAVs were refreshed. */
  onRefreshed(): Promise<void>;
}

export function NavStatus({ navDate, updatedAt, onRefreshed }: NavStatusProps) {
  const [isRefreshing, setRefreshing] = useState(false);
  const { showSnackbar } = useSnackbar();
  // An absent or empty message falls back to the general text.
  const fail = (message?: string) => showSnackbar(message || "Failed to refresh NAVs", "error");
  // The button is disabled while this runs, so a second click can't start another refresh. The
  // span around it receives the pointer instead, as a disabled button sends no events that would
  // open its tooltip.
  const refresh = async () => {
    setRefreshing(true);
    try {
      const answer = await mutualFundsService.updateAllNavs();
      // Leaves without a message and without reading anew; the finally still ends the refreshing
      // state.
      if (isWriteBlocked(answer)) return;
      if (!answer.success) return fail(answer.message);
      // Has to finish before success is announced, so that the new figures are there when the
      // message appears. A rejection here ends in the catch and shows an error.
      await onRefreshed();
      showSnackbar(answer.message, "success");
    } catch (error) {
      // A thrown value that isn't an Error has no message to rely on, so undefined leads to the
      // general text.
      fail(error instanceof Error ? error.message : undefined);
    } finally {
      setRefreshing(false);
    }
  };
  // The age is worked out while rendering and doesn't advance by itself until the next render.
  const lastRefresh = updatedAt
    ? `Prices last refreshed: ${formatTimeAgo(updatedAt)}`
    : "No update information available";
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 0.5 }}>
      <Tooltip title={lastRefresh} describeChild>
        <Typography variant="caption">
          NAV as of {isRefreshing ? "updating..." : formatDay(navDate) || "N/A"}
        </Typography>
      </Tooltip>
      <Tooltip title="Refresh NAVs">
        <span>
          <IconButton
            size="small"
            aria-label="Refresh NAVs"
            disabled={isRefreshing}
            onClick={refresh}
            sx={isRefreshing ? turning : undefined}
          >
            <MinimalistIcon name="refresh" size="sm" />
          </IconButton>
        </span>
      </Tooltip>
    </Box>
  );
}

/**
 * Turns only the icon, not the button with its background. The keyframes name just the end, so
 * each round starts from the icon's own position; a full circle at linear speed joins the rounds
 * without a jump.
 */
const turning = {
  "@keyframes turn": { to: { transform: "rotate(360deg)" } },
  "& svg": { animation: "turn 1s linear infinite" },
};

interface ActionsMenuProps {
  onLink(): void;
  onDelete(): void;
}

export function ActionsMenu({ onLink, onDelete }: ActionsMenuProps) {
  // Serves both as the place of the menu and as its open state: null means closed. It is taken
  // from currentTarget, which is the button even when the click landed on the icon inside it.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // Wraps an action into a click handler that closes the menu first, so the menu doesn't stay open
  // over whatever the action brings up.
  const choose = (run: () => void) => () => {
    setAnchor(null);
    run();
  };
  return (
    <>
      <Tooltip title="More actions" describeChild>
        <IconButton
          size="small"
          aria-label="More mutual fund actions"
          aria-haspopup="menu"
          aria-expanded={Boolean(anchor)}
          onClick={(event) => setAnchor(event.currentTarget)}
        >
          <MinimalistIcon name="more-vertical" size="sm" />
        </IconButton>
      </Tooltip>
      <Menu
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
        transformOrigin={{ vertical: "top", horizontal: "right" }}
      >
        <MenuItem onClick={choose(onLink)} sx={{ gap: 1.5 }}>
          <MinimalistIcon name="edit" size="sm" />
          Family Accounts
        </MenuItem>
        <MenuItem onClick={choose(onDelete)} sx={{ gap: 1.5, color: "error.dark" }}>
          <MinimalistIcon name="trash" size="sm" />
          Delete folios
        </MenuItem>
      </Menu>
    </>
  );
}
