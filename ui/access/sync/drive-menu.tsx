/** What can be done with one drive. */
import Divider from "@mui/material/Divider";
import IconButton from "@mui/material/IconButton";
import ListItemIcon from "@mui/material/ListItemIcon";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import type { DriveSyncEntry } from "../../../common/records/backup";
import { LAYOUT_CONFIG } from "../../shell/frame/layout";
import { MinimalistIcon } from "../../shell/icons";
import { trackFamilySharingDriveMenuOpened } from "../../shell/status/family-sharing-events";

/**
 * Each set is bound to one drive by actionsFor in BackupStatusModal, so the menu calls them
 * without saying which drive is meant.
 */
export interface DriveActions {
  reconnect(): void;
  forceSync(): void;
  viewFiles(): void;
  remove(): void;
}

interface DriveMenuProps {
  drive: DriveSyncEntry;
  actions: DriveActions;
  /** A complete backup that was asked for here is under way. */
  isForcing: boolean;
}

export function DriveMenu({ drive, actions, isForcing }: DriveMenuProps) {
  // Does two jobs: it is the element the menu is placed at, and null means closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // isForcing is one flag for the whole dialog, so a forced backup of one drive locks this entry
  // on every card. The entry below uses canRemove twice, for disabled and for leaving out the
  // handler: its pointer events are switched back on for the tooltip, so being disabled alone
  // wouldn't keep a click from arriving.
  const canRemove = !drive.isPrimary && !isForcing;
  // Makes a click handler that closes the menu before it acts, so that the menu doesn't stay open
  // over a dialog the action brings up.
  const run = (action: () => void) => () => {
    setAnchor(null);
    action();
  };
  // MUI renders the menu in a portal, but React lets events bubble along the component tree, so a
  // click on an entry or beside the menu would still reach the card's onClick. Without the stop on
  // the Menu, choosing Force Sync would open the files as well.
  return (
    <>
      <Tooltip title="More actions">
        <IconButton
          aria-label={`More actions for ${drive.email}`}
          aria-haspopup="menu"
          onClick={(event) => {
            // The button lies inside the clickable card, whose onClick would otherwise open the
            // files along with the menu.
            event.stopPropagation();
            trackFamilySharingDriveMenuOpened();
            // currentTarget is the button itself, whereas target may be the icon inside it. React
            // clears currentTarget after the handler, so it is read here and not later.
            setAnchor(event.currentTarget);
          }}
        >
          <MinimalistIcon name="more-vertical" size="sm" />
        </IconButton>
      </Tooltip>
      <Menu
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        // The card behind it opens with a click.
        onClick={(event) => event.stopPropagation()}
        anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
        transformOrigin={{ vertical: "top", horizontal: "right" }}
        sx={{ zIndex: LAYOUT_CONFIG.zIndex.menu }}
      >
        {drive.status === "error" && (
          <MenuItem disabled={isForcing} onClick={run(actions.reconnect)}>
            <ListItemIcon>
              <MinimalistIcon name="refresh" size="sm" />
            </ListItemIcon>
            Reconnect
          </MenuItem>
        )}
        <Tooltip
          describeChild
          title="Forces a complete backup sync, including both your data and configurations"
          placement="left"
          enterDelay={500}
        >
          <MenuItem disabled={isForcing} onClick={run(actions.forceSync)}>
            <ListItemIcon>
              <MinimalistIcon name="cloud-upload" size="sm" />
            </ListItemIcon>
            {drive.status === "syncing" ? "Syncing..." : "Force Sync"}
          </MenuItem>
        </Tooltip>
        <MenuItem onClick={run(actions.viewFiles)}>
          <ListItemIcon>
            <MinimalistIcon name="file-text" size="sm" />
          </ListItemIcon>
          View Files
        </MenuItem>
        <Divider />
        <Tooltip
          describeChild
          title={drive.isPrimary ? "Cannot remove the primary account drive" : ""}
        >
          <MenuItem
            disabled={!canRemove}
            onClick={canRemove ? run(actions.remove) : undefined}
            // Disabled, the entry still answers the pointer, to say why.
            sx={{ color: "error.dark", "&.Mui-disabled": { pointerEvents: "auto" } }}
          >
            <ListItemIcon sx={{ color: "inherit" }}>
              <MinimalistIcon name="trash" size="sm" />
            </ListItemIcon>
            Remove drive
          </MenuItem>
        </Tooltip>
      </Menu>
    </>
  );
}
