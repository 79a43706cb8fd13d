/** The frame around every page of a signed-in user: title bar, sidebar, and the page's own area. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLocation, useNavigationType } from "react-router";
import { TOUR_APP_SHELL_ID } from "../tour";
import { ProfileMenu } from "./account-menu";
import { isCompact, useCollapse, useTourRequests, useViewportWidth } from "./collapse";
import { SubmenuPopover, useFlyout } from "./flyout";
import { CONTENT_AREA_ID, getContentHeight } from "./layout";
import { useMenuState } from "./menu-state";
import { Sidebar } from "./sidebar";
import { TitleBar } from "./title-bar";

interface AppLayoutProps {
  children: ReactNode;
  /** What the title bar tells about the vault; in a narrow window it leaves out the words. */
  status(isCompact: boolean): ReactNode;
  onLogout(): void | Promise<void>;
}

export function AppLayout({ children, status, onLogout }: AppLayoutProps) {
  const { pathname } = useLocation();
  const viewportWidth = useViewportWidth();
  const { collapsed, toggle, holdOpen, letGo } = useCollapse(viewportWidth);
  const menu = useMenuState(pathname);
  const flyout = useFlyout();
  const area = usePageFromItsTop(pathname);
  const [accountAnchor, setAccountAnchor] = useState<HTMLElement | null>(null);
  const closeAccountMenu = () => setAccountAnchor(null);
  const { close: closeFlyout } = flyout;

  useTourRequests({ holdOpen, letGo, openOnly: menu.openOnly });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever the new page is
  useEffect(closeFlyout, [closeFlyout, pathname]);

  return (
    <Box id={TOUR_APP_SHELL_ID} sx={shell}>
      <TitleBar
        isCompact={isCompact(viewportWidth)}
        collapsed={collapsed}
        onToggleSidebar={toggle}
        status={status}
      />
      <Box sx={{ flex: 1, minHeight: 0, display: "flex" }}>
        <Sidebar
          {...{ collapsed, viewportWidth, menu, flyout }}
          onProfileClick={(event) => setAccountAnchor(event.currentTarget)}
        />
        <Box component="main" ref={area} id={CONTENT_AREA_ID} tabIndex={-1} sx={content}>
          {children}
        </Box>
      </Box>
      <ProfileMenu
        open={Boolean(accountAnchor)}
        anchorEl={accountAnchor}
        onClose={closeAccountMenu}
        onLogout={onLogout}
      />
      <SubmenuPopover
        {...flyout.flyout}
        onClose={flyout.closeSoon}
        onMouseEnter={flyout.keepOpen}
        onMouseLeave={flyout.closeSoon}
      />
    </Box>
  );
}

/** All pages share one area, which would stay where the last one was scrolled to. */
function usePageFromItsTop(pathname: string) {
  const area = useRef<HTMLElement>(null);
  // A new note gets its own address while somebody types in it.
  const isSamePage = useNavigationType() === "REPLACE";
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new address brings a new page
  useLayoutEffect(() => {
    if (!isSamePage) area.current?.scrollTo({ top: 0 });
  }, [pathname]);
  return area;
}

const shell = {
  height: "100vh",
  overflow: "hidden",
  display: "flex",
  flexDirection: "column",
  backgroundColor: "background.default",
} as const;

const content = (theme: Theme) => ({
  flex: 1,
  minWidth: 0,
  maxWidth: "calc(100% - 2px)",
  height: getContentHeight(),
  mr: "2px",
  mb: "1px",
  overflow: "auto",
  scrollbarWidth: "none",
  outline: "none",
  backgroundColor: theme.palette.background.paper,
  border: `1px solid ${theme.palette.divider}`,
  borderRadius: theme.custom.borderRadius.xl,
});
