/** What everything is worth together: the first page that people see. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { screen } from "../../shell/page/routing";
import { useNetWorthWelcomeTour } from "./welcome-tour";

function NetWorthPage() {
  useNetWorthWelcomeTour();
  return <FuturePage title="Net Worth" icon="indian-rupee" />;
}

const netWorth = <NetWorthPage />;
const AssetsOverviewPage = screen(
  async () => (await import("./assets-overview-page")).AssetsOverviewPage,
);

export const netWorthPages: RouteObject[] = [
  { path: "/", element: netWorth },
  { path: "/networth", element: netWorth },
  { path: "/assets", element: <AssetsOverviewPage /> },
];
