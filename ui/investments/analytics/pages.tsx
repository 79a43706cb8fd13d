/** What the mutual funds have done, and which of them need attention. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

export const analyticsPages: RouteObject[] = [
  {
    path: "/assets/mutual-funds/analytics",
    element: goTo("/assets/mutual-funds/analytics/overview"),
  },
  {
    path: "/assets/mutual-funds/analytics/overview",
    element: <FuturePage title="Overview" icon="analytics" />,
  },
  {
    path: "/assets/mutual-funds/analytics/recent-transactions",
    element: <FuturePage title="Recent Transactions" icon="analytics" />,
  },
  {
    path: "/assets/mutual-funds/analytics/investment-history",
    element: <FuturePage title="Investment History" icon="analytics" />,
  },
  {
    path: "/assets/mutual-funds/analytics/realized-gains",
    element: <FuturePage title="Realized Gains" icon="analytics" />,
  },
  {
    path: "/assets/mutual-funds/analytics/tax-report",
    element: <FuturePage title="Tax Report" icon="analytics" />,
  },
];
