/** A section whose tabs are pages with addresses of their own. */
import Box from "@mui/material/Box";
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { Outlet, useLocation, useNavigate } from "react-router";
import { isAtOrBelow } from "../frame/menu";
import { getContentColumnSx } from "./page-container";

/**
 * `path` is the tab's key, its value and the address it opens, so no two tabs may share one.
 */
export interface RouteTab {
  label: string;
  path: string;
}

/**
 * A click only navigates. Which tab is marked follows from the address, so "back" moves the mark
 * too.
 */
export function TabbedPageLayout({ tabs }: { tabs: readonly RouteTab[] }) {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  // The first match wins, so the order of `tabs` counts where one path lies within another. An
  // address that fits none marks the first tab; without tabs nothing is marked.
  const active = tabs.find(({ path }) => isAtOrBelow(pathname, path)) ?? tabs[0];
  return (
    <>
      <Box sx={{ borderBottom: 1, borderColor: "divider" }}>
        <Box sx={getContentColumnSx()}>
          <Tabs
            value={active?.path}
            onChange={(_, path: string) => navigate(path)}
            variant="scrollable"
            scrollButtons={false}
            sx={{ minHeight: 40, mb: "-1px" }}
          >
            {tabs.map(({ label, path }) => (
              <Tab key={path} value={path} label={label} sx={pageTab} />
            ))}
          </Tabs>
        </Box>
      </Box>
      <Outlet />
    </>
  );
}

/** Its words begin where those of the page below begin. */
export const pageTab = { minWidth: 0, minHeight: 40, px: 0, mr: 3 };
