/** The account button at the foot of the sidebar and the menu that it opens. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Divider from "@mui/material/Divider";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { MouseEvent } from "react";
import { useLocation, useNavigate } from "react-router";
import { trackSidebarNavClicked } from "../analytics";
import { type IconName, MinimalistIcon } from "../icons";
import { openContactSupport } from "../links";
import { selectedEntry } from "../theme/selected-entry";
import { markOf, useAccountProfile } from "./account-profile";
import { isAtOrBelow } from "./menu";

interface ProfileButtonProps {
  onProfileClick(event: MouseEvent<HTMLElement>): void;
  selected?: boolean;
  collapsed?: boolean;
}

export function ProfileButton(props: ProfileButtonProps) {
  const { onProfileClick, selected = false, collapsed = false } = props;
  const profile = useAccountProfile();
  // Without a profile the button still has to be there: it is the only way to sign out.
  if (profile === undefined) return <Box sx={{ height: 40 }} />;
  const name = profile?.name || "Account";
  return (
    <ButtonBase
      onClick={onProfileClick}
      aria-label={`Account menu, ${name}`}
      aria-haspopup="menu"
      aria-current={selected ? "page" : undefined}
      sx={[
        button,
        collapsed && { justifyContent: "center" },
        selected && [selectedEntry, { backgroundColor: "transparent" }],
      ].flat()}
    >
      <Box sx={tile}>{markOf(profile)}</Box>
      {!collapsed && <Box sx={{ overflowWrap: "break-word", minWidth: 0 }}>{name}</Box>}
    </ButtonBase>
  );
}

interface ProfileMenuProps {
  open: boolean;
  anchorEl: HTMLElement | null;
  onClose(): void;
  onLogout(): void | Promise<void>;
  onNavigate?(): void;
}

export function ProfileMenu({ open, anchorEl, onClose, onLogout, onNavigate }: ProfileMenuProps) {
  const profile = useAccountProfile();
  const { pathname } = useLocation();
  const navigate = useNavigate();

  const goTo = (path: string) => {
    trackSidebarNavClicked(path, "profile_menu");
    navigate(path);
    onClose();
    onNavigate?.();
  };

  return (
    <Menu
      open={open}
      anchorEl={anchorEl}
      onClose={onClose}
      anchorOrigin={{ vertical: "top", horizontal: "right" }}
      transformOrigin={{ vertical: "bottom", horizontal: "right" }}
      slotProps={{ paper: { sx: { minWidth: 200, maxWidth: 300 } } }}
    >
      <Box component="li" role="none" sx={header}>
        <Box sx={[tile, largeTile]}>{markOf(profile)}</Box>
        <Box sx={{ minWidth: 0 }}>
          <Typography variant="h6" component="p" noWrap>
            {profile?.name}
          </Typography>
          <Typography variant="caption" component="p" noWrap>
            {profile?.email}
          </Typography>
        </Box>
      </Box>
      <Divider component="li" sx={{ my: 1 }} />
      <Entry
        icon="user"
        text="Profile"
        selected={pathname === "/profile"}
        onClick={() => goTo("/profile")}
      />
      <Entry
        icon="settings"
        text="Settings"
        selected={isAtOrBelow(pathname, "/settings")}
        onClick={() => goTo("/settings")}
      />
      <Entry
        icon="message-square-text"
        text="Contact support"
        onClick={() => {
          onClose();
          openContactSupport({ source: "profile_menu" });
        }}
      />
      <Divider component="li" />
      <Entry
        icon="log-out"
        text="Logout"
        isDanger
        onClick={async () => {
          onClose();
          await onLogout();
        }}
      />
    </Menu>
  );
}

interface EntryProps {
  icon: IconName;
  text: string;
  selected?: boolean;
  isDanger?: boolean;
  onClick(): void;
}

function Entry({ icon, text, selected = false, isDanger = false, ...item }: EntryProps) {
  return (
    <MenuItem
      {...item}
      aria-current={selected ? "page" : undefined}
      sx={[entry, selected && selectedEntry, isDanger && danger]}
    >
      <MinimalistIcon name={icon} size="sm" />
      {text}
    </MenuItem>
  );
}

const button = (theme: Theme) => ({
  width: "100%",
  minHeight: 40,
  justifyContent: "flex-start",
  gap: 1.25,
  p: "4px",
  borderRadius: theme.custom.borderRadius.md,
  fontFamily: "inherit",
  fontSize: 14,
  fontWeight: 500,
  textAlign: "left",
  "&:hover": { color: theme.palette.primary.main, backgroundColor: theme.palette.surface.hover },
});

const tile = (theme: Theme) => ({
  width: 32,
  height: 32,
  flexShrink: 0,
  display: "grid",
  placeItems: "center",
  borderRadius: theme.custom.borderRadius.md,
  backgroundColor: theme.custom.config.colors.background.tertiary,
  fontWeight: 600,
});

const largeTile = {
  width: 40,
  height: 40,
  backgroundColor: "primary.main",
  color: "primary.contrastText",
};

const header = { display: "flex", alignItems: "center", gap: 1.5, px: 2, py: 0.5 };

const entry = (theme: Theme) => ({
  gap: 1.5,
  "&:hover": { color: theme.palette.primary.main, backgroundColor: theme.palette.surface.hover },
});

const danger = (theme: Theme) => ({
  color: theme.palette.error.dark,
  "&:hover": { color: theme.palette.error.dark, backgroundColor: "rgba(220, 38, 38, 0.08)" },
});
