/** The sidebar: logo, menu, and the account button at its foot. */
import Box from "@mui/material/Box";
import Tooltip from "@mui/material/Tooltip";
import type { MouseEvent } from "react";
import { useLocation, useNavigate } from "react-router";
import { trackSidebarNavClicked } from "../analytics";
import { APP_CONFIG } from "../app-config";
import { BRANDING_ASSETS } from "../branding";
import { MinimalistIcon } from "../icons";
import { ProfileButton } from "./account-menu";
import type { useFlyout } from "./flyout";
import { getSidebarWidth, LAYOUT_CONFIG } from "./layout";
import { isAccountPath, isSubItemCurrent, type MenuItem, menuItems } from "./menu";
import { MinimalistListItem, MinimalistSubListItem } from "./menu-rows";
import { isHighlighted, type useMenuState } from "./menu-state";

/** The welcome tour points at these rows. */
const ROW_IDS: Record<string, string> = {
  "/family": "zelvanti-nav-row-family",
  "/vault": "zelvanti-nav-row-vault",
  "/assets/mutual-funds": "zelvanti-nav-mutual-funds",
};

interface SidebarProps {
  collapsed: boolean;
  viewportWidth: number;
  menu: ReturnType<typeof useMenuState>;
  flyout: ReturnType<typeof useFlyout>;
  onProfileClick(event: MouseEvent<HTMLElement>): void;
}

export function Sidebar({ collapsed, viewportWidth, menu, flyout, onProfileClick }: SidebarProps) {
  const { pathname } = useLocation();
  return (
    <Box
      component="aside"
      sx={{
        width: getSidebarWidth(collapsed, viewportWidth),
        flexShrink: 0,
        display: "flex",
        flexDirection: "column",
        padding: `${LAYOUT_CONFIG.sidebar.padding}px`,
        overflow: "hidden",
        transition: "width 0.2s ease",
      }}
    >
      <Logo collapsed={collapsed} />
      <Box component="nav" aria-label="Main menu" sx={menuList}>
        {menuItems.map((item, index) => (
          <MenuEntry key={item.path} {...{ item, index, collapsed, menu, flyout }} />
        ))}
      </Box>
      <Box sx={{ pt: 1.5, pb: 3 }}>
        <ProfileButton
          collapsed={collapsed}
          selected={isAccountPath(pathname)}
          onProfileClick={onProfileClick}
        />
      </Box>
    </Box>
  );
}

function Logo({ collapsed }: { collapsed: boolean }) {
  const { size } = LAYOUT_CONFIG.sidebar.branding.logo;
  return (
    <Box
      sx={{
        minHeight: 56,
        mb: 2,
        display: "flex",
        alignItems: "center",
        justifyContent: collapsed ? "center" : "flex-start",
      }}
    >
      <img
        src={collapsed ? BRANDING_ASSETS.LOGO_ICON : BRANDING_ASSETS.LOGO_PRIMARY}
        alt={APP_CONFIG.BRANDING.APP_NAME}
        style={{ height: size, flexShrink: 0 }}
      />
    </Box>
  );
}

interface MenuEntryProps extends Pick<SidebarProps, "collapsed" | "menu" | "flyout"> {
  item: MenuItem;
  index: number;
}

function MenuEntry({ item, index, collapsed, menu, flyout }: MenuEntryProps) {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const row = {
    icon: item.icon,
    text: item.text,
    itemId: ROW_IDS[item.path],
    collapsed,
    selected: isHighlighted(index, pathname, menu, collapsed),
  };

  const { subItems } = item;
  if (!subItems) {
    const entry = (
      <MinimalistListItem
        {...row}
        onClick={() => {
          trackSidebarNavClicked(item.path, "sidebar");
          navigate(item.path);
        }}
      />
    );
    return collapsed ? (
      <Tooltip title={item.text} placement="right">
        {entry}
      </Tooltip>
    ) : (
      entry
    );
  }

  if (collapsed) {
    const isOpen = flyout.flyout.open && flyout.flyout.subItems === subItems;
    return (
      <MinimalistListItem
        {...row}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onMouseEnter={(event) => flyout.openAt(event.currentTarget, subItems)}
        onMouseLeave={flyout.closeSoon}
        // A click made with a key has no count.
        onClick={(event) => flyout.openAt(event.currentTarget, subItems, event.detail === 0)}
      />
    );
  }

  const isOpen = menu.openGroups.includes(index);
  return (
    <div>
      <MinimalistListItem {...row} aria-expanded={isOpen} onClick={() => menu.toggleGroup(index)}>
        <MinimalistIcon name={isOpen ? "chevron-down" : "chevron-right"} size="sm" />
      </MinimalistListItem>
      <Group subItems={subItems} isOpen={isOpen} />
    </div>
  );
}

function Group({ subItems, isOpen }: { subItems: MenuItem[]; isOpen: boolean }) {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  return (
    <Box
      inert={!isOpen}
      sx={{
        maxHeight: isOpen ? 300 : 0,
        opacity: isOpen ? 1 : 0,
        overflow: "hidden",
        transition: "max-height 0.2s ease, opacity 0.2s ease",
      }}
    >
      {subItems.map((subItem) => (
        <MinimalistSubListItem
          key={subItem.path}
          icon={subItem.icon}
          text={subItem.text}
          itemId={ROW_IDS[subItem.path]}
          selected={isSubItemCurrent(subItem, pathname)}
          onClick={() => {
            trackSidebarNavClicked(subItem.path, "sidebar");
            navigate(subItem.path);
          }}
          sx={{ mt: 0.25 }}
        />
      ))}
    </Box>
  );
}

const menuList = {
  flex: 1,
  minHeight: 0,
  overflowY: "auto",
  scrollbarWidth: "none",
  display: "flex",
  flexDirection: "column",
  gap: "4px",
  // Room for the focus ring, which the scrolling box would cut off.
  m: "-4px",
  p: "4px",
} as const;
