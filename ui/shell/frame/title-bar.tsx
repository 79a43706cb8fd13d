/** The title bar: moves the window, and shows at any time how the vault and its backup are doing. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import { type ReactNode, Suspense } from "react";
import { isDesktopShell } from "../bridge/desktop-shell";
import { MinimalistIcon } from "../icons";
import { dragRegion, noDragRegion } from "./drag-region";
import { LAYOUT_CONFIG } from "./layout";
import { NotificationDropdown } from "./notification-dropdown";
import { PrivacyToggle, ThemeToggle } from "./toggles";
import { useWindowControls, WindowControls } from "./window-controls";

interface TitleBarProps {
  isCompact: boolean;
  collapsed: boolean;
  onToggleSidebar(): void;
  status(isCompact: boolean): ReactNode;
}

export function TitleBar({ isCompact, collapsed, onToggleSidebar, status }: TitleBarProps) {
  const inDesktopShell = isDesktopShell();
  const controls = useWindowControls();
  const isMac = controls?.platform === "darwin";
  return (
    <Box component="header" sx={[bar, inDesktopShell && dragRegion]}>
      {controls && isMac && <WindowControls {...controls} />}
      <SidebarToggle {...{ isCompact, collapsed, onToggleSidebar }} />
      <Suspense>{status(isCompact)}</Suspense>
      <Box sx={{ flex: 1 }} />
      <Box sx={{ display: "flex", gap: 2, mr: "30px" }}>
        <PrivacyToggle size="small" />
        <ThemeToggle size="small" />
        <NotificationDropdown inDesktopShell={inDesktopShell} />
      </Box>
      {controls && !isMac && (
        <Box sx={{ mr: 2 }}>
          <WindowControls {...controls} />
        </Box>
      )}
    </Box>
  );
}

function SidebarToggle({ isCompact, collapsed, onToggleSidebar }: Omit<TitleBarProps, "status">) {
  const label = collapsed ? "Expand Sidebar" : "Collapse Sidebar";
  return (
    <Tooltip title={label}>
      {/* A disabled button tells nobody that the pointer is over it; the box around it does. */}
      <Box sx={{ ml: 2, cursor: isCompact ? "not-allowed" : undefined }}>
        <IconButton
          aria-label={label}
          aria-expanded={!collapsed}
          disabled={isCompact}
          onClick={onToggleSidebar}
          sx={{ width: 32, height: 32, color: "text.primary", opacity: isCompact ? 0.5 : 1 }}
        >
          <MinimalistIcon name={collapsed ? "panel-left-open" : "panel-left-close"} size="base" />
        </IconButton>
      </Box>
    </Tooltip>
  );
}

const bar = {
  position: "relative",
  zIndex: LAYOUT_CONFIG.zIndex.appBar,
  height: LAYOUT_CONFIG.appBar.height,
  flexShrink: 0,
  display: "flex",
  alignItems: "center",
  pl: 2,
  backgroundColor: "background.default",
  userSelect: "none",
  cursor: "default",
  "& button": noDragRegion,
} as const;
