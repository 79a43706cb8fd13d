/** How one drive of the family stands there in the dialogs: whose it is, and how its backup is doing. */
import Box, { type BoxProps } from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import { alpha, useTheme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { DriveSyncEntry } from "../../../common/records/backup";
import { MinimalistIcon } from "../../shell/icons";
import {
  driveStatusIcon,
  driveStatusText,
  getEmailStatusColor,
  getStatusTextColor,
} from "../../shell/status/backup-status";
import { ProviderLogo } from "./provider-logo";

/**
 * Takes all Box props because the Tooltip in DriveOwner works by handing its child event handlers
 * and a label. If the badge didn't pass them on, the tooltip would never show.
 */
interface DriveBadgeProps extends BoxProps {
  provider: string;
  /**
   * The diameter of the circle, 28 pixels unless given. The logo inside stays at 16 whatever the
   * circle's size.
   */
  size?: number;
}

export function DriveBadge({ provider, size = 28, ...box }: DriveBadgeProps) {
  return (
    <Box
      {...box}
      sx={({ palette }) => ({
        flexShrink: 0,
        width: size,
        height: size,
        display: "grid",
        placeItems: "center",
        borderRadius: "50%",
        backgroundColor: alpha(palette.success.main, 0.12),
      })}
    >
      <ProviderLogo provider={provider} size={16} />
    </Box>
  );
}

/**
 * minWidth 0 lets this part shrink within the card's row, so that a long address wraps instead of
 * pushing the menu button out.
 */
export function DriveOwner({ drive }: { drive: DriveSyncEntry }) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1.5, minWidth: 0 }}>
      <Tooltip title="Drive Connected">
        <DriveBadge provider={drive.provider} />
      </Tooltip>
      <Typography
        sx={{
          fontSize: "body2.fontSize",
          fontWeight: "fontWeightMedium",
          overflowWrap: "anywhere",
        }}
      >
        {drive.email}
      </Typography>
      {drive.isPrimary && <Chip label="Primary" size="small" />}
    </Box>
  );
}

/**
 * The icon keeps its size while a long status text wraps beside it. The text is made from the
 * whole drive, the icon and both colours from its status alone.
 */
export function DriveStatusLine({ drive }: { drive: DriveSyncEntry }) {
  // The colours go into a plain prop and a style attribute, which take no theme callback as sx
  // does, so the theme is fetched here.
  const theme = useTheme();
  return (
    <Box sx={{ display: "flex", gap: 0.75, fontSize: "caption.fontSize" }}>
      <MinimalistIcon
        name={driveStatusIcon(drive.status)}
        size="sm"
        color={getEmailStatusColor(drive.status, theme)}
        style={{ flexShrink: 0 }}
      />
      <span style={{ color: getStatusTextColor(drive.status, theme), overflowWrap: "anywhere" }}>
        {driveStatusText(drive)}
      </span>
    </Box>
  );
}
