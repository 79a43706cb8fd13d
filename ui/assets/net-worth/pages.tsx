/** What everything is worth together: the first page that people see. */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const NetWorthPage = screen(async () => (await import("./net-worth-page")).NetWorthPage);
const AssetsOverviewPage = screen(
  async () => (await import("./assets-overview-page")).AssetsOverviewPage,
);

export const netWorthPages: RouteObject[] = [
  { path: "/", element: <NetWorthPage /> },
  { path: "/networth", element: <NetWorthPage /> },
  { path: "/assets", element: <AssetsOverviewPage /> },
];
