/** What the mutual funds have done, and which of them need attention. */
import type { RouteObject } from "react-router";
import { goTo, screen } from "../../shell/page/routing";

/**
 * Absolute, as it serves both as a route path and as the start of the redirect's target.
 */
export const MF_ANALYTICS_BASE = "/assets/mutual-funds/analytics";

/**
 * Each page sits behind a dynamic import, so its module is not pulled in along with this list. The
 * import yields the whole module, from which the named component is picked.
 */
const Layout = screen(async () => (await import("./frame")).MutualFundsAnalyticsLayout);
const OverviewPage = screen(async () => (await import("./overview/overview-page")).OverviewPage);
const RecentTransactionsPage = screen(
  async () => (await import("./transactions/transactions-page")).RecentTransactionsPage,
);
const InvestmentHistoryPage = screen(
  async () => (await import("./history/history-page")).InvestmentHistoryPage,
);
const RealizedGainsPage = screen(async () => (await import("./realized-gains")).RealizedGainsPage);
const TaxReportPage = screen(async () => (await import("./tax-report")).TaxReportPage);

/**
 * Both entries match the bare base path, and React Router takes the earlier of equal siblings, so
 * the redirect must stay first. The child paths are relative and appear inside the layout.
 */
export const analyticsPages: RouteObject[] = [
  { path: MF_ANALYTICS_BASE, element: goTo(`${MF_ANALYTICS_BASE}/overview`) },
  {
    path: MF_ANALYTICS_BASE,
    element: <Layout />,
    children: [
      { path: "overview", element: <OverviewPage /> },
      { path: "recent-transactions", element: <RecentTransactionsPage /> },
      { path: "investment-history", element: <InvestmentHistoryPage /> },
      { path: "realized-gains", element: <RealizedGainsPage /> },
      { path: "tax-report", element: <TaxReportPage /> },
    ],
  },
];
